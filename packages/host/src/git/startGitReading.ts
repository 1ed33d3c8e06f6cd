/*
 * Answers questions about a repository by running git commands that only read, and parsing what
 * they print. A folder is first resolved to its repository, and a failed git command is handed
 * back as the answer instead of a parsed result. Status and branches pass through the held states,
 * which are also what a request for the state of a folder is answered from. The stop that is
 * returned ends the held states together with the channels.
 */
import { type GitStatus, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { currentBranch } from './currentBranch';
import { createHeldStates } from './heldStates';
import { lookAt, lookAtFile } from './lookAt';
import { parseStatus } from './parseStatus';
import { diffStat, stagedDiff, workingDiff } from './readDiff';
import { findRepository, type Repository } from './repository';
import { runGit } from './runGit';

/** Submodules are looked at for their commit alone: each has a configuration of its own, which names programs. */
const STATUS = [
  ...['status', '--porcelain=v2', '--branch', '-z', '--untracked-files=all'],
  '--ignore-submodules=dirty',
];

export const readStatus = (dirPath: string) =>
  lookAt<{ readonly status: GitStatus }>(dirPath, async ({ root, prefix }) => {
    const status = await runGit(root, STATUS);
    if (!status.success) return status;
    return { success: true, status: parseStatus(status.stdout, prefix) };
  });

/**
 * Uses the same arguments as the full status, so one parser fits both. The "--" keeps a path that
 * starts with a dash from being read as an option.
 */
async function readFileStatus(repository: Repository, path: string) {
  const status = await runGit(repository.root, [...STATUS, '--', path]);
  if (!status.success) return status;
  // git prints no entry for an unchanged file. The list is empty then, and the answer is a success
  // with null.
  const [file = null] = parseStatus(status.stdout, repository.prefix).files;
  return { success: true as const, file };
}

async function readBranches(dirPath: string) {
  // The third field is filled for "origin/HEAD", which only points to another branch.
  const format = '--format=%(refname)%00%(symref)';
  const [refs, current] = await Promise.all([
    runGit(dirPath, ['for-each-ref', format, 'refs/heads', 'refs/remotes']),
    currentBranch(dirPath),
  ]);
  // Only the list of refs can fail the whole answer; the current branch is passed on as it comes.
  if (!refs.success) return refs;
  // "refs/heads/main" with an empty last field ends in NUL and becomes "main";
  // "refs/remotes/origin/main" becomes "remotes/origin/main". A ref that points to another has
  // text behind the NUL and is dropped, as is the empty piece after the last newline.
  const all = refs.stdout
    .split('\n')
    .filter((line) => line.endsWith('\0'))
    .map((line) => line.slice(0, -1).replace(/^refs\/(heads\/)?/, ''));
  const branches = { all, current, branches: all.map((name) => ({ name })) };
  return { success: true as const, branches };
}

/** Looks at repositories; nothing here waits for what changes them. */
export function startGitReading({ router, events }: HostCore): Stop {
  const held = createHeldStates(events);
  return stopAll([
    held.stop,
    router.register(IPC.git.isRepo, async (_, dirPath) => {
      return (await findRepository(dirPath)).success;
    }),
    router.register(IPC.git.branchAtPath, async (_, dirPath) => {
      return { branch: await currentBranch(dirPath) };
    }),
    router.register(IPC.git.status, (_, dirPath) => held.keep('status', dirPath, readStatus)),
    router.register(IPC.git.statusFile, (_, dirPath, path) =>
      lookAtFile(dirPath, path, readFileStatus),
    ),
    router.register(IPC.git.diff, (_, dirPath, path, staged) =>
      lookAtFile(dirPath, path, staged ? stagedDiff : workingDiff),
    ),
    router.register(IPC.git.diffStat, (_, dirPath) => lookAt(dirPath, diffStat)),
    router.register(IPC.git.branches, (_, dirPath) => held.keep('branches', dirPath, readBranches)),
    router.register(IPC.git.getState, (_, dirPath) => held.get(dirPath)),
  ]);
}
