import { createHash, randomUUID } from 'node:crypto';
import { mkdir, realpath, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createTurns, type GitResult } from '@brenvik/shared-types';
import { PRIVATE_FOLDER } from '@brenvik/state';
import type { Setting } from '../git/gitProcess';
import { type GitBytes, type GitLimits, runUnattended } from '../git/runGit';

/** The app's own repository for the snapshots of one folder. */
export interface Store {
  readonly gitDir: string;
  /** Runs git in the store. */
  readonly git: (args: readonly string[], limits?: GitLimits) => Promise<GitBytes>;
  readonly inTurn: ReturnType<typeof createTurns>;
  /** By the index of a base: the rules on what is ignored by which it was made. */
  readonly rules: Map<string, string>;
}

/** Tools fetch or build these, also where no ".gitignore" says so. */
const FETCHED = 'node_modules/\n.venv/\n__pycache__/\n.hg/\n.svn/\n.DS_Store\n';
export const excludesOf = ({ gitDir }: Store) => join(gitDir, 'info/exclude');

/** Without these, git would change line ends, expand "$Id$" or run the filters that the folder's attributes name. */
const BYTES_STAY_BYTES =
  '* -text -eol -crlf -ident -filter !working-tree-encoding !diff -merge -export-subst\n';

const SETTINGS: readonly Setting[] = [
  ['core.autocrlf', 'false'],
  ['core.safecrlf', 'false'],
  ['core.quotePath', 'false'],
  ['core.fsmonitor', 'false'],
  ['core.hooksPath', '/dev/null'],
  ['core.splitIndex', 'false'],
  // Files are written back by the app itself, so names that other systems cannot hold do no harm here.
  ['core.protectNTFS', 'false'],
  ['core.protectHFS', 'false'],
  // Snapshots are written while somebody waits, and cleaned up later.
  ['core.looseCompression', '1'],
  ['pack.compression', '1'],
  ['fastimport.unpackLimit', '1'],
  ['gc.auto', '0'],
];

export const hashOfPath = (path: string) =>
  createHash('sha256').update(path).digest('hex').slice(0, 32);

/** git gives back its memory after each file and asks for it again, which takes longer than all the rest. */
const KEEP_MEMORY = { MALLOC_TRIM_THRESHOLD_: String(2 ** 30) };

const stores = new Map<string, Promise<GitResult<{ readonly store: Store }>>>();

/** The folder may be gone: what it held can be read all the same. */
export async function openStore(
  stateDir: string,
  folder: string,
): Promise<GitResult<{ readonly store: Store }>> {
  const real = await realpath(folder).catch(() => folder);
  const gitDir = join(stateDir, 'snapshots', hashOfPath(real));
  const known = stores.get(gitDir) ?? prepare(gitDir);
  stores.set(gitDir, known);
  const answer = await known;
  if (!answer.success) stores.delete(gitDir);
  return answer;
}

async function prepare(gitDir: string): Promise<GitResult<{ readonly store: Store }>> {
  const git: Store['git'] = (args, { env, config = [], ...limits } = {}) =>
    runUnattended(gitDir, args, {
      seconds: 15 * 60,
      ...limits,
      env: { GIT_DIR: gitDir, GIT_LITERAL_PATHSPECS: '1', ...KEEP_MEMORY, ...env },
      config: [...SETTINGS, ...config],
    });
  const store: Store = { gitDir, git, inTurn: createTurns(), rules: new Map() };
  const found = await git(['rev-parse', '--git-dir']);
  if (found.success) return { success: true, store };

  // Made beside its place and then renamed: a store that is there is a whole one.
  const parent = join(gitDir, '..');
  await mkdir(parent, { recursive: true, mode: PRIVATE_FOLDER });
  const copy = `${gitDir}-${randomUUID()}`;
  const made = await runUnattended(
    parent,
    ['init', '--quiet', '--bare', '--template=', '--', copy],
    { env: { GIT_DEFAULT_HASH: 'sha1' } },
  );
  if (!made.success) return made;
  await mkdir(join(copy, 'info'), { recursive: true });
  await mkdir(join(copy, 'refs/taken'));
  await writeFile(join(copy, 'info/attributes'), BYTES_STAY_BYTES);
  await writeFile(join(copy, 'info/exclude'), FETCHED);
  await rename(copy, gitDir).catch(() => rm(copy, { recursive: true, force: true }));
  const ready = await git(['rev-parse', '--git-dir']);
  return ready.success ? { success: true, store } : ready;
}
