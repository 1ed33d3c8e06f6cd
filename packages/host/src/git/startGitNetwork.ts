import {
  classifyGitError,
  failure,
  type GitFailure,
  type GitResult,
  IPC,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { cloneRepository } from './cloneRepository';
import type { RepositoryQueue } from './repositoryQueue';
import { changeGit, type GitLimits, outcomeOf, refuseOptions, runGit } from './runGit';
import { currentBranch } from './startGitReading';
import { withCredentials } from './withCredentials';

const NETWORK_SECONDS = 10 * 60;

const NO_REMOTE: GitFailure = failure('This repository has no remote.', {
  errorCode: 'NO_REMOTE' as const,
  suggestion: 'Add a remote first.',
});

/** The last stage that git reports in a piece of its output, such as "Receiving objects:  42% (3/7)". */
export function readProgress(text: string) {
  const [, stage, percent] = [...text.matchAll(/([A-Z][\w ]*):\s+(\d+)%/g)].at(-1) ?? [];
  return stage ? { stage, percent: Number(percent) } : undefined;
}

/** The remote that the branch follows, else "origin", else the only one. */
async function defaultRemote(dirPath: string, branch: string | null): Promise<string | undefined> {
  const followed = await runGit(dirPath, ['config', '--get', `branch.${branch}.remote`]);
  if (branch && followed.success) return followed.stdout.trim();
  const remotes = await runGit(dirPath, ['remote']);
  const names = remotes.success ? remotes.stdout.split('\n').filter(Boolean) : [];
  return names.includes('origin') ? 'origin' : names.length === 1 ? names[0] : undefined;
}

async function follows(dirPath: string, branch: string): Promise<boolean> {
  return (await runGit(dirPath, ['config', '--get', `branch.${branch}.merge`])).success;
}

async function hostOf(dirPath: string, remote: string | undefined): Promise<string> {
  const address = await runGit(dirPath, ['remote', 'get-url', '--', remote ?? 'origin']);
  const url = address.success ? address.stdout.trim() : '';
  if (/^https?:/i.test(url) && URL.canParse(url)) return new URL(url).host;
  const [, host = ''] = /^(?:\w+:\/\/)?(?:[^/@]*@)?([^/:]+)/.exec(url) ?? [];
  return host;
}

export function startGitNetwork(
  { router, events, stateDir }: HostCore,
  queue: RepositoryQueue,
): Stop {
  /** Runs with progress; a refused login is asked for in the app, because git has nobody to ask. */
  function network<T extends object>(
    dirPath: string,
    operation: string,
    names: readonly (string | undefined)[],
    work: (limits: GitLimits) => Promise<GitResult<T>>,
  ): Promise<GitResult<T>> {
    const refused = refuseOptions(...names);
    if (refused) return Promise.resolve(refused);
    return queue.run(dirPath, operation, async (signal) => {
      const report = (text: string) => {
        const progress = readProgress(text);
        if (progress)
          events.emit(IPC.git.progress, { projectPath: dirPath, operation, ...progress });
      };
      const limits = { signal, report, seconds: NETWORK_SECONDS, outlivesUs: false };
      return withCredentials(
        stateDir,
        (access) => work({ ...limits, ...access }),
        async (refusedBy) => {
          if (operation === 'clone') return; // whoever clones reads it from the answer
          const remote = names[0] ?? (await defaultRemote(dirPath, await currentBranch(dirPath)));
          const host = refusedBy ?? (await hostOf(dirPath, remote));
          events.emit(IPC.git.credentialRequired, { projectPath: dirPath, host, operation });
        },
      );
    });
  }
  async function push(
    dirPath: string,
    { remote, branch, flags }: { remote?: string; branch?: string; flags: readonly string[] },
    limits: GitLimits,
  ): Promise<GitResult> {
    const run = async (...args: readonly string[]) =>
      outcomeOf(
        await changeGit(dirPath, ['push', '--progress', ...flags, ...args], {
          ...limits,
          hooks: true,
        }),
      );
    const current = await currentBranch(dirPath);
    const pushed = branch ?? current;
    if (!pushed) return classifyGitError('detached HEAD');
    const target = remote ?? (await defaultRemote(dirPath, pushed));
    if (!target) return NO_REMOTE;
    if (remote || branch) return run('--', target, pushed);
    // A new branch is from now on followed where it was pushed.
    return (await follows(dirPath, pushed)) ? run() : run('--set-upstream', '--', target, pushed);
  }

  async function pull(
    dirPath: string,
    { remote, branch, rebase }: { remote?: string; branch?: string; rebase?: boolean },
    limits: GitLimits,
  ): Promise<GitResult<{ readonly hasConflicts?: boolean }>> {
    const current = await currentBranch(dirPath);
    const target = remote ?? (await defaultRemote(dirPath, current));
    if (!target) return NO_REMOTE;
    const isFollowing = current !== null && (await follows(dirPath, current));
    const source = branch ?? (remote || !isFollowing ? current : undefined);
    const wishes = await runGit(dirPath, [
      'config',
      '--get-regexp',
      '^(pull|branch\\..*)\\.(rebase|ff)$',
    ]);
    const way =
      rebase === undefined ? (wishes.success ? [] : ['--no-rebase']) : [`--rebase=${rebase}`];
    const from = source ? ['--', target, source] : [];
    const answer = await changeGit(dirPath, ['pull', '--progress', ...way, ...from], {
      ...limits,
      hooks: true,
    });
    if (answer.success) return { success: true };
    // What came is in the working tree and waits for the user: the pull itself has done its work.
    return answer.errorCode?.startsWith('CONFLICT')
      ? { success: true, hasConflicts: true }
      : answer;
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
        pull(dirPath, { remote, branch, rebase }, limits),
      ),
    ),
    router.register(IPC.git.fetch, (_, dirPath, remote, prune) =>
      network(dirPath, 'fetch', [remote], async (limits) => {
        const args = ['fetch', '--progress', ...(prune ? ['--prune'] : [])];
        return outcomeOf(
          await changeGit(dirPath, [...args, ...(remote ? ['--', remote] : ['--all'])], limits),
        );
      }),
    ),
    router.register(IPC.git.clone, (_, url, target, options) =>
      network(target, 'clone', [], (limits) => cloneRepository(url, target, options, limits)),
    ),
    router.register(IPC.git.cancelOp, (_, dirPath) => queue.cancel(dirPath)),
    router.register(IPC.git.queueStatus, (_, dirPath) => queue.status(dirPath)),
  ]);
}
