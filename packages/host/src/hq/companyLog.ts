import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import {
  applyEvent,
  deriveOffice,
  initialOfficeState,
  messageOf,
  type OfficeEvent,
  type OfficeState,
  type Stop,
} from '@brenvik/shared-types';
import { PRIVATE_FOLDER } from '@brenvik/state';
import { openCompanyDatabase, readRows } from './companyDatabase';
import type { CompanyRecords, RecordName, Records } from './records';
import { openStoredOffice } from './storedOffice';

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
const blank = ({ seq, ts }: Pick<OfficeEvent, 'seq' | 'ts'>): OfficeEvent => ({
  ...{ kind: 'run.phase', agentId: '', phase: 'idle', runId: 'hq', seq, ts },
});

/** A live office keeps no more of the log than this. */
export const NEWEST = 3000;
/** After so many events, the folded office is stored again. */
const STORE_EVERY = 1000;
const CALM_MS = 2000;

type Row = readonly [seq: number, ts: number, event: string];

/** A line that cannot be read takes no other one along. */
function parse([seq, ts, text]: Row): OfficeEvent {
  try {
    return JSON.parse(text) as OfficeEvent;
  } catch {
    return blank({ seq, ts });
  }
}

/** Steps of runs are many, and losing the last ones in a power cut does no harm. */
const isFleeting = ({ kind }: News) => kind === 'run.phase';

