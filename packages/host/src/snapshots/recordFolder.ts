import { statfs, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { GitResult } from '@brenvik/shared-types';
import { type Base, dropBase, EMPTY_TREE, findBase, moveBase } from './base';
import { type Changes, findChanges } from './findChanges';
import { findFiles, LARGE, markLarge } from './foundFiles';
import { fileAt } from './paths';
import { type Place, placeOf } from './place';
import type { Store } from './store';
import { writeTree } from './writeTree';

type Recorded = GitResult<{ readonly tree: string }>;

/** What a folder holds now, as a tree in the store. */
export async function recordFolder(store: Store, folder: string): Promise<Recorded> {
  const recorded = await recordPlace(store, folder, await placeOf(folder));
  if (recorded.success) await noteUse(store, recorded.tree);
  return recorded;
}

async function recordPlace(store: Store, folder: string, place: Place): Promise<Recorded> {
  const base = await findBase(store, folder);
  const changes = await findChanges(store, place, base);
  const recorded = changes.success ? await record(store, folder, place, base, changes) : changes;
  if (recorded.success || base.tree === EMPTY_TREE) return recorded;
  // The base may be damaged, and it only saves time.
  await dropBase(base);
  return recordPlace(store, folder, place);
}

const MOST_BYTES = 2 * 1024 * 1024 * 1024;

async function record(
  store: Store,
  folder: string,
  place: Place,
  base: Base,
  { changed, ignored, repositories, rules, isSettled }: Changes,
): Promise<Recorded> {
  const { top, prefix } = place;
  const [found, { bavail, bsize }, folders] = await Promise.all([
    findFiles(top, changed),
    statfs(store.gitDir),
    recordInside(store, top, repositories),
  ]);
  const files = markLarge(found.files, Math.min(MOST_BYTES, (bavail * bsize) / 2));
  const gone = [...found.gone, ...ignored];
  const isSame = files.length + gone.length + folders.size === 0;
  const written: Recorded =
    isSame && !prefix
      ? { success: true, tree: base.tree }
      : await writeTree(store, { from: base.tree, prefix }, { top, gone, files, folders });
  if (!written.success) return written;

  if (isSame) store.rules.set(base.index, rules);
  else if (!isSettled || isMuch(files)) {
    // Nobody waits for this, except for the next snapshot.
    const kept = files.filter(({ mode }) => mode !== LARGE).map(({ path }) => path);
    const large = files.filter(({ mode }) => mode === LARGE).map(({ path }) => path);
    void store.inTurn(async () => {
      const next = await moveBase(store, folder, base, {
        ...{ top, changed: kept },
        gone: [...gone, ...large],
      });
      if (next) store.rules.set(next.index, rules);
    });
  }
  return written;
}

/** Reading some files again takes less time than writing the list of all files. */
const isMuch = (files: readonly { readonly size: number }[]) =>
  files.length > 100 || files.reduce((sum, { size }) => sum + size, 0) > 4 * 1024 * 1024;

/** A repository in the folder has its own rules on what is ignored, so each is recorded by itself. */
async function recordInside(store: Store, top: string, paths: readonly string[]) {
  const trees = new Map<string, string>();
  for (const path of paths) {
    const folder = fileAt(top, path).toString();
    const place = await placeOf(folder);
    // Where git finds no repository after all, it would lead back to the outer one.
    const own = place.top === folder ? place : { top: folder, prefix: '' };
    const recorded = await recordPlace(store, folder, own);
    if (recorded.success) trees.set(path, recorded.tree);
  }
  return trees;
}

/** A reference keeps the snapshot from being cleaned up; its time tells when the snapshot was last taken. */
async function noteUse(store: Store, tree: string): Promise<void> {
  const reference = join(store.gitDir, 'refs/taken', tree);
  const now = new Date();
  await utimes(reference, now, now).catch(() => writeFile(reference, `${tree}\n`));
}
