/*
 * Finds out for each chat worktree whether something still needs its folder, and puts the reason
 * into a sentence for the user. Chats, running processes and saved projects are looked up once for
 * all folders. Only a folder that none of them claims, and that was not handed out within the last
 * hour, is examined with git. There an unreadable repository counts as a reason to stay, so doubt
 * keeps the folder.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { isWithinFolder } from '@brenvik/shared-types';
import { loadGlobalState } from '@brenvik/state';
import { findRepository, type Repository } from '../git/repository';
import { runGit } from '../git/runGit';
import { readUnderway } from '../git/underway';
import { readProcesses, workingFolder } from '../terminal/processes';
import { lookThroughState } from './storedNames';
import type { ChatWorktree } from './worktreeRegister';

interface WorktreeUse {
  /** Why it stays; undefined: nothing needs it. */
  readonly reason?: string;
  readonly lastUsedAt: number;
}

/** A page saves its chat a moment after it has been given the folder. */
const JUST_OPENED_MS = 60 * 60 * 1000;

/** Whether anything still needs these working trees. */
export async function worktreeUses(
  stateDir: string,
  worktrees: readonly ChatWorktree[],
): Promise<ReadonlyMap<string, WorktreeUse>> {
  const inChats = new Set<string>();
  // The chats are searched as raw text, so the path has to look as JSON writes it, without the
  // outer quotes: C:\a is sought as C:\\a.
  const names = worktrees.map(({ folder }) => ({
    folder,
    stored: JSON.stringify(folder).slice(1, -1),
  }));
  await lookThroughState(stateDir, ['chats'], (text) => {
    for (const { folder, stored } of names) if (text.includes(stored)) inChats.add(folder);
  });
  const working = await Promise.all(readProcesses().map(({ pid }) => workingFolder(pid)));
  const projects = loadGlobalState(stateDir)?.savedProjects ?? [];
  const holds = (folder: string) => (path: string | undefined) =>
    path !== undefined && isWithinFolder(path, folder);

  const uses = worktrees.map(async ({ folder, usedAt }) => {
    // The first reason found wins. The git commands come last because they run anew for each
    // folder, while the other answers are already at hand.
    const reason = inChats.has(folder)
      ? 'A chat works here.'
      : projects.some(({ path }) => holds(folder)(path))
        ? 'It is one of your projects.'
        : working.some(holds(folder))
          ? 'A program is running here.'
          : Date.now() - usedAt < JUST_OPENED_MS
            ? 'A chat has just been given it.'
            : await workIn(folder);
    return [folder, { lastUsedAt: usedAt, ...(reason && { reason }) }] as const;
  });
  return new Map(await Promise.all(uses));
}

/** What would be lost with the folder. */
async function workIn(folder: string): Promise<string | undefined> {
  const found = await findRepository(folder);
  // A plain folder inside some other repository is found too, but with that one's root, and its
  // state would say nothing about this folder.
  if (!found.success || found.repository.root !== folder) return 'git cannot read it.';
  const { repository } = found;
  if (existsSync(join(repository.gitDir, 'locked'))) return 'It is locked.';
  if (existsSync(join(repository.gitDir, 'modules'))) return 'It contains submodules.';
  const underway = await readUnderway(repository);
  if (underway) return `A ${underway} is under way.`;
  const status = await runGit(folder, ['status', '--porcelain', '--untracked-files=normal']);
  if (!status.success) return 'git cannot read it.';
  return status.stdout ? 'It holds changes that are not committed.' : unpushedWork(repository);
}

async function unpushedWork({ root }: Repository): Promise<string | undefined> {
  const remotes = await runGit(root, ['remote']);
  // A failed listing counts as having a remote: the stricter comparison, since local branches then
  // do not excuse a commit.
  const hasRemote = !remotes.success || remotes.stdout !== '';
  // Without a remote, the branches of the project keep the commits.
  const args = [
    'rev-list',
    '--max-count=1',
    'HEAD',
    '--not',
    hasRemote ? '--remotes' : '--branches',
  ];
  // One commit is enough to know. Empty output means that the remote branches, or the local ones,
  // reach everything HEAD does.
  const commits = await runGit(root, args);
  if (!commits.success) return 'git cannot read it.';
  if (!commits.stdout) return undefined;
  return hasRemote ? 'It holds commits that are not pushed.' : 'It holds commits of no branch.';
}
