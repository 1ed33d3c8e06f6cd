import { cp, lstat, mkdir, rename, rm, rmdir, writeFile } from 'node:fs/promises';
import { errorCodeOf, storageError, unfinishedCopy } from '@brenvik/state';

/** Never onto something else. A copy keeps links as they are, and its name shows it only when it is complete. */
export async function copyPath(from: string, to: string): Promise<void> {
  const copy = unfinishedCopy(to);
  const options = { recursive: true, verbatimSymlinks: true, preserveTimestamps: true };
  try {
    await cp(from, copy, options);
    await renameToFree(copy, to);
  } finally {
    await rm(copy, { recursive: true, force: true });
  }
}

/** Never onto something else. */
export async function movePath(from: string, to: string): Promise<void> {
  try {
    await renameToFree(from, to);
  } catch (error) {
    if (errorCodeOf(error) !== 'EXDEV') throw error;
    await copyPath(from, to); // to another disk
    await rm(from, { recursive: true, force: true });
  }
}

/**
 * A rename replaces what it meets. So the name is taken first, by something empty that the rename may replace: of
 * two moves to one name the system lets only one through.
 */
async function renameToFree(from: string, to: string): Promise<void> {
  const isFolder = (await lstat(from)).isDirectory();
  try {
    await (isFolder ? mkdir(to) : writeFile(to, '', { flag: 'wx' }));
  } catch (error) {
    if (errorCodeOf(error) !== 'EEXIST' || !(await differInCase(from, to)))
      throw storageError(error, to);
    return rename(from, to);
  }
  try {
    await rename(from, to);
  } catch (error) {
    await (isFolder ? rmdir(to) : rm(to)).catch(() => {}); // the rename's own error says more
    throw error;
  }
}

/** Some disks take "Notes.md" and "notes.md" for one name; changing it meets the file itself. */
async function differInCase(from: string, to: string): Promise<boolean> {
  const plain = (path: string) => path.normalize().toLowerCase();
  if (plain(from) !== plain(to)) return false;
  const [one, other] = await Promise.all([from, to].map((path) => lstat(path, { bigint: true })));
  return one?.ino === other?.ino;
}
