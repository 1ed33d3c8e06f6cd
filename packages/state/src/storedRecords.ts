import { changeDatabase, parseStored, readDatabase } from './database';

const READ = 'SELECT value FROM records WHERE name = ?';
const WRITE =
  'INSERT INTO records VALUES (?, ?) ON CONFLICT (name) DO UPDATE SET value = excluded.value';

/** Loads a JSON value by its name. The type is not checked: only the owner of the name writes it. */
export function loadRecord<T>(stateDir: string, name: string): T | null {
  return readDatabase(stateDir, (database) => {
    const value = database.prepare(READ).pluck().get(name);
    return typeof value === 'string' ? parseStored<T>(value) : null;
  });
}

export function updateRecord<T>(
  stateDir: string,
  name: string,
  change: (stored: T | null) => T,
): T {
  return changeDatabase(stateDir, (database) => {
    const value = database.prepare(READ).pluck().get(name);
    const next = change(typeof value === 'string' ? parseStored<T>(value) : null);
    database.prepare(WRITE).run(name, JSON.stringify(next));
    return next;
  });
}