/** The company's whole memory: the log, and beside it the few records that are no events. */
export function openCompanyLog(stateDir: string) {
  const folder = companyFolder(stateDir);
  mkdirSync(folder, { recursive: true, mode: PRIVATE_FOLDER });
  const path = join(folder, 'company.db');
  const { database, recoveryError } = openCompanyDatabase(path, TABLES);
  const storedOffice = openStoredOffice(database);
  const insert = database.prepare('INSERT INTO events VALUES (?, ?, ?, ?)');
  const keep = database.prepare('INSERT OR REPLACE INTO records VALUES (?, ?)');
  const replace = database.prepare('UPDATE events SET kind = ?, event = ? WHERE seq = ?');
  const blankAll = database.prepare(
    "UPDATE events SET kind = ?, event = json_set(?, '$.seq', seq, '$.ts', ts)",
  );
  const drop = database.prepare('DELETE FROM records WHERE name = ?');
  const after = database
    .prepare('SELECT seq, ts, event FROM events WHERE seq > ? ORDER BY seq LIMIT ?')
    .raw();
  const ofKind = database
    .prepare('SELECT seq, ts, event FROM events WHERE kind = ? AND ts >= ? ORDER BY seq')
    .raw();
  const eventsAfter = (seq: number, count: number) =>
    readRows<Row>(after.iterate(seq, count), path).map(parse);
  const eventsOfKind = (kind: OfficeEvent['kind'], since: number) =>
    readRows<Row>(ofKind.iterate(kind, since), path).map(parse);

  const records = new Map<RecordName, unknown>();
  /** Names by what stands before their colon. */
  const names = new Map<string, Set<RecordName>>();
  const prefixOf = (name: string) => name.slice(0, name.indexOf(':') + 1);
  function remember(name: RecordName, value: unknown) {
    const group = names.get(prefixOf(name)) ?? new Set();
    names.set(prefixOf(name), group);
    if (value === undefined) {
      records.delete(name);
      group.delete(name);
    } else {
      records.set(name, value);
      group.add(name);
    }
  }
  const stored = database.prepare('SELECT name, value FROM records').raw().all();
  for (const [name, value] of stored as [RecordName, string][]) remember(name, JSON.parse(value));
  const record = <Name extends RecordName>(name: Name) =>
    records.get(name) as CompanyRecords[Name] | undefined;
  let origin = record('origin') ?? Date.now();
  if (!records.has('origin')) store({ origin });

  /** The office counts its times from `origin`. */
  const sinceOrigin = (event: OfficeEvent): OfficeEvent => ({ ...event, ts: event.ts - origin });
  function fold(): OfficeState {
    const events = eventsAfter(0, -1).map(sinceOrigin);
    const whole = deriveOffice(record('roster') ?? [], events, Number.MAX_SAFE_INTEGER);
    const [messages, seen] = [whole.messages.slice(-NEWEST), whole.seen.slice(-NEWEST)];
    return { ...whole, messages, seen };
  }
  /** Goes on from the stored office, if there is one. */
  function restore(): OfficeState {
    const known = storedOffice.load(origin);
    if (!known) return fold();
    const recent = eventsAfter(Math.max(0, known.seq - NEWEST), -1).map(sinceOrigin);
    const seen = recent.filter(({ seq }) => seq <= known.seq);
    storedSeq = known.seq;
    return recent.slice(seen.length).reduce(applyEvent, { ...known.office, seen });
  }
  const newest = database.prepare('SELECT seq, ts FROM events ORDER BY seq DESC LIMIT 1');
  let last = newest.get() as Pick<OfficeEvent, 'seq' | 'ts'> | undefined;
  let storedSeq = 0;
  let office = restore();
  welcome();
  const listeners = new Set<(written: Written) => void>();
  /** It is stored, whatever becomes of a listener. The writer must not take it for undone. */
  function tell(written: Written) {
    for (const listen of listeners) {
      try {
        listen(written);
      } catch (error) {
        console.error(error);
      }
    }
  }

  /** Stores all of it or nothing. The records in memory change only afterwards, because a full disk refuses it. */
  function store(changes: Records, change: () => void = () => {}) {
    const entries = Object.entries(changes) as [RecordName, unknown][];
    database
      .transaction(() => {
        change();
        for (const [name, value] of entries) {
          if (value === undefined) drop.run(name);
          else keep.run(name, JSON.stringify(value));
        }
      })
      .immediate();
    for (const [name, value] of entries) remember(name, value);
  }
  /** The fold knows only people who were there at its start. */
  function welcome() {
    const roster = record('roster') ?? [];
    const { agents } = initialOfficeState(roster.filter(({ id }) => !office.agents[id]));
    if (Object.keys(agents).length > 0)
      office = { ...office, agents: { ...office.agents, ...agents } };
  }

  function rewrite(rewritten: OfficeState, change: () => void) {
    store({ origin: origin - 1 }, () => {
      change();
      storedOffice.clear();
    });
    origin -= 1;
    storedSeq = 0;
    office = rewritten;
    storeLater();
    tell({ events: [], records: ['origin'], isRewritten: true });
  }

  let calm: NodeJS.Timeout | undefined;
  function storeOffice() {
    clearTimeout(calm);
    calm = undefined;
    if (!last || last.seq === storedSeq) return;
    try {
      storedOffice.save(office, last.seq, origin);
      storedSeq = last.seq;
    } catch (error) {
      console.error(`[hq] ${messageOf(error)}`); // the log has it all
    }
  }
  function storeLater() {
    if ((last?.seq ?? 0) - storedSeq >= STORE_EVERY) calm ??= setTimeout(storeOffice, CALM_MS);
  }

  return {
    folder,
    /** The log was damaged, and a part of it could not be read any more. */
    recoveryError,
    origin: () => origin,
    lastSeq: () => last?.seq ?? 0,
    /** Times count from `origin`. In the events of the log they count from 1970. */
    office: () => office,
    record,
    /** The names of all records that begin like this: "errand:". An empty text stands for all. */
    names: <Prefix extends string>(prefix: Prefix) =>
      [...(prefix ? (names.get(prefix) ?? []) : records.keys())] as Extract<
        RecordName,
        `${Prefix}${string}`
      >[],
    eventsAfter,
    eventsOfKind,

    /** The one place where anything is stored: all of it or nothing. */
    write(news: readonly News[], changes: Records = {}): readonly OfficeEvent[] {
      const ts = Math.max(Date.now(), last?.ts ?? 0); // pages sort by time
      const from = (last?.seq ?? 0) + 1;
      const events = news.map(
        (item, index) => ({ runId: 'hq', ...item, ts, seq: from + index }) as OfficeEvent,
      );
      const names = Object.keys(changes) as RecordName[];
      // What the user was told outlives a power cut.
      const isLasting = names.length > 0 || !news.every(isFleeting);
      database.pragma(`synchronous = ${isLasting ? 'FULL' : 'NORMAL'}`);
      store(changes, () => {
        for (const event of events)
          insert.run(event.seq, event.ts, event.kind, JSON.stringify(event));
      });
      last = events.at(-1) ?? last;
      if ('roster' in changes) welcome();
      office = events.map(sinceOrigin).reduce(applyEvent, office);
      storeLater();
      tell({ events, records: names });
      return events;
    },
    /**
     * Deletes events of these kinds for good. Their numbers stay, and an event that means nothing takes each place. The
     * company's time begins 1 ms earlier, by which pages know that they hold an older log. What the events had made is gone
     * from the office already, by the event that tells of the deletion.
     */
    forget(kinds: readonly OfficeEvent['kind'][], isGone: (event: OfficeEvent) => boolean): void {
      const gone = kinds.flatMap((kind) => eventsOfKind(kind, 0).filter(isGone));
      if (gone.length === 0) return;
      const numbers = new Set(gone.map(({ seq }) => seq));
      const seen = office.seen.map((event) => (numbers.has(event.seq) ? blank(event) : event));
      rewrite({ ...office, seen }, () => {
        for (const event of gone) {
          const empty = blank(event);
          replace.run(empty.kind, JSON.stringify(empty), empty.seq);
        }
      });
    },
    /** Deletes the whole history. Only its numbers stay. */
    forgetAll(): void {
      const { kind, ...empty } = blank({ seq: 0, ts: 0 });
      rewrite(deriveOffice(record('roster') ?? [], [], 0), () =>
        blankAll.run(kind, JSON.stringify({ kind, ...empty })),
      );
    },
    onWrite(listen: (written: Written) => void): Stop {
      listeners.add(listen);
      return () => listeners.delete(listen);
    },
    close() {
      storeOffice();
      database.close();
    },
  };
}
export type CompanyLog = ReturnType<typeof openCompanyLog>;
