/*
 * Keeps the rows of the activity feed in step with a log that grows, and picks those that pass a
 * filter. A call first brings the rows up to date with the log, turning messages and events into
 * rows, and then filters only rows it has not looked at yet. All state lives in the closure that
 * createFeed returns, so each reader with its own filter does best with its own feed. Identity
 * carries meaning throughout: the log's shared list, the name function, the filter and the row
 * array are compared as objects to decide what can be reused.
 */
import type { CrewMessage, OfficeEvent, OfficeTicket, StaffAgent } from '@brenvik/shared-types';
import type { GrowingList } from '@brenvik/shared-types/growing-list';
import { clearedBy } from '@brenvik/shared-types/office-log';
import { type FeedNames, type FeedSentence, feedEventText } from './feedEventText';

interface RowPlace {
  /**
   * Built from the message's id, or from run, number and kind of the event, so reading the log
   * again gives a row the same id.
   */
  readonly id: string;
  /** After the company's start. */
  readonly ts: number;
  /** Local midnight before it, since 1970. */
  readonly day: number;
  /**
   * Missing when no project could be found. Such a row shows only while no project is chosen.
   */
  readonly projectId?: string;
}
export type FeedEventRow = RowPlace & FeedSentence & { readonly kind: 'event' };
export type FeedMessageRow = RowPlace & {
  readonly kind: 'message';
  readonly message: CrewMessage;
};
export type FeedRow = FeedEventRow | FeedMessageRow;

export type FeedTab = 'all' | 'chat' | 'activity';
/**
 * Compared by identity. A new object with equal values makes the feed go through all its rows
 * again.
 */
export interface FeedFilter {
  readonly tab: FeedTab;
  /** Empty for all projects. */
  readonly projectId: string;
  readonly search: string;
}

/** The newest ones. */
export const MOST_FEED_ROWS = 3000;

const OTHER_NAMES: Readonly<Record<string, string>> = { user: 'You', system: 'Brenvik' };
/** People who have left are called by their id. */
export function namesOf(roster: readonly StaffAgent[]): FeedNames['nameOf'] {
  const names = new Map(roster.map(({ id, name }) => [id, name]));
  // "user" and "system" go before the roster, and an id that nobody has stands for itself. A
  // missing or empty actor becomes "Someone".
  return (actor) => (actor ? (OTHER_NAMES[actor] ?? names.get(actor) ?? actor) : 'Someone');
}
const RECEIVERS: Readonly<Record<string, string>> = { user: 'you', all: 'everyone' };
export const receiverOf = ({ to }: CrewMessage, nameOf: FeedNames['nameOf']) =>
  RECEIVERS[to] ?? nameOf(to);

/**
 * What follows it in a crew run's id is the project: "crew-garden" belongs to "garden".
 */
const CREW_PREFIX = 'crew-';

/**
 * A different log or name function leads to a full reading. Tickets are looked up while an event
 * is read, so a change in them alone leaves existing rows as they are.
 */
interface FeedSource {
  /** The company's start, since 1970. */
  readonly origin: number;
  readonly log: GrowingList<OfficeEvent>;
  readonly tickets: readonly OfficeTicket[];
  readonly nameOf: FeedNames['nameOf'];
}

/**
 * Turns the company's log into rows. Each time it reads only what was added to the log, and looks only at new rows for
 * the same filter. Another log, such as one with older events, is read from its start.
 */
