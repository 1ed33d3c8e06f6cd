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

/** Only for the owner's eyes: tokens, keys, pasted pictures. */
export const PRIVATE_FILE = 0o600;
export const PRIVATE_FOLDER = 0o700;

const PERMISSIONS = 0o7777;

/** What a killed process may leave behind; it lies beside the file, because a rename never crosses disks. */
export const UNFINISHED_COPY = /^\.brenvik-[0-9a-f-]{36}\.tmp$/;
export const unfinishedCopy = (path: string) => join(dirname(path), `.brenvik-${randomUUID()}.tmp`);

/**
 * Replaces a file at once: whoever reads it, and whatever interrupts the write, sees the old text or the new one.
 * Without a mode the file keeps its own. A link stays a link, and the file behind it changes.
 */
export function writeFileWholeSync(path: string, data: string | Uint8Array, mode?: number): void {
  const known = statSync(path, { throwIfNoEntry: false });
  const target = known ? realpathSync(path) : path;
  const copy = unfinishedCopy(target);
  try {
    // The mode holds from the first byte: nobody opens the file before it is private.
    const file = openSync(copy, 'wx', mode);
    try {
      if (known && mode === undefined) fchmodSync(file, known.mode & PERMISSIONS);
      writeFileSync(file, data);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(copy, target);
  } catch (error) {
    rmSync(copy, { force: true });
    throw storageError(error, path);
  }
}

/** The same without holding up the process, for files of any size. */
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
