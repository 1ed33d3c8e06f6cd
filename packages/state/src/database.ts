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
`;
const WAIT_MS = 10_000;
const DAMAGED = /^SQLITE_(CORRUPT|NOTADB)/;
/** Each of the two databases can be damaged, and both at once. */
const REPAIRS = 2;

interface Opened {
  readonly connection: Database.Database;
  /** The files behind the connection; another process may have replaced them since. */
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
// What was written last then lies in the database itself, and not in a file beside it.
process.on('exit', () => [...opened.keys()].forEach(close));

/** `kept` names the damaged database that was there before. */
function connect(stateDir: string, path: string, kept?: string): Database.Database {
  const known = opened.get(path);
  if (known && known.files === filesOf(path)) return known.connection;
  close(path);

  ensureDirectories(stateDir);
  // Two first starts at once would meet while the file gets its tables.
  return withFileLock(path, () => {
    for (const file of [path, copyOf(path)]) {
      // SQLite would give a new file the mode of any other; its companions take this one's.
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
 * Takes the damaged one of the two databases away; the next connection makes it anew from the other. Answers the name
 * under which the original is kept.
 */
function removeDamaged(path: string, found: bigint | undefined): string | undefined {
  close(path);
  return withFileLock(path, () => {
    const copy = copyOf(path);
    if (!isSound(copy)) {
      for (const part of ['', ...WAL_FILES]) rmSync(copy + part, { force: true });
      return undefined;
    }
    // Another process may have been faster.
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

/** For reading. Where a database is damaged, the copy takes its place and `act` runs again. */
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

class BrokenText extends Error {}
const withBrokenText = new Set<string>();

/** For `act`. SQLite does not notice when the text inside a row is overwritten, but its JSON can no longer be read. */
export function parseStored<T>(text: unknown): T {
  try {
    return JSON.parse(String(text)) as T;
  } catch (cause) {
    throw new BrokenText('A stored record cannot be read.', { cause });
  }
}

function isDamage(error: unknown, path: string): boolean {
  if (DAMAGED.test(errorCodeOf(error))) return true;
  const isBroken = error instanceof BrokenText || /malformed JSON/.test(messageOf(error));
  // What is still broken after a repair is so in the copy, too.
  if (!isBroken || withBrokenText.has(path)) return false;
  withBrokenText.add(path);
  return true;
}

/** All processes take their turns at this, and a crash undoes it as a whole. */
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
    // Otherwise another process has replaced the database meanwhile, perhaps without this change.
    if (opened.get(path)?.files === filesOf(path)) return answer;
  }
}

const totalChanges = (database: Database.Database) =>
  database.prepare('SELECT total_changes()').pluck().get();
