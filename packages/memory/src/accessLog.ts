/*
 * Keeps a bounded log of note uses in an SQLite file. Adding a batch also drops the oldest rows,
 * and the readers build on the rising ids: a higher id is a newer use. Statements are prepared
 * once on opening, after the table exists, and serve until close.
 */
import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import type { MemoryActivity } from '@brenvik/shared-types';
import Database from 'better-sqlite3';

const TABLE = `
  CREATE TABLE IF NOT EXISTS uses (
    id INTEGER PRIMARY KEY, agent TEXT NOT NULL, kind TEXT NOT NULL, noteSlug TEXT NOT NULL,
    at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS uses_by_note ON uses (noteSlug, agent);
`;
const MOST_USES = 50_000;
const FEED = 200;
type Use = Omit<MemoryActivity, 'at'>;
export interface UseFilter {
  readonly agent?: string;
  readonly slug?: string;
  readonly limit?: number;
}

/** Which agent wrote, was given, found or read which note. */
export function openAccessLog(file: string) {
  mkdirSync(dirname(file), { recursive: true });
  const database = new Database(file, { timeout: 10_000 });
  // With WAL, readers go on while another connection writes. NORMAL may lose the latest commits in
  // a power cut, but leaves the database intact.
  database.pragma('journal_mode = WAL');
  database.pragma('synchronous = NORMAL');
  database.exec(TABLE);
  const insert = database.prepare(
    'INSERT INTO uses (agent, kind, noteSlug, at) VALUES (@agent, @kind, @noteSlug, @at)',
  );
  // Counts by id instead of by rows: with 50,003 as the highest id, those up to 3 go. Below the
  // limit the difference is negative or zero, and nothing goes.
  const trim = database.prepare('DELETE FROM uses WHERE id <= (SELECT max(id) FROM uses) - ?');
  const find = database.prepare<[object], MemoryActivity>(
    `SELECT agent, kind, noteSlug, at FROM uses
     WHERE (@agent IS NULL OR agent = @agent) AND (@slug IS NULL OR noteSlug = @slug)
     ORDER BY id DESC LIMIT @limit`,
  );
  // The newest ones, and one of each agent and note, so that it shows what an agent knows.
  const overview = database.prepare<[number], MemoryActivity>(
    `SELECT agent, kind, noteSlug, at FROM uses WHERE id IN (
       SELECT id FROM (SELECT id FROM uses ORDER BY id DESC LIMIT ?)
       UNION SELECT max(id) FROM uses GROUP BY noteSlug, agent
     ) ORDER BY id DESC`,
  );
  // Other kinds are left out, so a note that was merely written or given has no entry here.
  const counts = database.prepare<[], { slug: string; uses: number; last: number }>(
    `SELECT noteSlug AS slug, count(*) AS uses, max(at) AS last FROM uses
     WHERE kind IN ('read', 'searched') GROUP BY noteSlug`,
  );
  return {
    // The whole batch shares one time and is stored completely or not at all. The write lock is
    // taken at the start, waiting up to 10 seconds for other writers.
    add(uses: readonly Use[], at = Date.now()): void {
      if (uses.length === 0) return;
      database
        .transaction(() => {
          for (const use of uses) insert.run({ ...use, at });
          trim.run(MOST_USES);
        })
        .immediate();
    },
    /** Newest first. */
    list({ agent, slug, limit }: UseFilter = {}): MemoryActivity[] {
      // A limit alone already leads to the plain list. The overview can exceed 200 rows, as the
      // last use of each pair is added.
      if (agent === undefined && slug === undefined && limit === undefined)
        return overview.all(FEED);
      return find.all({ agent: agent ?? null, slug: slug ?? null, limit: limit ?? FEED });
    },
    /** How often agents asked for each note by themselves, and when last. */
    uses: () => new Map(counts.all().map(({ slug, ...use }) => [slug, use])),
    clear: (): void => void database.exec('DELETE FROM uses'),
    close: (): void => void database.close(),
  };
}
