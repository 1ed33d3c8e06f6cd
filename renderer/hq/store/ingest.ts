/*
 * Sorts each delivered batch of office events into the page's state. Live browser views go to
 * their own store, run log lines to a bounded list for their agent, and the rest into a
 * time-ordered log and the office built from it. That last group passes a module-wide set of keys,
 * so events loaded by another way must be recorded there with resetSeen or markSeen, or a second
 * delivery would enter them again. Events that touch records outside the log then start a refresh
 * of the state.
 */
import {
  applyEvent,
  type OfficeEvent,
  type OfficeEventKind,
  type OfficeEventOf,
  type RunLogLine,
} from '@brenvik/shared-types';
import {
  countOf,
  type GrowingList,
  grow,
  growingList,
  itemsOf,
  lastOf,
} from '@brenvik/shared-types/growing-list';
import {
  getHqState,
  type HqState,
  hqBridge,
  type RunLog,
  refreshHqState,
  setHq,
  setHqInBurst,
  storeOpenTerminals,
} from './hqState';
import { setRunView } from './runViews';
import { closeWidgets } from './windows';

/** What the page holds of the log until the user asks for older events. */
const HELD_EVENTS = 3000;
export const MAX_LOG_LINES = 2000;
/** A repeated line of a run log stands near the end. */
const NEARBY_LINES = 30;

/** The events that the page has taken. Some are delivered twice. */
let seenKeys = new Set<string>();
let mostHeld = HELD_EVENTS;

const keyOf = ({ runId, seq, kind }: OfficeEvent) => `${runId}:${seq}:${kind}`;

export function resetSeen(events: readonly OfficeEvent[]): void {
  seenKeys = new Set(events.map(keyOf));
  mostHeld = Math.max(HELD_EVENTS, events.length);
}
/** Older events that the user has asked for stay, with as much room for new ones as there was at first. */
export function holdOlder(count: number): void {
  // Adds the count to what is held now, so older events already in the state would be counted
  // twice. With 3000 held and 500 more, the limit is 6500.
  mostHeld = getHqState().events.length + count + HELD_EVENTS;
}
export function markSeen(events: readonly OfficeEvent[]): void {
  for (const event of events) seenKeys.add(keyOf(event));
}

/** The log counts from 1970, the page from the company's start. */
export const rebased = (events: readonly OfficeEvent[], origin: number): OfficeEvent[] =>
  events.map((event) => ({ ...event, ts: event.ts - origin }));

const isKind =
  <Kind extends OfficeEventKind>(kind: Kind) =>
  (event: OfficeEvent): event is OfficeEvent & OfficeEventOf<Kind> =>
    event.kind === kind;

export function ingestHqEvents(delivered: readonly OfficeEvent[]): void {
  takeRunViews(delivered.filter(isKind('run.view')));
  takeRunLogs(delivered.filter(isKind('run.log')));
  const lasting = delivered.filter(({ kind }) => kind !== 'run.view' && kind !== 'run.log');
  if (lasting.length === 0) return;
  takeLasting(lasting);
  readBackAfter(lasting);
}

function takeRunViews(events: readonly OfficeEventOf<'run.view'>[]): void {
  for (const { agentId, ended, frame, url } of events) {
    // A missing frame or url is left out instead of passed as undefined, because setRunView
    // spreads these fields over the held ones and would wipe the picture when just the address
    // changes.
    setRunView(agentId, ended ? undefined : { ...(frame && { frame }), ...(url && { url }) });
  }
  const open = autoOpenTerminals(
    events.filter(({ ended }) => !ended).map((event) => event.agentId),
  );
  if (open) setHq({ openTerminals: open });
}

function takeRunLogs(events: readonly OfficeEventOf<'run.log'>[]): void {
  if (events.length === 0) return;
  const runLogs: Record<string, RunLog> = { ...getHqState().runLogs };
  for (const { agentId, runId, ts, line } of events) {
    const { lines = [] } = runLogs[agentId] ?? {};
    const isRepeated = lines
      .slice(-NEARBY_LINES)
      .some((other) => other.ts === ts && isSameLine(other, line));
    if (isRepeated) continue;
    // A full list gives up its oldest line: slice(-1999) of 2000 lines, and the append below makes
    // 2000 again.
    const kept = lines.length < MAX_LOG_LINES ? lines : lines.slice(1 - MAX_LOG_LINES);
    runLogs[agentId] = { runId, lines: [...kept, { ...line, ts }] };
  }
  const openTerminals = autoOpenTerminals(events.map(({ agentId }) => agentId));
  setHqInBurst({ runLogs, ...(openTerminals && { openTerminals }) });
}

