import type { Database } from 'better-sqlite3';
import { readDatabase } from './database';

const tablesOf = (database: Database) =>
  database
    .prepare(
      "SELECT name FROM main.sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'",
    )
    .pluck()
    .all() as string[];

/**
 * What a table holds, or all tables, row by row as text: to find out whether something is still named anywhere. The
 * caller can wait between two rows, because all together may take seconds.
 */
export async function* storedTexts(stateDir: string, ...only: readonly string[]) {
  const tables = only.length > 0 ? only : readDatabase(stateDir, tablesOf);
  for (const table of tables) {
    const next = `SELECT rowid, * FROM main."${table}" WHERE rowid > ? ORDER BY rowid LIMIT 1`;
    for (let last: unknown = 0; ; ) {
      const row = readDatabase(stateDir, (database) => database.prepare(next).raw().get(last));
      if (!Array.isArray(row)) break;
      last = row[0];
      yield row.slice(1).join('\n');
    }
  }
}
