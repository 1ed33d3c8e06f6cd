import { cp, lstat, rename, rm } from 'node:fs/promises';
import { errorCodeOf } from '@brenvik/state';

/** A copy keeps links as they are, and never writes over anything. */
export async function copyPath(from: string, to: string): Promise<void> {
  await refuseExisting(to);
  const options = { recursive: true, force: false, errorOnExist: true, verbatimSymlinks: true };
  try {
    await cp(from, to, { ...options, preserveTimestamps: true });
  } catch (error) {
    // Into itself: nothing was written yet, and what lies there is the original.
    if (errorCodeOf(error) !== 'ERR_FS_CP_EINVAL') await rm(to, { recursive: true, force: true });
    throw error;
  }
}

/** Never onto something else; a rename that only changes capital letters meets the file itself on some disks. */
export async function movePath(from: string, to: string): Promise<void> {
  await refuseExisting(to, (await lstat(from, { bigint: true })).ino);
  try {
    await rename(from, to);
  } catch (error) {
    if (errorCodeOf(error) !== 'EXDEV') throw error;
    await copyPath(from, to); // to another disk
    await rm(from, { recursive: true, force: true });
  }
}

async function refuseExisting(path: string, self?: bigint): Promise<void> {
  const found = await lstat(path, { bigint: true }).catch(() => undefined);
  if (!found || found.ino === self) return;
  throw new Error(`"${path}" already exists.`);
}
