/*
 * Pushes, pulls, fetches and clones, and lets a caller cancel or inspect the queued work of a
 * directory. Each transfer goes through the network function made by createGitNetwork, which gets
 * the names given from outside and passes limits on to the git command. Branch pushes are worked
 * out by push, while tags and remote deletions share pushRef.
 */
import { type GitResult, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { cloneRepository } from './cloneRepository';
import { currentBranch, ON_NO_BRANCH } from './currentBranch';
import { createGitNetwork } from './gitNetwork';
import { lookAt } from './lookAt';
import { pull } from './pull';
import { defaultRemote, follows, NO_REMOTE } from './remotes';
import type { RepositoryQueue } from './repositoryQueue';
import { changeGit, type GitLimits, outcomeOf } from './runGit';

export function startGitNetwork(core: HostCore, queue: RepositoryQueue): Stop {
  const { router } = core;
  const network = createGitNetwork(core, queue);

  async function push(
    dirPath: string,
    { remote, branch, flags }: { remote?: string; branch?: string; flags: readonly string[] },
    limits: GitLimits,
  ): Promise<GitResult> {
    // All forms of a branch push end here, so flags, limits and hooks are the same for each; the
    // flags stand before any '--' in the arguments.
    const run = async (...args: readonly string[]) =>
      outcomeOf(
        await changeGit(dirPath, ['push', '--progress', ...flags, ...args], {
          ...limits,
          hooks: true,
        }),
      );
    const current = await currentBranch(dirPath);
    // A named branch wins over the current one, so it can be pushed even when no branch is checked
    // out.
    const pushed = branch ?? current;
    if (!pushed) return ON_NO_BRANCH;
    const target = remote ?? (await defaultRemote(dirPath, pushed));
    if (!target) return NO_REMOTE;
    // Once a remote or a branch is named, both are spelled out and git's own push settings do not
    // choose them. If only the branch is named, the remote is the default one found above.
    if (remote || branch) return run('--', target, pushed);
    // A new branch is from now on followed where it was pushed.
    return (await follows(dirPath, pushed)) ? run() : run('--set-upstream', '--', target, pushed);
  }

  async function pushRef(
    dirPath: string,
    { remote, ref }: { readonly remote?: string; readonly ref: string },
    limits: GitLimits,
  ): Promise<GitResult> {
    // The current branch serves only to find a default remote; what is pushed is the given ref
    // alone.
    const target = remote ?? (await defaultRemote(dirPath, await currentBranch(dirPath)));
    if (!target) return NO_REMOTE;
    const args = ['push', '--progress', '--', target, ref];
    return outcomeOf(await changeGit(dirPath, args, { ...limits, hooks: true }));
  }

  return stopAll([
    router.register(IPC.git.push, (_, dirPath, remote, branch, force, options) => {
      const flags = [
        ...(force ? ['--force-with-lease'] : []), // never over commits that nobody here has seen
        ...(options?.setUpstream ? ['--set-upstream'] : []),
        ...(options?.tags ? ['--follow-tags'] : []),
      ];
      return network(dirPath, 'push', [remote, branch], (limits) =>
        push(dirPath, { remote, branch, flags }, limits),
      );
    }),
    router.register(IPC.git.pull, (_, dirPath, remote, branch, rebase) =>
      network(dirPath, 'pull', [remote, branch], (limits) =>
        lookAt(dirPath, (repository) => pull(repository, { remote, branch, rebase }, limits)),
      ),
    ),
    router.register(IPC.git.fetch, (_, dirPath, remote, prune) =>
      network(dirPath, 'fetch', [remote], async (limits) => {
        // Without a named remote all of them are fetched; '--' keeps a given name from being read
        // as an option.
        const args = ['fetch', '--progress', ...(prune ? ['--prune'] : [])];
        return outcomeOf(
          await changeGit(dirPath, [...args, ...(remote ? ['--', remote] : ['--all'])], limits),
        );
      }),
    ),
    router.register(IPC.git.pushTag, (_, dirPath, tag, remote) =>
      network(dirPath, 'push', [remote, tag], (limits) =>
        pushRef(dirPath, { remote, ref: `refs/tags/${tag}` }, limits),
      ),
    ),
    router.register(IPC.git.deleteRemoteBranch, (_, dirPath, branch) => {
      // 'remotes/origin/feature/x' gives the remote 'origin' and the name 'feature/x', whose own
      // slashes are joined back. The ref sent is ':refs/heads/feature/x', and the empty side
      // before the colon tells git to delete it there.
      const [remote = '', ...name] = branch.replace(/^remotes\//, '').split('/');
      return network(dirPath, 'push', [remote], (limits) =>
        pushRef(dirPath, { remote, ref: `:refs/heads/${name.join('/')}` }, limits),
      );
    }),
    router.register(IPC.git.clone, (_, url, target, options) =>
      network(target, 'clone', [], (limits) => cloneRepository(url, target, options, limits)),
    ),
    router.register(IPC.git.cancelOp, (_, dirPath) => queue.cancel(dirPath)),
    router.register(IPC.git.queueStatus, (_, dirPath) => queue.status(dirPath)),
  ]);
}