/**
 * The caller has compared the times. For lines of the same k, two texts decide alone; otherwise
 * the JSON is compared, which relies on the key order that takeRunLogs keeps by spreading the line
 * first.
 */
function isSameLine({ ts: _ts, ...held }: RunLogLine, line: Omit<RunLogLine, 'ts'>): boolean {
  if (held.k !== line.k) return false;
  return held.text !== undefined && line.text !== undefined
    ? held.text === line.text
    : JSON.stringify(held) === JSON.stringify(line);
}

function takeLasting(delivered: readonly OfficeEvent[]): void {
  const { origin, officeSeq, historyComplete, lastSeq, oldestSeq, ...held } = getHqState();
  const fresh = delivered.filter((event) => {
    const key = keyOf(event);
    // The add returns the set, which is truthy, so the key is recorded in the same step and a
    // repeat within one batch falls out as well.
    return !seenKeys.has(key) && seenKeys.add(key);
  });
  if (fresh.length === 0) return;

  const most = historyComplete ? undefined : mostHeld;
  let { log, office } = held;
  for (const event of rebased(fresh, origin)) {
    log = insertByTime(log, event, most);
    // An event up to officeSeq enters the log but leaves the office as it is.
    if (event.seq > officeSeq) office = applyEvent(office, event);
  }
  // With 3000 held, 5 fresh and 3000 afterwards, 5 have fallen out, so lastSeq and oldestSeq both
  // move on by 5.
  const dropped = countOf(held.log) + fresh.length - countOf(log);
  setHqInBurst({
    log,
    office,
    lastSeq: lastSeq + fresh.length,
    oldestSeq: oldestSeq + dropped,
  });
}

/** Nearly always the end, and only there nothing is copied. */
function insertByTime(
  log: GrowingList<OfficeEvent>,
  event: OfficeEvent,
  most: number | undefined,
): GrowingList<OfficeEvent> {
  if ((lastOf(log)?.ts ?? event.ts) <= event.ts) return grow(log, event, most);
  const events = itemsOf(log);
  // An event goes behind those of the same time: 20 into 10, 20, 30 gets place 2. One earlier than
  // all of them gets -1 + 1 = 0, and in a full log the slice cuts it off again.
  const place = events.findLastIndex(({ ts }) => ts <= event.ts) + 1;
  return growingList(events.toSpliced(place, 0, event).slice(-(most ?? events.length + 1)));
}

/** These events say that a record changed which the log itself does not contain. */
const READ_BACK: ReadonlySet<OfficeEventKind> = new Set([
  'agent.hired',
  'agent.left',
  'agent.updated',
  'desks.changed',
  'room.opened',
  'duties.changed',
]);

function readBackAfter(events: readonly OfficeEvent[]): void {
  if (!hqBridge()) return;
  const gone = new Set(events.filter(isKind('agent.left')).map(({ agentId }) => agentId));
  // The agents go at once, since the refresh below is not awaited.
  if (gone.size > 0) setHq(withoutAgents(getHqState(), gone));
  const isRead = events.some(
    (event) =>
      READ_BACK.has(event.kind) || (event.kind === 'agent.feedback' && event.tone === 'improve'),
  );
  if (isRead) void refreshHqState();
}

/** The page after some agents have left, with nothing open that belongs to them. */
export function withoutAgents(
  { roster, selectedAgent, studioFor, watching, widgets }: HqState,
  gone: ReadonlySet<string>,
): Partial<HqState> {
  const unlessGone = (id: string | null) => (id !== null && gone.has(id) ? null : id);
  return {
    roster: roster.filter(({ id }) => !gone.has(id)),
    selectedAgent: unlessGone(selectedAgent),
    studioFor: unlessGone(studioFor),
    watching: unlessGone(watching),
    ...closeWidgets(widgets, ({ agentId }) => agentId !== undefined && gone.has(agentId)),
  };
}

/** The open terminals together with new ones for these agents. Nothing when none is new. */
function autoOpenTerminals(agentIds: readonly string[]): readonly string[] | undefined {
  const { openTerminals, closedTerminals, roster } = getHqState();
  // One batch often names an agent many times, hence the set. An id in closedTerminals is not
  // opened again by new output.
  const added = [...new Set(agentIds)].filter(
    (id) =>
      !openTerminals.includes(id) &&
      !closedTerminals.includes(id) &&
      roster.some((agent) => agent.id === id),
  );
  return added.length > 0 ? storeOpenTerminals([...openTerminals, ...added]) : undefined;
}
