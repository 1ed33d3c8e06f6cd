import { posix } from 'node:path';
import { findRepository, type Repository } from '../git/repository';
import { readGitBytes } from '../git/runGit';

/** Where a folder lies, which decides what is ignored in it. */
export interface Place {
  /** The top of the user's repository. Without one, the folder itself. */
  readonly top: string;
  /** The way from there to the folder: "" or "packages/app/". */
  readonly prefix: string;
  readonly repository?: Repository;
}

/** Files with this name say what git ignores beside and below them. */
export const RULES = '.gitignore';
export const isRules = (path: string) => posix.basename(path) === RULES;

/** This one command refuses to take paths literally. Behind "./" they are. */
export const PLAIN = { env: { GIT_LITERAL_PATHSPECS: '0' } };

export async function placeOf(folder: string): Promise<Place> {
  const alone = { top: folder, prefix: '' };
  const found = await findRepository(folder);
  if (!found.success) return alone;
  const { repository } = found;
  const { root: top, prefix } = repository;
  // A home folder under git often ignores all projects in it.
  const ignored = prefix
    ? await readGitBytes(top, ['check-ignore', '--quiet', '--', `./${prefix}`], PLAIN)
    : undefined;
  return ignored?.success ? alone : { top, prefix, repository };
}
