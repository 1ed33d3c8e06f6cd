import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { errorCodeOf, storedTexts } from '@brenvik/state';
import Database from 'better-sqlite3';

/**
 * Looks through everything that is stored, or through some tables of it, and through the turns that no chat has taken
 * over yet. It pauses between two texts, because a long history takes seconds. When something cannot be read it fails:
 * what is only named there must not be taken for unused.
 */
export async function lookThroughState(
  stateDir: string,
  tables: readonly string[],
  see: (text: string) => void,
): Promise<void> {
  for await (const text of storedTexts(stateDir, ...tables)) {
    see(text);
    await nextTurn();
  }
  const turns = join(stateDir, 'chat-turns');
  for (const name of await readdir(turns).catch(unlessGone([]))) {
    see(await readFile(join(turns, name), 'utf8').catch(unlessGone('')));
  }
}

/** The company keeps the earlier states of its rooms by their names. */
export function companyRecords(stateDir: string): readonly string[] {
  const path = join(stateDir, 'hq', 'company.db');
  if (!existsSync(path)) return [];
  const database = new Database(path, { readonly: true });
  try {
    return database.prepare('SELECT value FROM records').pluck().all().map(String);
  } finally {
    database.close();
  }
}

const unlessGone =
  <T>(value: T) =>
  (error: unknown) => {
    if (errorCodeOf(error) === 'ENOENT') return value;
    throw error;
  };
