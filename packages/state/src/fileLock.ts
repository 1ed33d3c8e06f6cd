import { truncateSync } from 'node:fs';
import Database from 'better-sqlite3';
import { errorCodeOf, storageError } from './storageError';

const WAIT_MS = 10_000;

/**
 * Runs `act` while no other process does the same for this path. SQLite holds the lock through the operating system,
 * which releases it when the process ends. The file "….lock" stays. `act` must not take the same lock again.
 */
export function withFileLock<T>(path: string, act: () => T): T {
  const lock = takeLock(path);
  try {
    return act();
  } finally {
    lock.close();
  }
}

function takeLock(path: string): Database.Database {
  try {
    return holdLock(`${path}.lock`, WAIT_MS);
  } catch (error) {
    throw storageError(error, path);
  }
}

/**
 * Holds the lock until it is closed. Fails with "SQLITE_BUSY" when another process keeps the lock for longer than
 * `waitMs`.
 */
export function holdLock(file: string, waitMs: number): Database.Database {
  const lock = new Database(file, { timeout: waitMs });
  try {
    lock.pragma('journal_mode = MEMORY'); // Nothing is ever written to the file, so this also works on a full disk.
    return lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    if (errorCodeOf(error) !== 'SQLITE_NOTADB') throw error;
    // The file should be empty. Content in it comes from a disk error.
    truncateSync(file);
    return holdLock(file, waitMs);
  }
}
