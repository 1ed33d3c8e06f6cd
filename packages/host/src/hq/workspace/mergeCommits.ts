/*
 * Merges two commits into a tree and names the files that conflict; no branch moves, and making a
 * commit of the tree is left to the caller. One git command does it where git knows how. Otherwise
 * a spare working tree is added in the repository's folder, merged in, written out as a tree and
 * removed. Either way a conflict is a result, not an error.
 */
import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { AUTHOR, type ProjectRepository } from './projectRepository';

export interface Merged {
  /** With git's markers in the files that conflict. */
  readonly tree: string;
  readonly conflict: readonly string[];
}

const listOf = (output: string) => output.split('\0').filter(Boolean);

/** Merges without a working tree, so nothing is ever half merged. */
export async function mergeCommits(
  repository: ProjectRepository,
  ours: string,
  theirs: string,
): Promise<Merged> {
  const args = ['merge-tree', '--write-tree', '--name-only', '--no-messages', '-z', ours, theirs];
  const limits = { goodCodes: [0, 1] }; // 1: it conflicts
  const output = await repository.change(args, limits).catch((error: Error) => {
    // Before 2.38, git knew no such merge.
    if (/usage|unknown|not a valid object name/i.test(error.message)) return undefined;
    throw error;
  });
  if (output === undefined) return mergeInSpareTree(repository, ours, theirs);
  // The tree comes first, then the paths, each ended by a zero byte: "abc\0a.md\0" gives the tree
  // "abc" and the conflict ["a.md"].
  const [tree = '', ...conflict] = listOf(output);
  return { tree, conflict };
}

async function mergeInSpareTree(
  { gitDir, change, changeAt }: ProjectRepository,
  ours: string,
  theirs: string,
): Promise<Merged> {
  const spare = join(gitDir, `brenvik-merge-${randomUUID()}`);
  try {
    await change(['worktree', 'add', '--quiet', '--detach', '--', spare, ours]);
    const merge = ['merge', '--quiet', '--no-commit', '--no-ff', theirs];
    await changeAt(spare, merge, { goodCodes: [0, 1], config: AUTHOR });
    // Asked before "add", which marks conflicts as solved; without that "add", "write-tree" would
    // refuse the unmerged files.
    const names = ['diff', '--name-only', '--no-relative', '--diff-filter=U', '-z'];
    const conflict = listOf(await changeAt(spare, names));
    await changeAt(spare, ['add', '--all', '--', '.']);
    return { tree: await changeAt(spare, ['write-tree']), conflict };
  } finally {
    // The folder goes first, since "prune" forgets only working trees whose folder is gone.
    await rm(spare, { recursive: true, force: true });
    await change(['worktree', 'prune']);
  }
}
