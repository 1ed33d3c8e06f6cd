/*
 * Fills a folder with files from the store by way of a git index that exists only for this call.
 * The wanted paths are first entered in it with their modes and hashes, then git writes out
 * everything it lists. The index gets a random name, so that calls at the same time do not meet in
 * one.
 */
import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { GitFailure } from '@brenvik/shared-types';
import type { FileContent } from './contentName';
import { bytesOf } from './paths';
import type { Store } from './store';

/** Writes contents of the store into a folder of the app's own, by their paths in it. */
export async function checkOut(
  store: Store,
  folder: string,
  files: ReadonlyMap<string, FileContent>,
): Promise<GitFailure | undefined> {
  if (files.size === 0) return undefined;
  const index = join(store.gitDir, `working-${randomUUID()}`);
  const env = { GIT_INDEX_FILE: index, GIT_WORK_TREE: folder };
  // Mode, hash, a tab and the path, ended by a zero byte as `-z` asks. Paths with quotes or line
  // breaks thus need no escaping.
  const entries = [...files].map(([path, { mode, hash }]) => `${mode} ${hash}\t${path}\0`);
  try {
    const input = bytesOf(entries.join(''));
    const listed = await store.git(['update-index', '-z', '--index-info'], { env, input });
    if (!listed.success) return listed;
    const written = await store.git(['checkout-index', '--all', '--force'], { env });
    return written.success ? undefined : written;
  } finally {
    await rm(index, { force: true });
  }
}
