import { failure, type GitResult, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { commit } from './commit';
import type { RepositoryQueue } from './repositoryQueue';
import { outcomeOf, refuseOptions, runGit } from './runGit';

async function initialise(dirPath: string) {
  const chosen = await runGit(dirPath, ['config', '--get', 'init.defaultBranch']);
  return runGit(dirPath, ['init', ...(chosen.success ? [] : ['--initial-branch=main'])]);
}

async function checkout(dirPath: string, branch: string) {
  const [, remote, local] = /^remotes\/([^/]+)\/(.+)$/.exec(branch) ?? [];
  if (!remote || !local) return runGit(dirPath, ['checkout', branch, '--']);
  // A branch of a remote gets a local one that follows it, unless there is one of that name.
  const known = await runGit(dirPath, ['rev-parse', '--verify', '--quiet', `refs/heads/${local}`]);
  if (known.success) return runGit(dirPath, ['checkout', local, '--']);
  return runGit(dirPath, ['checkout', '-b', local, '--track', `${remote}/${local}`, '--']);
}

export function startGitChanges({ router }: HostCore, queue: RepositoryQueue): Stop {
  /** One git command that changes the repository; `names` come from outside. */
  function change(
    dirPath: string,
    label: string,
    names: readonly (string | undefined)[],
    work: () => Promise<GitResult>,
  ): Promise<GitResult> {
    const refused = refuseOptions(...names);
    if (refused) return Promise.resolve(refused);
    return queue.run(dirPath, label, async () => outcomeOf(await work()));
  }

  return stopAll([
    router.register(IPC.git.init, (_, dirPath) =>
      change(dirPath, 'init', [], () => initialise(dirPath)),
    ),
    router.register(IPC.git.checkout, (_, dirPath, branch) =>
      change(dirPath, 'checkout', [branch], () => checkout(dirPath, branch)),
    ),
    router.register(IPC.git.createBranch, (_, dirPath, name, source) =>
      change(dirPath, 'checkout', [name, source], () => {
        // Pushed later, it would otherwise go to the branch that it came from.
        const from = source ? [source.replace(/^remotes\//, '')] : [];
        return runGit(dirPath, ['checkout', '--no-track', '-b', name, ...from, '--']);
      }),
    ),
    router.register(IPC.git.setUser, (_, dirPath, name, email) =>
      change(dirPath, 'config', [name, email], async () => {
        if (!name.trim() || !email.trim())
          return failure('An author needs a name and an e-mail address.');
        const named = await runGit(dirPath, ['config', 'user.name', name]);
        return named.success ? runGit(dirPath, ['config', 'user.email', email]) : named;
      }),
    ),
    router.register(IPC.git.stageAll, (_, dirPath) =>
      change(dirPath, 'add', [], () => runGit(dirPath, ['add', '--all'])),
    ),
    router.register(IPC.git.unstageAll, (_, dirPath) =>
      // With a path, a merge under way goes on; a plain reset would end it.
      change(dirPath, 'reset', [], () => runGit(dirPath, ['reset', '--quiet', '--', ':/'])),
    ),
    router.register(IPC.git.commit, (_, dirPath, message, userName, userEmail, options) =>
      queue.run(dirPath, 'commit', () =>
        commit(dirPath, { message, userName, userEmail, options }),
      ),
    ),
  ]);
}