export function createFeed() {
  let read: GrowingList<OfficeEvent> | undefined;
  let readNames: FeedNames['nameOf'] | undefined;
  // Grows in place, and is replaced by a new array when rows are removed or built anew. The filter
  // step relies on that to notice that its earlier result no longer holds.
  let rows: FeedRow[] = [];
  let ids = new Set<string>();
  // Filled by the events that start a run, so it serves only events that come after the start in
  // the log.
  let projectOfRun = new Map<string, string>();
  // An empty span that contains no time, so the first call works out a real day.
  let today = { start: 0, end: 0 };
  // The last answer and what it was based on. The count says how many rows were already looked at,
  // including those that did not pass.
  let picked:
    | {
        readonly from: readonly FeedRow[];
        readonly count: number;
        readonly filter: FeedFilter;
        readonly nameOf: FeedNames['nameOf'];
        readonly found: readonly FeedRow[];
      }
    | undefined;

  // Keeps the last day's bounds, because neighbouring events mostly share a day and then need no
  // date arithmetic.
  function dayOf(time: number): number {
    if (time < today.start || time >= today.end) {
      const start = new Date(time).setHours(0, 0, 0, 0);
      const end = new Date(start);
      // Not 24 hours: the clocks may change.
      end.setDate(end.getDate() + 1);
      today = { start, end: end.getTime() };
    }
    return today.start;
  }

  function readLog({ origin, log, tickets, nameOf }: FeedSource): void {
    // Somebody new is in the log before the names are known.
    const isLonger = read?.shared === log.shared && read.to <= log.to && readNames === nameOf;
    // Positions count within the shared list. If 7 entries were read and the log now ends at 8,
    // only the one at index 7 is read.
    const first = isLonger && read ? read.to : log.from;
    if (!isLonger) {
      rows = [];
      ids = new Set();
      projectOfRun = new Map();
    }
    read = log;
    readNames = nameOf;
    if (first === log.to) return;
    const ticketById = new Map(tickets.map((ticket) => [ticket.ref.id, ticket.ref]));
    // An unknown ticket is called by what follows the last "#", so "old#T-7" gives "T-7". If
    // nothing follows, the whole id is used.
    const ticketOf = (id: string) => ticketById.get(id)?.key ?? (id.split('#').at(-1) || id);

    const add = (row: FeedRow) => {
      // The first row with an id wins. Ids of cleared messages stay in the set, so a repeat does
      // not bring them back.
      if (ids.has(row.id)) return;
      ids.add(row.id);
      rows.push(row);
    };
    for (const event of log.shared.slice(first, log.to)) {
      const { ts, runId, seq, kind } = event;
      const day = dayOf(origin + ts);
      if (kind === 'run.started' && event.projectId) projectOfRun.set(runId, event.projectId);
      // Affects only messages before this point, since later ones are not in the rows yet. The new
      // array also makes the filter start over.
      if (kind === 'chat.cleared')
        rows = rows.filter((row) => row.kind === 'event' || !clearedBy(row.message, event.agentId));
      if (kind === 'crew.message') {
        // The copy takes the event's time, so the message and its row agree.
        const message = { ...event.message, ts };
        const projectId = message.crewRunId?.startsWith(CREW_PREFIX)
          ? message.crewRunId.slice(CREW_PREFIX.length)
          : undefined;
        add({ kind: 'message', id: `m-${message.id}`, ts, day, projectId, message });
        continue;
      }
      const sentence = feedEventText(event, { nameOf, ticketOf });
      if (!sentence) continue;
      const ticketId = 'ticketId' in event ? event.ticketId : undefined;
      // The most direct source wins: the sentence's own project, then that of the ticket, then
      // that of the run.
      const projectId =
        sentence.projectId ??
        (ticketId ? ticketById.get(ticketId)?.projectId : undefined) ??
        projectOfRun.get(runId);
      const id = `e-${runId}-${seq}-${kind}`;
      add({ ...sentence, kind: 'event', id, ts, day, projectId });
    }
  }

  /** The newest rows that pass. As long as it is the same array, nothing has changed. */
  return function feedRows(source: FeedSource, filter: FeedFilter): readonly FeedRow[] {
    // Has to come first, because it may replace the array that the next lines compare with.
    readLog(source);
    const { nameOf } = source;
    const isSame = picked?.from === rows && picked.filter === filter && picked.nameOf === nameOf;
    const before = isSame && picked ? picked : { count: 0, found: [] };
    const fresh = rows.slice(before.count).filter(rowFilter(filter, nameOf));
    // Without new matches the earlier array is returned as it is, which tells the caller that
    // nothing changed. The limit counts rows that pass, so a narrow filter can reach further back
    // than the full feed.
    const found =
      isSame && fresh.length === 0
        ? before.found
        : [...before.found, ...fresh].slice(-MOST_FEED_ROWS);
    picked = { from: rows, count: rows.length, filter, nameOf, found };
    return found;
  };
}

/**
 * Prepares the search text once and returns the test that runs for each row.
 */
function rowFilter({ tab, projectId, search }: FeedFilter, nameOf: FeedNames['nameOf']) {
  const wanted = search.trim().toLowerCase();
  // Names are part of the searched text, so a search for a person also finds rows that show the
  // name only as subject or receiver.
  const wordsOf = (row: FeedRow) =>
    row.kind === 'event'
      ? `${nameOf(row.actor)} ${row.text}`
      : `${nameOf(row.message.from)} ${receiverOf(row.message, nameOf)} ${row.message.body}`;
  // The two comparisons must agree: "chat" lets messages through, and "activity" lets everything
  // else through.
  return (row: FeedRow): boolean =>
    (tab === 'all' || (tab === 'chat') === (row.kind === 'message')) &&
    (!projectId || row.projectId === projectId) &&
    (!wanted || wordsOf(row).toLowerCase().includes(wanted));
}
