import {
  chmod,
  lstat,
  mkdir,
  realpath,
  rename,
  rmdir,
  symlink,
  unlink,
  writeFile,
} from 'node:fs/promises';
import { dirname, join, posix } from 'node:path';
import { failure, type GitResult, messageOf } from '@brenvik/shared-types';
import { storageError, unfinishedCopy } from '@brenvik/state';
import { contentAt, readContentName } from './contentName';
import { readContent } from './readContent';
import type { Store } from './store';

type Contents = Readonly<Record<string, string | null>>;
interface Named {
  readonly path: string;
}
interface Restored {
  readonly restored: readonly Named[];
  readonly skipped: readonly Named[];
}

/** Paths come from pages: none may lead out of the folder or into git's data. */
function isInside(path: string): boolean {
  const parts = path.split('/');
  return (
    posix.normalize(path) === path &&
    !posix.isAbsolute(path) &&
    !path.endsWith('/') &&
    !path.includes('\0') &&
    !parts.some((part) => part === '..' || part === '.' || /^\.git$/i.test(part))
  );
}

/** Whether a file can be at this path: behind a link lies another folder. */
async function isReached(folder: string, path: string): Promise<boolean> {
  for (let parent = dirname(path); parent !== '.'; parent = dirname(parent)) {
    const found = await lstat(join(folder, parent)).catch(() => undefined);
    if (found && !found.isDirectory()) return false;
  }
  return true;
}

export async function restoreFiles(
  store: Store,
  givenFolder: string,
  wanted: Contents,
  unless: Contents,
): Promise<GitResult<Restored>> {
  const folder = await realpath(givenFolder).catch(() => undefined);
  if (!folder) return failure(`There is no folder "${givenFolder}".`);
  const outside = Object.keys(wanted).find((path) => !isInside(path));
  if (outside !== undefined) return failure(`"${outside}" is no file of this folder.`);

  const contentOf = async (path: string) =>
    (await isReached(folder, path)) ? contentAt(join(folder, path)) : null;
  const restored: Named[] = [];
  const skipped: Named[] = [];
  /** A file that was changed by somebody else is theirs. */
  async function isFree(path: string): Promise<boolean> {
    const now = await contentOf(path);
    if (now === wanted[path]) return false;
    if (now === (unless[path] ?? null)) return true;
    skipped.push({ path });
    return false;
  }

  const copies = new Map<string, string>();
  try {
    const paths = Object.keys(wanted).sort();
    // All contents are on the disk before the first file changes, so a full disk changes none.
    for (const path of paths) {
      const content = wanted[path];
      if (content && (await contentOf(path)) !== content) {
        copies.set(path, await prepare(store, folder, path, content));
      }
    }
    // A folder may have to make room for a file, and its files come behind it.
    for (const path of paths.toReversed()) {
      if (wanted[path] !== null || !(await isFree(path))) continue;
      await unlink(join(folder, path));
      await removeEmpty(folder, dirname(path));
      restored.push({ path });
    }
    for (const [path, copy] of copies) {
      if (!(await isFree(path))) continue;
      if (await putInPlace(copy, folder, path)) restored.push({ path });
      else skipped.push({ path });
    }
    return { success: true, restored, skipped };
  } catch (error) {
    return failure(messageOf(storageError(error, folder)));
  } finally {
    for (const copy of copies.values()) await unlink(copy).catch(() => {}); // most have been renamed
  }
}

/** Writes the content beside its place, or as near as there is a folder. */
async function prepare(store: Store, folder: string, path: string, content: string) {
  const file = readContentName(content);
  const read = await readContent(store, content);
  if (!file || !read.success) throw new Error(`The earlier content of "${path}" is not known.`);
  let parent = dirname(path);
  while (parent !== '.' && !(await isFolder(join(folder, parent)))) parent = dirname(parent);
  const copy = unfinishedCopy(join(folder, parent, 'file'));
  if (file.isLink) {
    await symlink(read.bytes, copy);
    return copy;
  }
  await writeFile(copy, read.bytes, { flag: 'wx' });
  if (file.isProgram) {
    const { mode } = await lstat(copy);
    await chmod(copy, mode | ((mode & 0o444) >> 2)); // whoever may read it may run it
  }
  return copy;
}

const isFolder = async (path: string) =>
  (await lstat(path).catch(() => undefined))?.isDirectory() === true;

/** False when something else has taken the place. */
async function putInPlace(copy: string, folder: string, path: string): Promise<boolean> {
  try {
    if (!(await isReached(folder, path))) return false;
    await mkdir(dirname(join(folder, path)), { recursive: true });
    // Empty folders are in no snapshot, so one may stand where the file was.
    await rmdir(join(folder, path)).catch(() => {});
    await rename(copy, join(folder, path));
    return true;
  } catch (error) {
    if (/EISDIR|ENOTEMPTY|EEXIST|ENOTDIR/.test(messageOf(error))) return false;
    throw error;
  }
}

async function removeEmpty(folder: string, path: string): Promise<void> {
  if (path === '.') return;
  const removed = await rmdir(join(folder, path)).then(
    () => true,
    () => false, // it holds other files
  );
  if (removed) await removeEmpty(folder, dirname(path));
}
