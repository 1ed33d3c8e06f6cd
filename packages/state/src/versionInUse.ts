import { rmSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { holdLock } from './fileLock';
import { installationOf } from './installation';

const lockOf = (folder: string, name: string) => join(folder, 'versions', `${name}.lock`);

/**
 * Keeps the version that this process runs from on the disk until the process ends, however it ends. Any number of
 * processes may do so at once: each reads the lock file, and removing the version needs it alone.
 */
export function holdOwnVersion(path: string): void {
  const own = installationOf(path);
  if (!own) return;
  try {
    const lock = new Database(lockOf(own.folder, own.version), { timeout: 1000 });
    lock.exec('BEGIN');
    lock.prepare('SELECT 1 FROM sqlite_master').all();
    held.push(lock);
  } catch {
    // The folder can only be read, so nobody removes a version either.
  }
}
/** A lock ends when nothing refers to it any more. */
const held: Database.Database[] = [];

/** Removes a folder beside the versions, unless a process runs from it or fills it. */
export function removeUnusedVersion(folder: string, name: string): boolean {
  const file = lockOf(folder, name);
  try {
    const lock = holdLock(file, 0);
    try {
      const path = join(folder, 'versions', name);
      // An installer that finds a half removed version must not take it for a whole one.
      rmSync(join(path, 'package.json'), { force: true });
      rmSync(path, { recursive: true, force: true });
    } finally {
      lock.close();
    }
    rmSync(file, { force: true });
    return true;
  } catch {
    return false;
  }
}

/** For the one process that fills this folder beside the versions. Fails with "SQLITE_BUSY" while another one does. */
export function holdVersionFolder(folder: string, name: string): () => void {
  const lock = holdLock(lockOf(folder, name), 0);
  return () => void lock.close();
}
