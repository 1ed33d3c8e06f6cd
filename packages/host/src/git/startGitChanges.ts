/*
 * Registers the handlers for creating a repository, checking out and creating branches, setting
 * the author and committing. Apart from the commit, they go through `change`, which checks the
 * names, queues the work for the directory and passes its result through `outcomeOf`. The commit
 * enters the queue directly and returns its own result.
 */
import { failure, type GitResult, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { commit } from './commit';
import type { RepositoryQueue } from './repositoryQueue';
import { changeGit, outcomeOf, refuseOptions, runGit } from './runGit';

async function initialise(dirPath: string) {
  // Fails when no default branch is configured; `main` is named only in that case, so a configured
  // name wins.
  const chosen = await runGit(dirPath, ['config', '--get', 'init.defaultBranch']);
  return changeGit(dirPath, ['init', ...(chosen.success ? [] : ['--initial-branch=main'])]);
}

async function checkout(dirPath: string, branch: string) {
  // `remotes/origin/fix/a` is split into `origin` and `fix/a`; a name of another form leaves both
  // undefined and is checked out as given.
  const [, remote, local] = /^remotes\/([^/]+)\/(.+)$/.exec(branch) ?? [];
  if (!remote || !local) return changeGit(dirPath, ['checkout', branch, '--']);
  // A branch of a remote gets a local one that follows it, unless there is one of that name.
  const known = await runGit(dirPath, ['rev-parse', '--verify', '--quiet', `refs/heads/${local}`]);
  if (known.success) return changeGit(dirPath, ['checkout', local, '--']);
  return changeGit(dirPath, ['checkout', '-b', local, '--track', `${remote}/${local}`, '--']);
}

export function startGitChanges({ router }: HostCore, queue: RepositoryQueue): Stop {
  /** One git command that changes the repository; `names` come from outside. */
  function change(
    dirPath: string,
    label: string,
    names: readonly (string | undefined)[],
    work: () => Promise<GitResult>,
  ): Promise<GitResult> {
    // A refused name never reaches the queue. Undefined is allowed in the list, as the source of a
    // new branch may be missing.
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
        // The closing `--` ends the revisions, so that git does not take the source for a file.
        return changeGit(dirPath, ['checkout', '--no-track', '-b', name, ...from, '--']);
      }),
    ),
    router.register(IPC.git.setUser, (_, dirPath, name, email) =>
      change(dirPath, 'config', [name, email], async () => {
        // Both are checked before either is written, so a blank address cannot leave a new name
        // next to the old address.
        if (!name.trim() || !email.trim())
          return failure('An author needs a name and an e-mail address.');
        // Without `--global` git writes to the repository's own configuration. The address follows
        // only when the name has been stored.
        const named = await changeGit(dirPath, ['config', 'user.name', name]);
        return named.success ? changeGit(dirPath, ['config', 'user.email', email]) : named;
      }),
    ),
    router.register(IPC.git.commit, (_, dirPath, message, userName, userEmail, options) =>
      queue.run(dirPath, 'commit', () =>
        commit(dirPath, { message, userName, userEmail, options }),
      ),
    ),
  ]);
}
