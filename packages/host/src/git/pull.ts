import type { GitResult } from '@brenvik/shared-types';
import { currentBranch } from './currentBranch';
import { merge } from './merge';
import { defaultRemote, follows, NO_REMOTE } from './remotes';
import type { Repository } from './repository';
import { changeGit, type GitLimits, runGit } from './runGit';
import { type Conflicts, withConflicts } from './withConflicts';

export interface Pull {
  readonly remote?: string;
  readonly branch?: string;
  readonly rebase?: boolean;
}

/**
 * Fetches, then merges or rebases as the configuration says. `git pull` is one program that talks to us all the time,
 * and would end with us in the middle of the merge.
 */
export async function pull(
  repository: Repository,
  { remote, branch, rebase }: Pull,
  limits: GitLimits,
): Promise<GitResult<Conflicts>> {
  const { root } = repository;
  const current = await currentBranch(root);
  const target = remote ?? (await defaultRemote(root, current));
  if (!target) return NO_REMOTE;
  const isFollowing = current !== null && (await follows(root, current));
  const source = branch ?? (remote || !isFollowing ? current : undefined);
  const from = source ? ['--', target, source] : ['--', target];
  const fetched = await changeGit(root, ['fetch', '--progress', ...from], limits);
  if (!fetched.success) return fetched;

  const setting = async (key: string) => {
    const found = await runGit(root, ['config', '--get', key]);
    return found.success ? found.stdout.trim() : undefined;
  };
  const [own, usual, forward] = await Promise.all([
    setting(`branch.${current}.rebase`),
    setting('pull.rebase'),
    setting('pull.ff'),
  ]);
  const way = rebase === undefined ? (own ?? usual ?? 'false') : String(rebase);
  if (way === 'false') {
    const forwards = { only: ['--ff-only'], false: ['--no-ff'] }[forward ?? ''] ?? [];
    return withConflicts(repository, await merge(repository, 'FETCH_HEAD', forwards));
  }
  const merges = /^m(erges)?$/.test(way) ? ['--rebase-merges'] : [];
  // Without a name, git also notices commits that the remote has taken back.
  const onto = source ? ['FETCH_HEAD'] : [];
  return withConflicts(repository, await changeGit(root, ['rebase', ...merges, ...onto]));
}
