import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import {
  applyEvent,
  deriveOffice,
  initialOfficeState,
  type OfficeEvent,
  type OfficeState,
  type Stop,
} from '@brenvik/shared-types';
import { PRIVATE_FOLDER } from '@brenvik/state';
import Database from 'better-sqlite3';
import type { CompanyRecords, RecordName, Records } from './records';

export type { Records } from './records';

type Unstamped<Event> = Event extends unknown
  ? Omit<Event, 'seq' | 'ts' | 'runId'> & { readonly runId?: string }
  : never;
/** What happened, before the log gives it a number and a time. */
export type News = Unstamped<OfficeEvent>;

export interface Written {
  readonly events: readonly OfficeEvent[];
  readonly records: readonly RecordName[];
  /** Events were deleted for good, so pages have to read the log again. */
  readonly isRewritten?: true;
}

/** The company's records stay in memory. The older part of its log stays on the disk. */
const TABLES = `
  CREATE TABLE IF NOT EXISTS events (seq INTEGER PRIMARY KEY, ts INTEGER NOT NULL, kind TEXT NOT NULL, event TEXT NOT NULL);
  CREATE INDEX IF NOT EXISTS events_by_kind ON events (kind, ts);
  CREATE TABLE IF NOT EXISTS records (name TEXT PRIMARY KEY, value TEXT NOT NULL);
`;

export const companyFolder = (stateDir: string) => join(stateDir, 'hq');

/** Nobody's step, which changes nothing. */
const blank = ({ seq, ts }: OfficeEvent): OfficeEvent => ({
  ...{ kind: 'run.phase', agentId: '', phase: 'idle', runId: 'hq', seq, ts },
});

/** The company's whole memory: the log, and beside it the few records that are no events. */
export function openCompanyLog(stateDir: string) {
  const folder = companyFolder(stateDir);
  mkdirSync(folder, { recursive: true, mode: PRIVATE_FOLDER });
  const database = new Database(join(folder, 'company.db'));
  database.pragma('journal_mode = WAL');
  database.pragma('synchronous = FULL'); // what the user was told outlives a power cut
  database.exec(TABLES);
  const insert = database.prepare('INSERT INTO events VALUES (?, ?, ?, ?)');
  const keep = database.prepare('INSERT OR REPLACE INTO records VALUES (?, ?)');
  const replace = database.prepare('UPDATE events SET kind = ?, event = ? WHERE seq = ?');
  const drop = database.prepare('DELETE FROM records WHERE name = ?');
  const eventsAfter = database
    .prepare('SELECT event FROM events WHERE seq > ? ORDER BY seq LIMIT ?')
    .pluck();
  const ofKind = database
    .prepare('SELECT event FROM events WHERE kind = ? AND ts >= ? ORDER BY seq')
    .pluck();

  const parse = (texts: readonly unknown[]) =>
    texts.map((text) => JSON.parse(String(text)) as OfficeEvent);
  const stored = database.prepare('SELECT name, value FROM records').raw().all() as [
    RecordName,
    string,
  ][];
  const records = new Map<RecordName, unknown>(
    stored.map(([name, value]) => [name, JSON.parse(value)]),
  );
  const record = <Name extends RecordName>(name: Name) =>
    records.get(name) as CompanyRecords[Name] | undefined;
  let origin = record('origin') ?? Date.now();
  if (!records.has('origin')) keepRecords({ origin });

  /** The office counts its times from `origin`. */
  const sinceOrigin = (event: OfficeEvent): OfficeEvent => ({ ...event, ts: event.ts - origin });
  const fold = (events: readonly OfficeEvent[]): OfficeState =>
    deriveOffice(record('roster') ?? [], events.map(sinceOrigin), Number.MAX_SAFE_INTEGER);
  const all = parse(eventsAfter.all(0, -1));
  let last = all.at(-1);
  let office = fold(all);
  const listeners = new Set<(written: Written) => void>();

  function keepRecords(changes: Records) {
    for (const [name, value] of Object.entries(changes) as [RecordName, unknown][]) {
      if (value === undefined) {
        drop.run(name);
        records.delete(name);
      } else {
        keep.run(name, JSON.stringify(value));
        records.set(name, value);
      }
    }
  }
  /** The fold knows only people who were there at its start. */
  function welcome() {
    const roster = record('roster') ?? [];
    const { agents } = initialOfficeState(roster.filter(({ id }) => !office.agents[id]));
    if (Object.keys(agents).length > 0)
      office = { ...office, agents: { ...office.agents, ...agents } };
  }

  return {
    folder,
    origin: () => origin,
    lastSeq: () => last?.seq ?? 0,
    /** Times count from `origin`. In the events of the log they count from 1970. */
    office: () => office,
    record,
    /** The names of all records that begin like this: "errand:". */
    names: <Prefix extends string>(prefix: Prefix) =>
      [...records.keys()].filter((name): name is Extract<RecordName, `${Prefix}${string}`> =>
        name.startsWith(prefix),
      ),
    eventsAfter: (seq: number, count: number) => parse(eventsAfter.all(seq, count)),
    eventsOfKind: (kind: OfficeEvent['kind'], since: number) => parse(ofKind.all(kind, since)),

    /** The one place where anything is stored: all of it or nothing. */
    write(news: readonly News[], changes: Records = {}): readonly OfficeEvent[] {
      const ts = Math.max(Date.now(), last?.ts ?? 0); // pages sort by time
      const from = (last?.seq ?? 0) + 1;
      const events = news.map(
        (item, index) => ({ runId: 'hq', ...item, ts, seq: from + index }) as OfficeEvent,
      );
      const store = database.transaction(() => {
        for (const event of events)
          insert.run(event.seq, event.ts, event.kind, JSON.stringify(event));
        keepRecords(changes);
      });
      store.immediate();
      last = events.at(-1) ?? last;
      if ('roster' in changes) welcome();
      office = events.map(sinceOrigin).reduce(applyEvent, office);
      const written = { events, records: Object.keys(changes) as RecordName[] };
      for (const listen of listeners) listen(written);
      return events;
    },
    /**
     * Deletes events for good. Their numbers stay, and an event that means nothing takes each place. The company's time
     * begins 1 ms earlier, by which pages know that they hold an older log.
     */
    forget(isGone: (event: OfficeEvent) => boolean): void {
      const events = parse(eventsAfter.all(0, -1));
      const gone = new Set(events.filter(isGone));
      if (gone.size === 0) return;
      const kept = events.map((event) => (gone.has(event) ? blank(event) : event));
      const store = database.transaction(() => {
        for (const event of gone) {
          const empty = blank(event);
          replace.run(empty.kind, JSON.stringify(empty), empty.seq);
        }
        keepRecords({ origin: origin - 1 });
      });
      store.immediate();
      origin -= 1;
      last = kept.at(-1);
      office = fold(kept);
      for (const listen of listeners)
        listen({ events: [], records: ['origin'], isRewritten: true });
    },
    onWrite(listen: (written: Written) => void): Stop {
      listeners.add(listen);
      return () => listeners.delete(listen);
    },
    close: () => void database.close(),
  };
}
export type CompanyLog = ReturnType<typeof openCompanyLog>;
