import type { GitResult } from '@brenvik/shared-types';

/** A changed file between two snapshots. */
export interface SnapshotChange {
  readonly path: string;
  /** Lines; 0 for a file that is no text. */
  readonly added: number;
  readonly removed: number;
  /** Names of the contents in the private store, with the mode of the file; null: it did not exist. */
  readonly before: string | null;
  readonly after: string | null;
}

export interface Changed {
  readonly files: readonly SnapshotChange[];
  /** One "diff --git" section for each file. Very large changes are only named, like those of binary files. */
  readonly patch: string;
}

interface Named {
  readonly path: string;
}
export interface Restored {
  /** Those that had to be changed. */
  readonly restored: readonly Named[];
  readonly skipped: readonly Named[];
}
export interface RestoreOptions {
  /** Changes nothing when one of the files would be skipped. */
  readonly allOrNone?: boolean;
}

/**
 * What a folder was, what became of it, and the way back. It works on folders with and without git, and never touches
 * the user's branch, index or stash.
 */
export interface Snapshots {
  /** Also untracked files, but no ignored ones. */
  take(folder: string): Promise<GitResult<{ readonly tree: string }>>;
  /**
   * `after` is the folder as it is now, or was a moment ago: whether a file has gone or is only ignored since can be
   * told by the disk alone.
   */
  changes(folder: string, before: string, after: string): Promise<GitResult<Changed>>;
  /** Fails for files above 100 MB, whose content is not kept. */
  read(folder: string, content: string): Promise<GitResult<{ readonly bytes: Buffer }>>;
  /** Stores a new content, so that `restore` can write it. It takes the mode of the content that it replaces. */
  keep(
    folder: string,
    text: string,
    replaced: string | null,
  ): Promise<GitResult<{ readonly content: string }>>;
  /**
   * Brings files back to how they were. A file that holds neither that nor what `unless` says for it was changed by
   * somebody else since, and is skipped. Without an entry in `unless`, it must not exist.
   */
  restore(
    folder: string,
    wanted: Readonly<Record<string, string | null>>,
    unless: Readonly<Record<string, string | null>>,
    options?: RestoreOptions,
  ): Promise<GitResult<Restored>>;
}
