/*
 * Looks after the working trees that chats get: it hands them out by branch, reports their size
 * and use, and removes those that nothing needs. Requests arrive through the router, and two
 * timers run the same sweep unasked, followed by a cleaning of the snapshot stores. Every removal
 * here goes through `remove`, which checks again inside the repository queue. The register in the
 * state folder is the shared record and loses an entry only after git has removed the tree.
 */
import { lstat } from 'node:fs/promises';
import { resolve } from 'node:path';
import {
  type ChatWorkingCopy,
  failure,
  IPC,
  isWithinFolder,
  messageOf,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import { currentBranch } from '../git/currentBranch';
import type { RepositoryQueue } from '../git/repositoryQueue';
import { changeGit, outcomeOf, refuseOptions } from '../git/runGit';
import type { HostCore } from '../hostCore';
import { chatFolder, worktreesIn } from './chatWorktrees';
import { cleanStores } from './cleanStores';
import { folderSize } from './folderSize';
import { type ChatWorktree, chatWorktrees, forgetWorktree, worktreeAt } from './worktreeRegister';
import { worktreeUses } from './worktreeUse';

const FIRST_CLEAN_UP_MS = 10 * 60 * 1000;
const DAY_MS = 24 * 60 * 60 * 1000;

/** The working trees of chats: given out, counted and removed. */
export function startChatWorktrees({ router, stateDir }: HostCore, queue: RepositoryQueue): Stop {
  async function report(): Promise<ChatWorkingCopy[]> {
    const present = await Promise.all(chatWorktrees(stateDir).map(onDisk));
    const worktrees = present.flat();
    const uses = await worktreeUses(stateDir, worktrees);
    const copies: ChatWorkingCopy[] = [];
    // One after the other: each looks at every file.
    for (const { folder, projectPath, branch } of worktrees) {
      // A tree without an entry in `uses` gets a reason that is not undefined, so it is reported
      // as not removable.
      const { reason, lastUsedAt } = uses.get(folder) ?? { reason: '', lastUsedAt: 0 };
      copies.push({
        path: folder,
        kind: 'worktree',
        branch: (await currentBranch(folder)) ?? branch,
        ...{ projectPath, lastUsedAt },
        reason: reason ?? 'Nothing needs it any more.',
        removable: reason === undefined,
        ...(await folderSize(folder)),
      });
    }
    return copies;
  }

  /** Looks again before it removes anything: since the last look, a chat may have been given the folder. */
  async function remove(worktree: ChatWorktree): Promise<boolean> {
    const { folder, root } = worktree;
    const removed = await queue.change(root, 'worktree', async () => {
      // Being in the register is not enough: the folder must also lie where trees for chats are
      // made.
      const isOurs = isWithinFolder(folder, await worktreesIn(stateDir));
      const uses = await worktreeUses(stateDir, [worktree]);
      const reason = uses.get(folder)?.reason;
      if (!isOurs || reason) return failure(reason ?? `"${folder}" was not made for chats.`);
      // Without `--force`, git refuses a tree with modified or untracked files, so unsaved work
      // stays.
      return outcomeOf(await changeGit(root, ['worktree', 'remove', '--', folder]));
    });
    // After a refusal the entry stays, so a later sweep tries again.
    if (removed.success) forgetWorktree(stateDir, folder);
    return removed.success;
  }

  async function sweep() {
    const worktrees = chatWorktrees(stateDir);
    // This one look only sorts out candidates, and `remove` decides for each.
    const uses = await worktreeUses(stateDir, worktrees);
    const removed: string[] = [];
    for (const worktree of worktrees) {
      const isFree = uses.get(worktree.folder)?.reason === undefined;
      if (isFree && (await remove(worktree))) removed.push(worktree.folder);
    }
    return { removed };
  }

  // Catches everything, because a timer ignores the returned promise and a rejection would go
  // unhandled. If the sweep fails, the stores wait for the next run.
  async function cleanUp() {
    try {
      await sweep();
      await cleanStores(stateDir);
    } catch (error) {
      console.warn(`[snapshots] the clean-up ended early: ${messageOf(error)}`);
    }
  }
  // The first minutes belong to the user.
  const first = setTimeout(cleanUp, FIRST_CLEAN_UP_MS);
  const daily = setInterval(cleanUp, DAY_MS);

  // Stopping clears the timers but does not interrupt a clean-up that is already running.
  return stopAll([
    () => clearTimeout(first),
    () => clearInterval(daily),
    router.register(IPC.git.chatBranch, async (_, projectPath, branch) => {
      const refused = refuseOptions(branch);
      if (refused) return refused;
      return queue.change(projectPath, 'worktree', async (repository) => {
        const found = await chatFolder(stateDir, repository, { projectPath, branch });
        return found.success ? { success: true, target: { branch, path: found.path } } : found;
      });
    }),
    // Pages send this for each deleted chat, also when it worked in the project itself.
    router.register(IPC.chat.releaseWorktree, async (_, path) => {
      // The path may also lie deeper inside a tree. Whether the removal succeeded is not passed
      // on: a tree still in use simply stays.
      const worktree = worktreeAt(stateDir, resolve(path));
      if (worktree) await remove(worktree);
    }),
    router.register(IPC.chat.storageReport, report),
    router.register(IPC.chat.sweepStorage, sweep),
  ]);
}

/**
 * Gives a list of one or none, so that `flat` drops registered trees whose folder is gone. `lstat`
 * does not follow links, so a link in its place does not count.
 */
const onDisk = async (worktree: ChatWorktree) =>
  (await lstat(worktree.folder).catch(() => undefined))?.isDirectory() ? [worktree] : [];
