import Database from 'better-sqlite3';
import { storageError } from './storageError';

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
  let lock: Database.Database | undefined;
  try {
    lock = new Database(`${path}.lock`, { timeout: WAIT_MS });
    lock.pragma('journal_mode = MEMORY'); // nothing is ever written, so a full disk is no obstacle
    return lock.exec('BEGIN IMMEDIATE');
  } catch (error) {
    lock?.close();
    throw storageError(error, path);
  }
}
