import type { GitResult } from '@brenvik/shared-types';
import type { Repository } from './repository';
import { changeGit, type GitOutput, runGit } from './runGit';

/** A file as the index or a commit holds it. Stages 1 to 3 are the sides of a conflict. */
export interface IndexEntry {
  readonly path: string;
  readonly mode: string;
  readonly hash: string;
  readonly stage: number;
}
export const SUBMODULE = '160000';

/** On a command line there is room for some paths; for more, everything is read. */
const PATHS_AT_ONCE = 300;
export const inArguments = (paths: readonly string[]) =>
  paths.length > 0 && paths.length <= PATHS_AT_ONCE ? ['--', ...paths] : [];

export async function readIndex(
  { root }: Repository,
  paths: readonly string[] = [],
): Promise<GitResult<{ readonly entries: readonly IndexEntry[] }>> {
  return readEntries(await runGit(root, ['ls-files', '--stage', '-z', ...inArguments(paths)]));
}

/** What HEAD has of these paths; before the first commit, nothing. */
export async function readHead(
  { root }: Repository,
  paths: readonly string[],
): Promise<GitResult<{ readonly entries: readonly IndexEntry[] }>> {
  const head = await runGit(root, ['rev-parse', '--verify', '--quiet', 'HEAD^{tree}']);
  if (!head.success) return { success: true, entries: [] };
  const args = ['ls-tree', '-r', '-z', '--full-tree', head.stdout.trim(), ...inArguments(paths)];
  const listed = readEntries(await runGit(root, args));
  if (!listed.success) return listed;
  const wanted = new Set(paths);
  return { success: true, entries: listed.entries.filter(({ path }) => wanted.has(path)) };
}

/** "mode hash stage\tpath" of the index, "mode type hash\tpath" of a commit. */
export function readEntries(
  output: GitOutput,
): GitResult<{ readonly entries: readonly IndexEntry[] }> {
  if (!output.success) return output;
  const entries = output.stdout.split('\0').flatMap((line): IndexEntry[] => {
    const tab = line.indexOf('\t');
    if (tab < 0) return [];
    const [mode = '', second = '', third = ''] = line.slice(0, tab).split(' ');
    const isFromIndex = third.length === 1;
    return [
      {
        path: line.slice(tab + 1),
        mode,
        hash: isFromIndex ? second : third,
        stage: isFromIndex ? Number(third) : 0,
      },
    ];
  });
  return { success: true, entries };
}

export async function conflictedPaths({ root }: Repository): Promise<ReadonlySet<string>> {
  const listed = readEntries(await runGit(root, ['ls-files', '--unmerged', '-z']));
  return new Set(listed.success ? listed.entries.map(({ path }) => path) : []);
}

/** Puts files into the index as a commit has them, or takes them out, all at once. */
export async function writeIndex(
  { root, noHash }: Repository,
  entries: readonly (Omit<IndexEntry, 'stage'> | { readonly path: string; readonly mode: '0' })[],
): Promise<GitOutput> {
  const lines = entries.map((entry) => {
    const hash = 'hash' in entry ? entry.hash : noHash;
    return `${entry.mode} ${hash}\t${entry.path}\0`;
  });
  return changeGit(root, ['update-index', '-z', '--index-info'], { input: lines.join('') });
}
