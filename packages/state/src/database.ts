import { closeSync, openSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { withFileLock } from './fileLock';
import { setAside } from './setAside';
import { ensureDirectories } from './stateDir';
import { addStateNotice } from './stateNotices';
import { errorCodeOf, storageError } from './storageError';
import { PRIVATE_FILE } from './writeFileWhole';

const TABLES = `
  CREATE TABLE IF NOT EXISTS records (name TEXT PRIMARY KEY, value TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS projects (path TEXT PRIMARY KEY, state TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS chats (
    project TEXT NOT NULL, id TEXT NOT NULL,
    session TEXT, -- null: deleted, and remembered so that no late save brings it back
    changed_at INTEGER NOT NULL,
    UNIQUE (project, id)
  );
  CREATE TABLE IF NOT EXISTS project_ids (
    id TEXT PRIMARY KEY, path TEXT NOT NULL UNIQUE,
    folder TEXT -- what the file system calls the folder, wherever it is moved
  );
`;
const WAIT_MS = 10_000;
const DAMAGED = /^SQLITE_(CORRUPT|NOTADB)/;

interface Opened {
  readonly connection: Database.Database;
  /** The file behind the connection; another process may have set it aside since. */
  readonly file: bigint;
}
const opened = new Map<string, Opened>();

const fileOf = (path: string) => statSync(path, { bigint: true, throwIfNoEntry: false })?.ino;

function connect(stateDir: string, path: string): Database.Database {
  const known = opened.get(path);
  if (known && known.file === fileOf(path)) return known.connection;
  known?.connection.close();
  opened.delete(path);

  ensureDirectories(stateDir);
  // Two first starts at once would meet while the file gets its tables.
  return withFileLock(path, () => {
    // SQLite would give a new file the mode of any other; its companions take this one's.
    if (fileOf(path) === undefined) closeSync(openSync(path, 'a', PRIVATE_FILE));
    const connection = new Database(path, { timeout: WAIT_MS });
    try {
      connection.pragma('journal_mode = WAL');
      connection.pragma('synchronous = NORMAL');
      connection.exec(TABLES);
    } catch (error) {
      connection.close();
      throw error;
    }
    opened.set(path, { connection, file: fileOf(path) ?? 0n });
    return connection;
  });
}

/** Out of the way with a database that cannot be read, unless another process was faster. */
function setDatabaseAside(path: string, damaged: bigint | undefined): void {
  opened.get(path)?.connection.close();
  opened.delete(path);
  withFileLock(path, () => {
    if (damaged === undefined || fileOf(path) !== damaged) return;
    const kept = setAside(path);
    for (const part of ['-wal', '-shm']) {
      if (fileOf(path + part) !== undefined) renameSync(path + part, kept + part);
    }
    addStateNotice(
      `Brenvik could not read its stored state and starts with an empty one. The old file is kept as "${kept}".`,
    );
  });
}

type Act<T> = (database: Database.Database) => T;

/** For reading; a damaged database is set aside, and `act` runs again on a new one. */
export function readDatabase<T>(stateDir: string, act: Act<T>): T {
  const path = join(stateDir, 'state.db');
  const found = fileOf(path);
  try {
    try {
      return act(connect(stateDir, path));
    } catch (error) {
      if (!DAMAGED.test(errorCodeOf(error))) throw error;
      setDatabaseAside(path, opened.get(path)?.file ?? found);
      return act(connect(stateDir, path));
    }
  } catch (error) {
    throw storageError(error, path);
  }
}

/** All processes take their turns at this, and a crash undoes it as a whole. */
export function changeDatabase<T>(stateDir: string, act: Act<T>): T {
  return readDatabase(stateDir, (database) =>
    database.transaction(() => act(database)).immediate(),
  );
}
