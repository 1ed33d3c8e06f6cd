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

/**
 * What a folder was, what became of it, and the way back. It works on folders with and without git, and never touches
 * the user's branch, index or stash.
 */
export interface Snapshots {
  /** Also untracked files, but no ignored ones. */
  take(folder: string): Promise<GitResult<{ readonly tree: string }>>;
  changes(
    folder: string,
    before: string,
    after: string,
  ): Promise<
    GitResult<{
      readonly files: readonly SnapshotChange[];
      /** One "diff --git" section for each file. */
      readonly patch: string;
    }>
  >;
  read(folder: string, content: string): Promise<GitResult<{ readonly bytes: Buffer }>>;
  /**
   * Brings files back to how they were. A file that holds neither that nor what `unless` says for it was changed by
   * somebody else since, and is skipped. Without an entry in `unless`, it must not exist.
   */
  restore(
    folder: string,
    wanted: Readonly<Record<string, string | null>>,
    unless: Readonly<Record<string, string | null>>,
  ): Promise<
    GitResult<{
      readonly restored: readonly { readonly path: string }[];
      readonly skipped: readonly { readonly path: string }[];
    }>
  >;
}
