import { randomUUID } from 'node:crypto';
import {
  closeSync,
  fchmodSync,
  fsyncSync,
  openSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { open, realpath, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { storageError } from './storageError';

/** For files with tokens, keys and pasted pictures: only the owner can read them. */
export const PRIVATE_FILE = 0o600;
export const PRIVATE_FOLDER = 0o700;

const PERMISSIONS = 0o7777;

/**
 * The temporary files of interrupted writes. They lie beside the target, because a file cannot be renamed across disks.
 */
export const UNFINISHED_COPY = /^\.brenvik-[0-9a-f-]{36}\.tmp$/;
export const unfinishedCopy = (path: string) => join(dirname(path), `.brenvik-${randomUUID()}.tmp`);

/**
 * Replaces a file at once: a reader sees either the old or the new content, even after a crash. Without `mode` the file
 * keeps its permissions. When the path is a link, the linked file changes. `mayReplace` is asked last, so that a change
 * by a program that knows no locks is still noticed. After a no, nothing is written and the answer is false.
 */
export function writeFileWholeSync(
  path: string,
  data: string | Uint8Array,
  mode?: number,
  mayReplace: () => boolean = () => true,
): boolean {
  const known = statSync(path, { throwIfNoEntry: false });
  const target = known ? realpathSync(path) : path;
  const copy = unfinishedCopy(target);
  try {
    // The file has its permissions from the start, so other users can never open it.
    const file = openSync(copy, 'wx', mode);
    try {
      if (known && mode === undefined) fchmodSync(file, known.mode & PERMISSIONS);
      writeFileSync(file, data);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    const isWanted = mayReplace();
    if (isWanted) renameSync(copy, target);
    else rmSync(copy);
    return isWanted;
  } catch (error) {
    rmSync(copy, { force: true });
    throw storageError(error, path);
  }
}

/** The same as `writeFileWholeSync`, without blocking the process. */
export async function writeFileWhole(
  path: string,
  data: string | Uint8Array,
  mode?: number,
): Promise<void> {
  const known = await stat(path).catch(() => undefined);
  const target = known ? await realpath(path) : path;
  const copy = unfinishedCopy(target);
  try {
    const file = await open(copy, 'wx', mode);
    try {
      if (known && mode === undefined) await file.chmod(known.mode & PERMISSIONS);
      await file.writeFile(data);
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(copy, target);
  } catch (error) {
    await rm(copy, { force: true });
    throw storageError(error, path);
  }
}
