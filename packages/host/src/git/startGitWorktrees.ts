/*
 * Lists the working trees of a repository and passes on the commands that add, move, lock, repair
 * or remove them. Listing only looks, and falls back to line output where NUL-separated output
 * fails. Everything else goes through the repository's queue. Paths are resolved against the
 * folder of the request, and stand behind "--" so that none is read as an option.
 */
import { resolve } from 'node:path';
import { type GitResult, IPC, type Stop, stopAll, type Worktree } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { lookAt } from './lookAt';
import type { Repository } from './repository';
import type { RepositoryQueue } from './repositoryQueue';
import { refuseOptions, runGit } from './runGit';

/** Reads `git worktree list --porcelain -z`: an empty field ends each one, and the first is the main one. */
export function readWorktrees(output: string): Worktree[] {
  const worktrees: Worktree[] = [];
  // One NUL ends the last field and another is the empty field, so two in a row part the entries.
  for (const entry of output.split('\0\0')) {
    const fields = new Map(
      entry.split('\0').map((field) => {
        // Only the first space separates: "worktree /work/my app" gives the path "/work/my app". A
        // bare word such as "detached" is kept with an empty value.
        const space = field.indexOf(' ');
        return space < 0 ? [field, ''] : [field.slice(0, space), field.slice(space + 1)];
      }),
    );
    const path = fields.get('worktree');
    // What is left after the last entry has no path.
    if (!path) continue;
    // "locked" may stand without a reason. The empty value still means locked, but no `lockReason`
    // is handed out. `isMain` relies on the order of git's list, as nothing has been added yet
    // when the first entry comes.
    const lockReason = fields.get('locked');
    worktrees.push({
      path,
      branch: fields.get('branch')?.replace('refs/heads/', '') ?? null,
      hash: fields.get('HEAD') ?? '',
      isMain: worktrees.length === 0,
      isLocked: lockReason !== undefined,
      ...(lockReason && { lockReason }),
      isPrunable: fields.has('prunable'),
    });
  }
  return worktrees;
}

export async function listWorktrees({
  root,
}: Repository): Promise<GitResult<{ readonly worktrees: readonly Worktree[] }>> {
  const args = ['worktree', 'list', '--porcelain'];
  const listed = await runGit(root, [...args, '-z']);
  if (!listed.success) {
    // Before 2.36, git knew only lines.
    const lines = await runGit(root, args);
    if (!lines.success) return lines;
    // With NULs for newlines, the blank line between entries becomes the two NULs that
    // `readWorktrees` splits at.
    return { success: true, worktrees: readWorktrees(lines.stdout.replaceAll('\n', '\0')) };
  }
  return { success: true, worktrees: readWorktrees(listed.stdout) };
}

export function startGitWorktrees({ router }: HostCore, queue: RepositoryQueue): Stop {
  // A relative path counts from `dirPath`, not from the top of the repository; an absolute one
  // stays as it is.
  const command = (dirPath: string, paths: readonly string[], ...args: readonly string[]) =>
    queue.command(
      dirPath,
      [],
      [...['worktree', ...args, '--'], ...paths.map((path) => resolve(dirPath, path))],
    );

  return stopAll([
    router.register(IPC.git.worktreeList, (_, dirPath) => lookAt(dirPath, listWorktrees)),
    router.register(IPC.git.worktreeAdd, async (_, dirPath, path, branch, isNew) => {
      // The branch can stand before the "--", as the value of "-b", so it is checked before the
      // arguments are built.
      const refused = refuseOptions(branch);
      if (refused) return refused;
      // A new branch gives `add -b topic -- /work/topic`, an existing one `add -- /work/topic
      // topic`. Without a branch, `isNew` has no effect and git chooses by the last part of the
      // path.
      const made = branch && isNew ? ['-b', branch] : [];
      const target = branch && !isNew ? [branch] : [];
      const args = ['worktree', 'add', ...made, '--', resolve(dirPath, path), ...target];
      return queue.command(dirPath, [], args);
    }),
    router.register(IPC.git.worktreeRemove, (_, dirPath, path, force) =>
      command(dirPath, [path], 'remove', ...(force ? ['--force'] : [])),
    ),
    router.register(IPC.git.worktreePrune, (_, dirPath) =>
      queue.command(dirPath, [], ['worktree', 'prune']),
    ),
    router.register(IPC.git.worktreeMove, (_, dirPath, from, to) =>
      command(dirPath, [from, to], 'move'),
    ),
    router.register(IPC.git.worktreeLock, (_, dirPath, path, reason) =>
      command(dirPath, [path], 'lock', ...(reason ? [`--reason=${reason}`] : [])),
    ),
    router.register(IPC.git.worktreeUnlock, (_, dirPath, path) =>
      command(dirPath, [path], 'unlock'),
    ),
    router.register(IPC.git.worktreeRepair, (_, dirPath, paths = []) =>
      command(dirPath, paths, 'repair'),
    ),
  ]);
}
