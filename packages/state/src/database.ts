import { closeSync, openSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '@brenvik/shared-types';
import Database from 'better-sqlite3';
import { attachCopy, countChange } from './databaseCopy';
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
  CREATE TABLE IF NOT EXISTS assistant_messages (
    role TEXT NOT NULL, content TEXT NOT NULL, at INTEGER NOT NULL,
    attachments TEXT -- what the user gave along, as JSON
  );
`;
const WAIT_MS = 10_000;
const DAMAGED = /^SQLITE_(CORRUPT|NOTADB)/;
/** Both databases may be damaged, so up to two repairs are needed. */
const REPAIRS = 2;

interface Opened {
  readonly connection: Database.Database;
  /** The inodes of both files. Another process may replace the files while this connection is open. */
  readonly files: string;
}
const opened = new Map<string, Opened>();

const copyOf = (path: string) => path.replace(/\.db$/, '-copy.db');
const fileOf = (path: string) => statSync(path, { bigint: true, throwIfNoEntry: false })?.ino;
const filesOf = (path: string) => `${fileOf(path)} ${fileOf(copyOf(path))}`;

function close(path: string): void {
  opened.get(path)?.connection.close();
  opened.delete(path);
}
// Closing moves the last changes from the "-wal" file into the database.
process.on('exit', () => [...opened.keys()].forEach(close));

/** `kept` is the path of a damaged database that was just set aside. */
function connect(stateDir: string, path: string, kept?: string): Database.Database {
  const known = opened.get(path);
  if (known && known.files === filesOf(path)) return known.connection;
  close(path);

  ensureDirectories(stateDir);
  // Two processes may start for the first time at the same moment, and only one may create the tables.
  return withFileLock(path, () => {
    for (const file of [path, copyOf(path)]) {
      // SQLite would create the file with default permissions. Its additional files get the permissions of this one.
      if (fileOf(file) === undefined) closeSync(openSync(file, 'a', PRIVATE_FILE));
    }
    const connection = new Database(path, { timeout: WAIT_MS });
    try {
      connection.pragma('journal_mode = WAL');
      connection.pragma('synchronous = NORMAL');
      const isRestored = attachCopy(connection, copyOf(path), TABLES);
      if (kept || isRestored) tellLoss(isRestored, kept);
    } catch (error) {
      connection.close();
      throw error;
    }
    opened.set(path, { connection, files: filesOf(path) });
    return connection;
  });
}

function tellLoss(isRestored: boolean, kept: string | undefined): void {
  const damage = kept ? 'was damaged' : 'was incomplete';
  const outcome = isRestored ? 'has been restored from its copy' : 'starts empty';
  const rest = kept ? ` The damaged file is kept as "${kept}".` : '';
  addStateNotice(`What Brenvik had stored ${damage} and ${outcome}.${rest}`);
}

const WAL_FILES = ['-wal', '-shm'];

/**
 * Removes whichever of the two databases is damaged, and the next connection creates it again from the other one.
 * Answers the path under which a damaged original is kept.
 */
function removeDamaged(path: string, found: bigint | undefined): string | undefined {
  close(path);
  return withFileLock(path, () => {
    const copy = copyOf(path);
    if (!isSound(copy)) {
      for (const part of ['', ...WAL_FILES]) rmSync(copy + part, { force: true });
      return undefined;
    }
    // Another process may have replaced it already.
    if (found === undefined || fileOf(path) !== found) return undefined;
    const kept = setAside(path);
    for (const part of WAL_FILES) {
      if (fileOf(path + part) !== undefined) renameSync(path + part, kept + part);
    }
    return kept;
  });
}

function isSound(file: string): boolean {
  if (fileOf(file) === undefined) return true;
  try {
    const database = new Database(file, { timeout: WAIT_MS });
    try {
      return database.pragma('quick_check(1)', { simple: true }) === 'ok';
    } finally {
      database.close();
    }
  } catch (error) {
    return !DAMAGED.test(errorCodeOf(error));
  }
}

type Act<T> = (database: Database.Database) => T;

/** Runs `act` for reading. When the database is damaged, its copy replaces it and `act` runs again. */
export function readDatabase<T>(stateDir: string, act: Act<T>): T {
  const path = join(stateDir, 'state.db');
  let kept: string | undefined;
  for (let repairs = 0; ; repairs += 1) {
    const found = fileOf(path);
    try {
      return act(connect(stateDir, path, kept));
    } catch (error) {
      if (repairs === REPAIRS || !isDamage(error, path)) throw storageError(error, path);
      kept = removeDamaged(path, found) ?? kept;
    }
  }
}

export class BrokenText extends Error {
  override readonly message = 'A stored record cannot be read.';
}
const withBrokenText = new Set<string>();

/** Parses a stored record. SQLite does not notice when text inside a row was overwritten, but the JSON parser does. */
export function parseStored<T>(text: unknown): T {
  try {
    return JSON.parse(String(text)) as T;
  } catch (cause) {
    throw new BrokenText(undefined, { cause });
  }
}

function isDamage(error: unknown, path: string): boolean {
  // A damaged header has no error code of its own.
  if (DAMAGED.test(errorCodeOf(error)) || /unsupported file format/.test(messageOf(error))) {
    return true;
  }
  const isBroken = error instanceof BrokenText || /malformed JSON/.test(messageOf(error));
  // If the text is still broken after a repair, the copy contains the same text.
  if (!isBroken || withBrokenText.has(path)) return false;
  withBrokenText.add(path);
  return true;
}

/**
 * Runs `act` in a transaction. Only one process can change the database at a time, and a crash undoes the whole change.
 */
export function changeDatabase<T>(stateDir: string, act: Act<T>): T {
  const path = join(stateDir, 'state.db');
  for (;;) {
    const answer = readDatabase(stateDir, (database) =>
      database
        .transaction(() => {
          const before = totalChanges(database);
          const result = act(database);
          if (totalChanges(database) !== before) countChange(database);
          return result;
        })
        .immediate(),
    );
    // Another process has replaced the database meanwhile and may have missed this change, so it runs again.
    if (opened.get(path)?.files === filesOf(path)) return answer;
  }
}

const totalChanges = (database: Database.Database) =>
  database.prepare('SELECT total_changes()').pluck().get();
