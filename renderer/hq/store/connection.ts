import {
  type Bridge,
  deriveOffice,
  type HqEventNews,
  type HqSnapshot,
  messageOf,
  type OfficeEvent,
  type RunLogLine,
} from '@brenvik/shared-types';
import {
  DEFAULT_COMPANY,
  getHqState,
  type HqState,
  hqBridge,
  isHqKnown,
  markCompanyKnown,
  NEEDS_DESKTOP,
  setHq,
} from './hqState';
import { holdOlder, ingestHqEvents, MAX_LOG_LINES, markSeen, rebased, resetSeen } from './ingest';

type HqBridge = Partial<Bridge['hq']>;
type Page = NonNullable<HqBridge['eventsSince']>;

const NOT_RESTORED = 'Some of the office could not be restored.';
const FIRST_RETRY_MS = 2000;
const LONGEST_RETRY_MS = 30_000;
/** The most events that a page asks for at once. */
const PAGE = 1000;
const OLDER = 500;
/** Reading the office anew takes less than catching up with more events. */
const FARTHEST = 5000;

/** The newest attempt. An older one ends without changing anything. */
let connection: AbortController | undefined;
let isHeld = false;
let retryMs = FIRST_RETRY_MS;
let retry: ReturnType<typeof setTimeout> | undefined;
/** Agents whose run log was read from the host. */
let readLogs = new Set<string>();

/** Connects when the first view of the company is shown. */
export function ensureHqConnected(): void {
  if (!isHeld) void connectHq();
}
export function reconnectHq(): void {
  isHeld = false;
  ensureHqConnected();
}

export async function connectHq(): Promise<void> {
  const hq = hqBridge();
  isHeld = true;
  connection?.abort();
  clearTimeout(retry);
  if (!hq?.getState) {
    setHq({ loaded: true, liveError: NEEDS_DESKTOP });
    return;
  }
  const attempt = new AbortController();
  connection = attempt;
  const { signal } = attempt;
  /** Events that come while the state is being read. */
  let early: OfficeEvent[] | undefined = [];
  let position: LogPosition | undefined;
  const hear = (news: HqEventNews) => {
    if (isList(news)) {
      if (early) early.push(...news);
      else ingestHqEvents(news);
    } else if ('snapshot' in news) {
      if (early) position = news.snapshot;
      else comeTo(news.snapshot);
    } else {
      setHq({ backendError: NOT_RESTORED });
    }
  };
  const stops = [hq.onEvent?.(hear), hq.onView?.(ingestHqEvents)];
  signal.addEventListener('abort', () => {
    for (const stop of stops) stop?.();
  });

  try {
    const answer = await hq.getState();
    if (signal.aborted) return;
    if (answer.backendError) throw new Error(answer.backendError);
    takeSnapshot(answer);
    const waiting = early;
    early = undefined;
    ingestHqEvents(waiting);
    const { origin, lastSeq } = getHqState();
    const isBehind = position && (position.origin !== origin || position.lastSeq > lastSeq);
    if (position && isBehind) comeTo(position);
  } catch (error) {
    if (signal.aborted) return;
    attempt.abort();
    retryAfter(messageOf(error));
  }
}

const isList = (news: HqEventNews): news is readonly OfficeEvent[] => Array.isArray(news);

function retryAfter(message: string): void {
  isHeld = false;
  setHq({
    loaded: false,
    liveError: `Could not reach the agents (${message}) — trying again.`,
    backendError: message,
  });
  clearTimeout(retry);
  retry = setTimeout(ensureHqConnected, retryMs);
  retryMs = Math.min(retryMs * 2, LONGEST_RETRY_MS);
}

function takeSnapshot(answer: HqSnapshot): void {
  const { agents: roster, oldestSeq = 1, terminals = {} } = answer;
  const origin = answer.origin ?? earliestOf(answer.events) ?? Date.now();
  const events = byTime(rebased(answer.events, origin));
  const lastSeq = answer.lastSeq ?? events.length;
  markCompanyKnown();
  retryMs = FIRST_RETRY_MS;
  resetSeen(answer.events);
  readLogs = new Set();
  setHq({
    loaded: true,
    origin,
    following: true,
    playing: true,
    liveError: null,
    backendError: answer.recoveryError ? NOT_RESTORED : null,
    company: answer.company ?? DEFAULT_COMPANY,
    roster,
    events,
    office: answer.office ?? deriveOffice(roster, events, Number.MAX_SAFE_INTEGER),
    officeSeq: lastSeq,
    lastSeq,
    oldestSeq,
    historyComplete: oldestSeq <= 1,
    cursor: Date.now() - origin,
    pausedAll: answer.paused,
    decisions: {},
    runLogs: Object.fromEntries(
      Object.entries(terminals).map(([agentId, lines]) => [agentId, { runId: '', lines }]),
    ),
  });
}

