import type { Database } from 'better-sqlite3';
import { errorCodeOf } from './storageError';

/*
 * A second database contains a copy of every row. Each change is written to both in one transaction, so nothing that
 * was saved is lost when the copy has to replace a damaged original.
 */

type Schema = 'main' | 'copy';
interface Table {
  readonly name: string;
  readonly columns: readonly string[];
}

function tablesOf(database: Database, schema: Schema): Table[] {
  const names = database
    .prepare(
      `SELECT name FROM ${schema}.sqlite_schema
       WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name`,
    )
    .pluck()
    .all() as string[];
  return names.map((name) => {
    const columns = database.pragma(`${schema}.table_info(${name})`) as { name: string }[];
    return { name, columns: columns.map((column) => column.name) };
  });
}

/** Two numbers in the header that SQLite leaves to us. A damaged header rarely contains the same number twice. */
const COUNTS = ['user_version', 'application_id'] as const;

/** How many transactions have changed this database. */
function countOf(database: Database, schema: Schema): number {
  const [count, same] = COUNTS.map((name) =>
    Number(database.pragma(`${schema}.${name}`, { simple: true })),
  );
  return count === same ? Number(count) : 0;
}

function setCount(database: Database, schema: Schema, count: number): void {
  for (const name of COUNTS) database.pragma(`${schema}.${name} = ${count}`);
}

/**
 * Counts the transactions that changed something, in both databases. When the counts differ, the higher one is up to
 * date.
 */
export function countChange(database: Database): void {
  for (const schema of ['main', 'copy'] as const) {
    setCount(database, schema, (countOf(database, schema) + 1) % 2 ** 31);
  }
}

/**
 * Attaches the copy and brings both databases to the same state. Answers whether the original was restored from the
 * copy.
 */
export function attachCopy(database: Database, copyFile: string, createTables: string): boolean {
  database.prepare('ATTACH ? AS copy').run(copyFile);
  let isRestored = false;
  try {
    database.pragma('copy.journal_mode = WAL');
    database.pragma('copy.synchronous = NORMAL');
    database
      .transaction(() => {
        database.exec(createTables);
        if (countOf(database, 'copy') > countOf(database, 'main')) {
          isRestored = restoreRows(database);
        }
        if (!isInStep(database)) fillCopy(database);
      })
      .immediate();
  } catch (error) {
    // On a full disk the copy cannot be written, but the original can still be read. A later connection fills the copy.
    if (errorCodeOf(error) !== 'SQLITE_FULL' || tablesOf(database, 'main').length === 0)
      throw error;
    database.exec("DETACH copy; ATTACH ':memory:' AS copy;");
    createCopyTables(database);
  }
  followChanges(database);
  return isRestored;
}

function isInStep(database: Database): boolean {
  const layouts = (['main', 'copy'] as const).map((schema) =>
    JSON.stringify([countOf(database, schema), tablesOf(database, schema)]),
  );
  return layouts[0] === layouts[1];
}

function restoreRows(database: Database): boolean {
  const copied = new Map(tablesOf(database, 'copy').map(({ name, columns }) => [name, columns]));
  let rows = 0;
  for (const { name, columns } of tablesOf(database, 'main')) {
    // An older version may have created the copy without some of the columns.
    const known = columns.filter((column) => copied.get(name)?.includes(column)).join(', ');
    if (!known) continue;
    database.exec(`DELETE FROM main.${name}`);
    const fill = `INSERT OR IGNORE INTO main.${name} (rowid, ${known})
      SELECT rowid, ${known} FROM copy.${name}`;
    rows += database.prepare(fill).run().changes;
  }
  setCount(database, 'main', countOf(database, 'copy'));
  return rows > 0;
}

/** The copied tables have no constraints: every row that the original has accepted fits. */
function createCopyTables(database: Database): void {
  for (const { name } of tablesOf(database, 'copy')) database.exec(`DROP TABLE copy.${name}`);
  for (const { name } of tablesOf(database, 'main')) {
    database.exec(`CREATE TABLE copy.${name} AS SELECT * FROM main.${name} WHERE false`);
  }
}

function fillCopy(database: Database): void {
  createCopyTables(database);
  for (const { name, columns } of tablesOf(database, 'main')) {
    const list = columns.join(', ');
    database.exec(
      `INSERT INTO copy.${name} (rowid, ${list}) SELECT rowid, ${list} FROM main.${name}`,
    );
  }
  setCount(database, 'copy', countOf(database, 'main'));
}

/** Temporary triggers, which exist only for this connection. */
function followChanges(database: Database): void {
  for (const { name, columns } of tablesOf(database, 'main')) {
    const values = columns.map((column) => `new.${column}`).join(', ');
    // Not "INSERT OR REPLACE": inside a trigger, SQLite uses the conflict rule of the outer statement instead.
    const write = `DELETE FROM copy.${name} WHERE rowid = new.rowid;
      INSERT INTO copy.${name} (rowid, ${columns.join(', ')}) VALUES (new.rowid, ${values});`;
    const remove = `DELETE FROM copy.${name} WHERE rowid = old.rowid;`;
    const acts = { INSERT: write, UPDATE: write, DELETE: remove };
    for (const [event, statements] of Object.entries(acts)) {
      database.exec(
        `CREATE TEMP TRIGGER ${name}_${event} AFTER ${event} ON main.${name} BEGIN ${statements} END`,
      );
    }
  }
}
