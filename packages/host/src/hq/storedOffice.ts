import { statSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { InboxItem, OfficeState, OfficeTicket } from '@brenvik/shared-types';
import type Database from 'better-sqlite3';

/**
 * The folded office, so that opening a company does not read its whole log. Tickets and inbox items hold nearly all of it
 * and seldom change, so each has a row of its own.
 */
const TABLE = 'CREATE TABLE IF NOT EXISTS office (name TEXT PRIMARY KEY, value TEXT NOT NULL)';

/** Another build of the app may fold in another way. */
const BUILD = String(statSync(fileURLToPath(import.meta.url), { throwIfNoEntry: false })?.mtimeMs);

type Rest = Omit<OfficeState, 'tickets' | 'inbox' | 'seen'>;
interface Summary {
  readonly build: string;
  readonly seq: number;
  readonly origin: number;
  readonly rest: Rest;
  /** In their order. */
  readonly tickets: readonly string[];
  readonly items: number;
}

export function openStoredOffice(database: Database.Database) {
  database.exec(TABLE);
  const put = database.prepare('INSERT OR REPLACE INTO office VALUES (?, ?)');
  const get = database.prepare('SELECT value FROM office WHERE name = ?').pluck();
  const named = database.prepare('SELECT name, value FROM office WHERE name GLOB ?').raw();
  const drop = database.prepare('DELETE FROM office WHERE name = ?');
  const clear = database.prepare('DELETE FROM office');
  /** What the rows hold. The records of an office never change, so the same object is the same text. */
  let stored: ReadonlyMap<string, OfficeTicket | InboxItem> = new Map();

  function read(name: string) {
    const found = named.all(`${name}:*`) as [string, string][];
    return new Map(found.map(([key, value]) => [key, JSON.parse(value)]));
  }

  return {
    /** The office without `seen`, and the number of the last event that is in it. */
    load(origin: number): { readonly office: OfficeState; readonly seq: number } | undefined {
      const text = get.get('summary');
      const summary = text === undefined ? undefined : (JSON.parse(String(text)) as Summary);
      if (!summary || summary.build !== BUILD || summary.origin !== origin) return undefined;
      const tickets = read('ticket');
      const items = read('item');
      stored = new Map([...tickets, ...items]);
      return {
        seq: summary.seq,
        office: {
          ...summary.rest,
          tickets: summary.tickets.flatMap((id) => tickets.get(`ticket:${id}`) ?? []),
          inbox: Array.from({ length: summary.items }, (_, index) => items.get(`item:${index}`)),
          seen: [],
        },
      };
    },
    save(office: OfficeState, seq: number, origin: number): void {
      const { tickets, inbox, seen: _, ...rest } = office;
      const ids = tickets.map(({ ref }) => ref.id);
      const summary = { build: BUILD, seq, origin, rest, tickets: ids, items: inbox.length };
      const rows = new Map<string, OfficeTicket | InboxItem>([
        ...tickets.map((ticket) => [`ticket:${ticket.ref.id}`, ticket] as const),
        ...inbox.map((item, index) => [`item:${index}`, item] as const),
      ]);
      database.transaction(() => {
        for (const [name, record] of rows)
          if (stored.get(name) !== record) put.run(name, JSON.stringify(record));
        // Archived tickets are in the log alone.
        for (const name of stored.keys()) if (!rows.has(name)) drop.run(name);
        put.run('summary', JSON.stringify(summary satisfies Summary));
      })();
      stored = rows;
    },
    /** Deleted for good is deleted here, too. */
    clear(): void {
      clear.run();
      stored = new Map();
    },
  };
}