const earliestOf = (events: readonly OfficeEvent[]): number | undefined =>
  events.length > 0 ? events.reduce((least, { ts }) => Math.min(least, ts), Infinity) : undefined;
const byTime = (events: OfficeEvent[]) => events.sort((a, b) => a.ts - b.ts);

/** How far the log has come. Another origin means that it was rewritten. */
interface LogPosition {
  readonly origin: number;
  readonly lastSeq: number;
}

/** The log may have gone on without this page, after a lost connection or a burst. */
function comeTo(position: LogPosition): void {
  catchUpHqEvents(position).catch(() => setHq({ backendError: NOT_RESTORED }));
  readLogsAgain();
}

async function catchUpHqEvents({ origin, lastSeq: target }: LogPosition): Promise<void> {
  const eventsSince = hqBridge()?.eventsSince;
  if (!eventsSince || !isHqKnown() || !Number.isFinite(target)) return;
  const { signal } = connection ?? new AbortController();
  let position = getHqState().lastSeq;
  const missed = target - position;
  if (origin !== getHqState().origin || missed < 0 || missed > FARTHEST) return reconnectHq();
  while (position < target) {
    const { events } = await eventsSince(position, Math.min(PAGE, target - position));
    if (signal.aborted) return;
    if (events.length === 0) return reconnectHq();
    ingestHqEvents(events);
    position += events.length;
  }
  if (position > getHqState().lastSeq) setHq({ lastSeq: position });
}

/** At most one runs at a time; who asks meanwhile waits for the same one. */
function onceAtATime(load: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | undefined;
  return () => {
    running ??= load().finally(() => {
      running = undefined;
    });
    return running;
  };
}

export const loadOlderHqEvents = onceAtATime(async () => {
  const eventsSince = hqBridge()?.eventsSince;
  const newest = getHqState().oldestSeq - 1;
  if (!eventsSince || newest <= 0) return;
  const { signal } = connection ?? new AbortController();
  const start = Math.max(newest - OLDER, 0);
  // From now on, new events push none of the held ones out, which would leave a gap before them.
  holdOlder(newest - start);
  const { events } = await eventsSince(start, newest - start);
  const { origin, events: held, historyComplete } = getHqState();
  if (signal.aborted || historyComplete) return;
  markSeen(events);
  setHq({
    events: [...rebased(events, origin), ...held],
    oldestSeq: start + 1,
    historyComplete: start === 0,
  });
});

/** Replaying needs the whole log. */
export const loadFullHqHistory = onceAtATime(async () => {
  const eventsSince = hqBridge()?.eventsSince;
  if (!eventsSince || getHqState().historyComplete) return;
  const { signal } = connection ?? new AbortController();
  const all = await readLog(eventsSince, signal);
  if (!all || signal.aborted) return;
  resetSeen(all);
  setHq({
    events: byTime(rebased(all, getHqState().origin)),
    oldestSeq: 1,
    historyComplete: true,
  });
});

async function readLog(eventsSince: Page, signal: AbortSignal): Promise<OfficeEvent[] | undefined> {
  const all: OfficeEvent[] = [];
  // What lies behind is on its way to this page, and would count as taken when it comes.
  for (let left = getHqState().lastSeq; left > 0; left = getHqState().lastSeq - all.length) {
    const { events } = await eventsSince(all.length, Math.min(PAGE, left));
    if (events.length === 0 || signal.aborted) return undefined;
    all.push(...events);
  }
  return all;
}

/** Run logs are no part of the company's log, so nothing tells which of their lines this page has missed. */
function readLogsAgain(): void {
  const agentIds = [...readLogs];
  readLogs.clear();
  for (const agentId of agentIds) void loadAgentTerminal(agentId);
}

/** Reads what an agent's run wrote before this page was connected, once for each connection. */
export async function loadAgentTerminal(agentId: string): Promise<void> {
  if (readLogs.has(agentId)) return;
  readLogs.add(agentId);
  const fetched: readonly RunLogLine[] | undefined = await hqBridge()
    ?.terminal?.(agentId)
    .catch(() => undefined);
  const last = fetched?.at(-1);
  if (!fetched || !last) return;
  const { runLogs } = getHqState();
  const { runId, lines }: HqState['runLogs'][string] = runLogs[agentId] ?? { runId: '', lines: [] };
  const newer = lines.filter(({ ts = 0 }) => ts > last.ts);
  setHq({
    runLogs: {
      ...runLogs,
      [agentId]: { runId, lines: [...fetched, ...newer].slice(-MAX_LOG_LINES) },
    },
  });
}
