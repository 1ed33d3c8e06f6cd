import { randomUUID } from 'node:crypto';
import { copyFile, link, readdir, rename, rm, stat, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { listOf } from './paths';
import { hashOfPath, type Store } from './store';

export const EMPTY_TREE = '4b825dc642cb6eb9a060e54bf8d69288fbee4904';

/**
 * The files of a folder as they were at some earlier time: their tree, and an index by which git sees without reading
 * them which ones have changed since. The name of the index contains the tree, so the two always belong together.
 */
export interface Base {
  readonly index: string;
  readonly tree: string;
}

export const BASE = /^base-\w+-(\w{40})$/;
const baseName = (folder: string) => `base-${hashOfPath(folder)}-`;

export async function findBase(store: Store, folder: string): Promise<Base> {
  const start = baseName(folder);
  const names = (await readdir(store.gitDir)).filter((name) => name.startsWith(start));
  const indexes = await Promise.all(
    names.map(async (name) => {
      const index = join(store.gitDir, name);
      const { mtimeMs = 0 } = (await stat(index).catch(() => undefined)) ?? {};
      return { index, tree: name.slice(start.length), mtimeMs };
    }),
  );
  const [newest] = indexes.sort((one, other) => other.mtimeMs - one.mtimeMs);
  return newest ?? { index: join(store.gitDir, `${start}none`), tree: EMPTY_TREE };
}

export const dropBase = ({ index }: Base) => rm(index, { force: true });

/**
 * Brings the base up to date. It works on its own copy, so a killed process leaves the last base whole and no lock
 * behind. The copy is a hard link, because git tells by the time of the index which files it has to read again.
 */
export async function moveBase(
  store: Store,
  folder: string,
  base: Base,
  { top, gone, changed }: { top: string; gone: readonly string[]; changed: readonly string[] },
): Promise<Base | undefined> {
  const own = join(store.gitDir, `working-${randomUUID()}`);
  const env = { GIT_WORK_TREE: top, GIT_INDEX_FILE: own };
  try {
    if (base.tree !== EMPTY_TREE)
      await link(base.index, own).catch(() => copyIndex(base.index, own));
    const update = async (paths: readonly string[], ...how: readonly string[]) => {
      if (paths.length === 0) return true;
      const args = ['update-index', ...how, '-z', '--stdin'];
      return (await store.git(args, { env, input: listOf(paths) })).success;
    };
    if (!(await update(gone, '--force-remove'))) return undefined;
    if (!(await update(changed, '--add', '--remove', '--replace'))) return undefined;
    const written = await store.git(['write-tree'], { env });
    if (!written.success) return undefined;
    const tree = written.bytes.toString().trim();
    const index = join(store.gitDir, baseName(folder) + tree);
    await rename(own, index);
    if (index !== base.index) await rm(base.index, { force: true });
    return { index, tree };
  } catch {
    return undefined; // the last base serves as well, and takes longer
  } finally {
    await rm(own, { force: true });
    await rm(`${own}.lock`, { force: true });
  }
}

/** For disks without hard links. With an earlier time, git only reads some files more. */
async function copyIndex(index: string, copy: string): Promise<void> {
  const { mtimeMs } = await stat(index);
  await copyFile(index, copy);
  const seconds = Math.floor(mtimeMs / 1000);
  await utimes(copy, seconds, seconds);
}
