import { closeSync, existsSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { errorCodeOf, PRIVATE_FILE, setAside, storageError } from '@brenvik/state';
import Database from 'better-sqlite3';

const DAMAGED = /^SQLITE_(CORRUPT|NOTADB)/;
const WAL_FILES = ['-wal', '-shm'];

interface Opened {
  readonly database: Database.Database;
  /** For the user: a part of the company could not be read any more. */
  readonly recoveryError?: string;
}

/** Beside a database of which a part could not be read. The next start then saves the rest. */
const markOf = (path: string) => `${path}.damaged`;

/** Reads as far as it goes. */
export function readRows<Row>(rows: IterableIterator<unknown>, path: string): readonly Row[] {
  const read: Row[] = [];
  try {
    for (const row of rows) read.push(row as Row);
  } catch (error) {
    if (!DAMAGED.test(errorCodeOf(error))) throw error;
    writeFileSync(markOf(path), '');
  }
  return read;
}

/** Opens the company's database. What can still be read of a damaged one goes into a new one. */
export function openCompanyDatabase(path: string, tables: string): Opened {
  try {
    if (!existsSync(markOf(path))) {
      const database = connect(path, tables);
      // What is read at each start.
      database.prepare('SELECT count(value) FROM records').get();
      database.prepare('SELECT event FROM events ORDER BY seq DESC LIMIT 3000').all();
      return { database };
    }
  } catch (error) {
    if (!DAMAGED.test(errorCodeOf(error))) throw storageError(error, path);
  }
  const kept = setAside(path);
  for (const part of WAL_FILES) if (existsSync(path + part)) renameSync(path + part, kept + part);
  const database = connect(path, tables);
  saveRest(kept, database);
  rmSync(markOf(path), { force: true });
  const recoveryError = `The company's records were damaged, and a part of them is lost. The damaged file is kept as "${kept}".`;
  return { database, recoveryError };
}

function connect(path: string, tables: string): Database.Database {
  // SQLite would create it with the usual rights. Its other files take those of this one.
  if (!existsSync(path)) closeSync(openSync(path, 'a', PRIVATE_FILE));
  const database = new Database(path);
  try {
    database.pragma('journal_mode = WAL');
    database.exec(tables);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

/** Rows before the damage are read from the front, and those behind it from the end. */
function saveRest(damaged: string, database: Database.Database): void {
  let source: Database.Database;
  try {
    source = new Database(damaged, { readonly: true });
  } catch {
    return; // nothing of it is a database any more
  }
  const tables = [
    ['records', 'name', 2],
    ['events', 'seq', 4],
  ] as const;
  for (const [table, key, columns] of tables) {
    const values = Array(columns).fill('?').join();
    const insert = database.prepare(`INSERT OR IGNORE INTO ${table} VALUES (${values})`);
    for (const order of ['ASC', 'DESC']) {
      database.transaction(() => {
        try {
          const rows = source.prepare(`SELECT * FROM ${table} ORDER BY ${key} ${order}`).raw();
          for (const row of rows.iterate()) insert.run(...(row as unknown[]));
        } catch {
          // Here the damage begins.
        }
      })();
    }
  }
  source.close();
  // Pages count on numbers without gaps.
  database.exec(`
    WITH RECURSIVE numbers(seq) AS (
      SELECT 1 UNION ALL SELECT seq + 1 FROM numbers WHERE seq < (SELECT max(seq) FROM events)
    )
    INSERT INTO events
      SELECT seq, 0, 'run.phase', '' FROM numbers
      WHERE (SELECT max(seq) FROM events) > 0 AND seq NOT IN (SELECT seq FROM events)`);
}
