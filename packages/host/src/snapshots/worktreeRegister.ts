import { isWithinFolder } from '@brenvik/shared-types';
import { loadRecord, updateRecord } from '@brenvik/state';

/** A working tree that the host has made for chats. Nothing but these may ever be removed. */
export interface ChatWorktree {
  readonly folder: string;
  readonly branch: string;
  /** The project for which it was made, and the top of its repository. */
  readonly projectPath: string;
  readonly root: string;
  /** When it was last handed to a chat. */
  readonly usedAt: number;
}

const NAME = 'chatWorktrees';

export const chatWorktrees = (stateDir: string): readonly ChatWorktree[] =>
  loadRecord<readonly ChatWorktree[]>(stateDir, NAME) ?? [];

export function noteWorktree(stateDir: string, worktree: ChatWorktree): void {
  updateRecord<readonly ChatWorktree[]>(stateDir, NAME, (known) => [
    ...(known ?? []).filter(({ folder }) => folder !== worktree.folder),
    worktree,
  ]);
}

export function forgetWorktree(stateDir: string, folder: string): void {
  updateRecord<readonly ChatWorktree[]>(stateDir, NAME, (known) =>
    (known ?? []).filter((worktree) => worktree.folder !== folder),
  );
}

/** The working tree in which this folder lies. */
export const worktreeAt = (stateDir: string, path: string): ChatWorktree | undefined =>
  chatWorktrees(stateDir).find(({ folder }) => isWithinFolder(path, folder));
