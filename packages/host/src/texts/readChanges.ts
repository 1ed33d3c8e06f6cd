import { join } from 'node:path';
import { failure, type GitResult, splitPatchByFile } from '@brenvik/shared-types';
import { scrub } from '@brenvik/shared-types/scrub';
import { readTextFile } from '../files/textFile';
import { lookAt } from '../git/lookAt';
import { parseStatus } from '../git/parseStatus';
import { pathInFolder } from '../git/pathsFromTop';
import { PLAIN_DIFF, SHOWN } from '../git/readDiff';
import { runGit } from '../git/runGit';

/** A model would read no further. */
const MOST_CHARS = 40_000;
const LEAST_FILE_CHARS = 500;

interface ReadChanges {
  /** From the asked folder. A renamed file is two of them. */
  readonly paths: readonly string[];
  /** git's two letters for each path, and the path. */
  readonly names: readonly string[];
  /** The beginning of each file's changes, without what looks like a key. */
  readonly diff: string;
}

/** What a commit of the whole working tree would hold, as a model can read it. */
export const readChanges = (dirPath: string, excluded: readonly string[] = []) =>
  lookAt(dirPath, async (repository): Promise<GitResult<ReadChanges>> => {
    const { root } = repository;
    const list = ['status', '--porcelain=v2', '-z', '--no-renames', '--untracked-files=all'];
    const [status, diff] = await Promise.all([
      runGit(root, list),
      runGit(root, ['diff', '--no-renames', ...PLAIN_DIFF, 'HEAD'], SHOWN),
    ]);
    if (!status.success) return status;
    const files = parseStatus(status.stdout)
      .files.map((file) => ({ ...file, name: pathInFolder(repository, file.path) }))
      .filter(({ name }) => !excluded.includes(name));
    if (files.length === 0) return failure('Nothing has changed.');

    // Before the first commit, and with too long a diff, the names have to do.
    const sections = splitPatchByFile(diff.success ? diff.stdout : '');
    const share = Math.max(Math.floor(MOST_CHARS / files.length), LEAST_FILE_CHARS);
    let shown = '';
    for (const { path, name, index } of files) {
      if (shown.length > MOST_CHARS) break;
      const isNew = index === '?' && !path.endsWith('/');
      const section = sections.get(path) ?? (isNew ? await textAt(join(root, path)) : '');
      if (section) shown += `\n${name}:\n${section.slice(0, share)}\n`;
    }
    return {
      success: true,
      paths: files.map(({ name }) => name),
      names: files.map(({ name, index, working_dir: disk }) => `${index}${disk} ${name}`),
      diff: scrub(shown).text,
    };
  });

async function textAt(path: string): Promise<string> {
  const read = await readTextFile(path).catch(() => undefined);
  return read?.success ? read.content : '';
}
