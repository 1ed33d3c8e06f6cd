import { truncateSync } from 'node:fs';
import Database from 'better-sqlite3';
import { errorCodeOf, storageError } from './storageError';

const WAIT_MS = 10_000;

/**
 * One at a time across all processes. SQLite holds a lock of the operating system, which ends with its process: a
 * crash leaves the file "….lock" behind, never the lock. Not to be taken again from inside `act`.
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

/** Locked until it is closed. Fails with "SQLITE_BUSY" when another process keeps it for longer than we wait. */
export function holdLock(file: string, waitMs: number): Database.Database {
  const lock = new Database(file, { timeout: waitMs });
  try {
    lock.pragma('journal_mode = MEMORY'); // nothing is ever written, so a full disk is no obstacle
    return lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    if (errorCodeOf(error) !== 'SQLITE_NOTADB') throw error;
    // Nobody keeps anything in it: what it holds was left there by a failing disk.
    truncateSync(file);
    return holdLock(file, waitMs);
  }
}
