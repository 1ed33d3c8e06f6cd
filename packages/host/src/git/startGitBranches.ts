/*
 * Answers requests about branches, tags and remotes. What only reads goes through `lookAt`; what
 * changes the repository goes through the queue. A change of one git command is given to
 * `queue.command` with the outside names listed beside the arguments. Checkout and setting an
 * upstream take several git calls that depend on each other, so they check their names first and
 * then run as a function in `queue.change`.
 */
import { failure, type GitResult, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { currentBranch, ON_NO_BRANCH } from './currentBranch';
import { refuseWithoutRoom } from './diskRoom';
import { lookAt } from './lookAt';
import { readBranchDetails, readTags } from './refs';
import { defaultRemote, NO_REMOTE, readRemotes } from './remotes';
import type { Repository } from './repository';
import type { RepositoryQueue } from './repositoryQueue';
import { changeGit, type GitOutput, outcomeOf, refuseOptions, runGit } from './runGit';

async function checkout(repository: Repository, branch: string): Promise<GitOutput> {
  const { root } = repository;
  // Asked before git writes any file, so that a refusal ends the checkout with the work tree still
  // on the old branch.
  const full = await refuseWithoutRoom(repository, branch);
  if (full) return full;
  // The remote ends at the first slash and the rest is the branch: `remotes/origin/feature/login`
  // gives `origin` and `feature/login`. Other names do not match, both parts stay undefined, and
  // the name goes to git as it is. The closing `--` in the commands below makes git read the name
  // as a branch or commit, not as a file.
  const [, remote, local] = /^remotes\/([^/]+)\/(.+)$/.exec(branch) ?? [];
  if (!remote || !local) return changeGit(root, ['checkout', branch, '--']);
  // A branch of a remote gets a local one that follows it, unless there is one of that name.
  const known = await runGit(root, ['rev-parse', '--verify', '--quiet', `refs/heads/${local}`]);
  if (known.success) return changeGit(root, ['checkout', local, '--']);
  return changeGit(root, ['checkout', '-b', local, '--track', `${remote}/${local}`, '--']);
}

/**
 * Each part may be missing: `follow` then takes the current branch, the default remote for it, and
 * the local branch's own name on that remote.
 */
interface Upstream {
  readonly remote?: string;
  readonly remoteBranch?: string;
  readonly localBranch?: string;
}

/** git itself wants to have seen the other branch; ours may be the first to be pushed there. */
async function follow(
  repository: Repository,
  { remote, remoteBranch, localBranch }: Upstream,
): Promise<GitResult> {
  const { root } = repository;
  const local = localBranch ?? (await currentBranch(root));
  if (!local) return ON_NO_BRANCH;
  const target = remote ?? (await defaultRemote(root, local));
  const remotes = await readRemotes(repository);
  if (!remotes.success) return remotes;
  // The remote has to be among the configured ones, since `git config` would store any name
  // without a check.
  if (!target || !remotes.remotes.some(({ name }) => name === target)) return NO_REMOTE;
  // Both prefixes go, as the config wants the name that the branch has on the remote itself. With
  // the target `origin`, `remotes/origin/feature/x` becomes `origin/feature/x` and then
  // `feature/x`; a bare `feature/x` stays unchanged.
  const there = (remoteBranch ?? local).replace(/^remotes\//, '');
  const name = there.startsWith(`${target}/`) ? there.slice(target.length + 1) : there;
  // git reads an upstream from two keys together, the remote's name and the full ref of the branch
  // there. The second is written only after the first has succeeded.
  const followed = await changeGit(root, ['config', `branch.${local}.remote`, target]);
  if (!followed.success) return followed;
  return changeGit(root, ['config', `branch.${local}.merge`, `refs/heads/${name}`]);
}

/** Branches and tags, and the remotes that have some of their own. */
export function startGitBranches({ router }: HostCore, queue: RepositoryQueue): Stop {
  return stopAll([
    router.register(IPC.git.branchesEnhanced, (_, dirPath, options) =>
      lookAt(dirPath, (repository) => readBranchDetails(repository, options?.remotes === true)),
    ),
    router.register(IPC.git.checkout, async (_, dirPath, branch) => {
      // Checked ahead of the queue, because the name is put on git's command line, where a leading
      // dash would make it an option.
      const refused = refuseOptions(branch);
      if (refused) return refused;
      return queue.change(dirPath, 'checkout', async (repository) =>
        outcomeOf(await checkout(repository, branch)),
      );
    }),
    router.register(IPC.git.createBranch, (_, dirPath, name, source) => {
      // `remotes/origin/dev` is passed on as `origin/dev`. Without a source nothing is added, and
      // git starts the branch at HEAD.
      const from = source ? [source.replace(/^remotes\//, '')] : [];
      // Pushed later, it would otherwise go to the branch that it came from.
      const args = ['checkout', '--no-track', '-b', name, ...from, '--'];
      return queue.command(dirPath, [name, source], args);
    }),
    router.register(IPC.git.deleteBranch, (_, dirPath, name, force) =>
      queue.command(dirPath, [name], ['branch', force ? '-D' : '-d', '--', name]),
    ),
    router.register(IPC.git.renameBranch, (_, dirPath, from, to) =>
      queue.command(dirPath, [from, to], ['branch', '--move', '--', from, to]),
    ),
    router.register(IPC.git.setUpstream, async (_, dirPath, remote, remoteBranch, localBranch) => {
      const refused = refuseOptions(remote, remoteBranch, localBranch);
      if (refused) return refused;
      return queue.change(dirPath, 'branch', async (repository) =>
        outcomeOf(await follow(repository, { remote, remoteBranch, localBranch })),
      );
    }),

    router.register(IPC.git.listTags, (_, dirPath) =>
      lookAt(dirPath, (repository) => readTags(repository)),
    ),
    router.register(IPC.git.getTagDetails, (_, dirPath, name) =>
      lookAt(dirPath, async (repository) => {
        // The full ref keeps a branch of the same name from being meant.
        const ref = `refs/tags/${name}`;
        const found = await readTags(repository, ref);
        if (!found.success) return found;
        // A ref pattern in git can also cover refs below it, as `refs/tags/v1` does
        // `refs/tags/v1/rc`, so only an entry with exactly this name counts.
        const tag = found.tags.find((one) => one.name === name);
        if (!tag) return failure(`There is no tag "${name}".`);
        // `%(contents)` is the whole message, subject and body. For a tag without a message of its
        // own, git gives that of the commit it points to.
        const text = await runGit(repository.root, ['for-each-ref', '--format=%(contents)', ref]);
        if (!text.success) return text;
        return { success: true, tag: { ...tag, message: text.stdout.trim() } };
      }),
    ),
    router.register(IPC.git.createTag, (_, dirPath, name, message, commit) => {
      // A blank message makes a lightweight tag. Otherwise the text comes through standard input
      // by `--file=-`, and `--cleanup=whitespace` keeps lines that begin with `#`, which git could
      // otherwise drop as comments.
      const note = message?.trim() ? ['--annotate', '--cleanup=whitespace', '--file=-'] : [];
      const args = ['tag', ...note, '--', name, ...(commit ? [commit] : [])];
      return queue.command(dirPath, [name, commit], args, { input: message });
    }),
    router.register(IPC.git.deleteTag, (_, dirPath, name) =>
      queue.command(dirPath, [name], ['tag', '--delete', '--', name]),
    ),

    router.register(IPC.git.remotes, (_, dirPath) => lookAt(dirPath, readRemotes)),
    router.register(IPC.git.addRemote, (_, dirPath, name, url) =>
      queue.command(dirPath, [name, url], ['remote', 'add', '--', name, url.trim()]),
    ),
    router.register(IPC.git.removeRemote, (_, dirPath, name) =>
      queue.command(dirPath, [name], ['remote', 'remove', '--', name]),
    ),
    router.register(IPC.git.renameRemote, (_, dirPath, from, to) =>
      queue.command(dirPath, [from, to], ['remote', 'rename', '--', from, to]),
    ),
    router.register(IPC.git.setRemoteUrl, (_, dirPath, name, url) =>
      queue.command(dirPath, [name, url], ['remote', 'set-url', '--', name, url.trim()]),
    ),
  ]);
}
