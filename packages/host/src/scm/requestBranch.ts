import { done, failure, type GitResult } from '@brenvik/shared-types';
import { changeGit, type GitLimits, outcomeOf, runGit } from '../git/runGit';
import type { PullRequestSource } from './forge';

/** Where the commits of a pull request stand, apart from the user's own branches. */
const refOf = (number: number) => `refs/brenvik/pull/${number}`;

export const fetchRequest = (
  root: string,
  number: number,
  { ref }: PullRequestSource,
  limits: GitLimits,
): Promise<GitResult> =>
  changeGit(root, ['fetch', '--progress', '--', 'origin', `+${ref}:${refOf(number)}`], limits).then(
    outcomeOf,
  );

/**
 * Its own branch has a name that strangers chose and that may be taken here, so it is called after its number. git
 * itself refuses when changes of the working tree would be lost.
 */
export async function checkOutRequest(root: string, number: number): Promise<GitResult> {
  const branch = `pr-${number}`;
  const known = await runGit(root, ['rev-parse', '--verify', '--quiet', `refs/heads/${branch}`]);
  if (!known.success)
    return outcomeOf(
      await changeGit(root, ['checkout', '--no-track', '-b', branch, refOf(number)]),
    );
  const moved = await changeGit(root, ['checkout', branch, '--']);
  if (!moved.success) return moved;
  const updated = await changeGit(root, ['merge', '--ff-only', refOf(number)]);
  if (updated.success) return done;
  return failure(`"${branch}" is checked out, but has commits of its own, so it was not updated.`);
}

/** A merge in git's store alone: the working tree knows nothing of it. */
export interface TrialMerge {
  readonly head: string;
  readonly base: string;
  /** With git's markers in the files that conflict. */
  readonly tree: string;
  readonly files: readonly string[];
}

/** Merges what the pull request is to go into into the pull request. */
export async function tryMerge(
  root: string,
  number: number,
  { base }: PullRequestSource,
  limits: GitLimits,
): Promise<GitResult<{ readonly merge: TrialMerge }>> {
  const baseRef = `refs/brenvik/pull-base/${number}`;
  const refs = `+refs/heads/${base}:${baseRef}`;
  const fetched = await changeGit(root, ['fetch', '--', 'origin', refs], limits);
  if (!fetched.success) return fetched;
  const commits = await runGit(root, ['rev-parse', refOf(number), baseRef]);
  if (!commits.success) return commits;
  const [head = '', into = ''] = commits.stdout.split('\n');
  const merged = await runGit(
    root,
    ['merge-tree', '--write-tree', '--name-only', '--no-messages', '-z', head, into],
    { goodCodes: [0, 1] }, // 1: it conflicts
  );
  if (!merged.success) return merged;
  const [tree = '', ...files] = merged.stdout.split('\0').filter(Boolean);
  return { success: true, merge: { head, base: into, tree, files } };
}

export async function fileInTree(root: string, tree: string, path: string) {
  const file = await runGit(root, ['cat-file', 'blob', `${tree}:${path}`]);
  return file.success ? { success: true as const, content: file.stdout } : file;
}

/** The merge with the settled files in it, as a commit that no branch has yet. */
export async function commitMerge(
  root: string,
  { head, base, tree }: TrialMerge,
  settled: ReadonlyMap<string, string>,
  message: string,
  indexFile: string,
): Promise<GitResult<{ readonly commit: string }>> {
  const env = { GIT_INDEX_FILE: indexFile };
  const read = await changeGit(root, ['read-tree', tree], { env });
  if (!read.success) return read;
  for (const [path, content] of settled) {
    const blob = await changeGit(root, ['hash-object', '-w', '--stdin'], { input: content });
    if (!blob.success) return blob;
    const listed = await runGit(root, ['ls-tree', '--format=%(objectmode)', tree, '--', path]);
    const mode = (listed.success && listed.stdout.trim()) || '100644';
    const entry = `${mode},${blob.stdout.trim()},${path}`;
    const added = await changeGit(root, ['update-index', '--add', '--cacheinfo', entry], { env });
    if (!added.success) return added;
  }
  const written = await changeGit(root, ['write-tree'], { env });
  if (!written.success) return written;
  const commit = await changeGit(
    root,
    ['commit-tree', written.stdout.trim(), '-p', head, '-p', base, '-F', '-'],
    { input: message },
  );
  return commit.success ? { success: true, commit: commit.stdout.trim() } : commit;
}
