/*
 * Offers the work on snapshots of a folder, with the store opened anew for each call and thrown
 * errors turned into failures by `within`. Names of trees and contents come from outside and must
 * match a strict pattern before git sees them as arguments. Snapshots are taken in the store's
 * turn, after any cleaning under way has been told to stop.
 */
import { realpath } from 'node:fs/promises';
import { failure, type GitResult, messageOf } from '@brenvik/shared-types';
import { storageError } from '@brenvik/state';
import type { HostCore } from '../hostCore';
import { compareTrees } from './compareTrees';
import { readContentName } from './contentName';
import { FILE, LARGE } from './foundFiles';
import { recordFolder } from './recordFolder';
import { removeLeftOvers, restoreFiles } from './restoreFiles';
import type { Snapshots } from './snapshots';
import { openStore, type Store } from './store';

/** What names a tree in the store; anything else could be an option or another way to name things. */
const TREE = /^[0-9a-f]{40}$/;
const UNKNOWN = failure('This state of the files is no longer known.');

export function createSnapshots({ stateDir }: Pick<HostCore, 'stateDir'>): Snapshots {
  async function within<T extends object>(
    folder: string,
    act: (store: Store) => Promise<GitResult<T>>,
  ): Promise<GitResult<T>> {
    try {
      const opened = await openStore(stateDir, folder);
      // The `await` matters: without it, a rejection from `act` would get past the catch below.
      return opened.success ? await act(opened.store) : opened;
    } catch (error) {
      return failure(messageOf(storageError(error, folder)));
    }
  }

  return {
    take: (folder) =>
      within(folder, (store) => {
        // This has to come before `inTurn`, because the cleaning itself runs in a turn that the
        // snapshot would otherwise wait for.
        for (const cleaning of store.cleaning) cleaning.abort();
        return store.inTurn(async () => {
          const real = await realpath(folder).catch(() => undefined);
          if (!real) return failure(`There is no folder "${folder}".`);
          await removeLeftOvers(real);
          return recordFolder(store, real);
        });
      }),
    changes: (folder, before, after) =>
      within(folder, async (store) => {
        if (!TREE.test(before) || !TREE.test(after)) return UNKNOWN;
        const compared = await compareTrees(store, folder, before, after);
        if (compared.success) return compared;
        // git names the tree that it does not find.
        const isGone = [before, after].some((tree) => compared.error.includes(tree));
        return isGone ? UNKNOWN : compared;
      }),
    read: (folder, name) =>
      within<{ readonly bytes: Buffer }>(folder, async (store) => {
        const content = readContentName(name);
        if (!content) return UNKNOWN;
        // Here the hash is made from inode, size and time, so there is no blob to look up.
        if (content.mode === LARGE) return failure('This file is too large to be kept.');
        return store.git(['cat-file', 'blob', content.hash]);
      }),
    keep: (folder, text, replaced) =>
      within<{ readonly content: string }>(folder, async (store) => {
        // Text that replaces "100755:…" stays executable; with nothing replaced, or a name that
        // cannot be read, the mode is 100644.
        const mode = readContentName(replaced ?? '')?.mode ?? FILE;
        // Bytes are stored unconverted. No reference is made here, so cleaning keeps the blob for
        // long only if stored state names its hash.
        const args = ['hash-object', '-w', '--no-filters', '--stdin'];
        const stored = await store.git(args, { input: text });
        if (!stored.success) return stored;
        return { success: true, content: `${mode}:${stored.bytes.toString().trim()}` };
      }),
    restore: (folder, wanted, unless, options) =>
      within(folder, (store) => restoreFiles(store, folder, wanted, unless, options)),
  };
}
