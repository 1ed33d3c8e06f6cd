import { type GrowingList, grow, growingList, itemsOf } from './growing-list';
import type { StaffAgent } from './hq-roles';
import type { OfficeEvent, OfficeEventOf } from './office-events';
import { clearedBy } from './office-log';
import type {
  AgentPhase,
  CrewMessage,
  InboxDecision,
  InboxItem,
  OfficeAgentView,
  OfficeFeedback,
  OfficeTicket,
  OfficeUsageEntry,
  TicketHistoryEntry,
  TicketStage,
  UnappliedItem,
} from './office-records';

export * from './hq-company';
export * from './office-events';
export * from './office-log';
export * from './office-records';

/** The state of the company at one moment, computed from its log. */
export interface OfficeState {
  readonly agents: Readonly<Record<string, OfficeAgentView>>;
  /** Oldest first, like every list here. A live office keeps the newest 3,000. */
  readonly messages: readonly CrewMessage[];
  readonly inbox: readonly InboxItem[];
  /** All events of the log. A live office keeps the newest 3,000. */
  readonly seen: readonly OfficeEvent[];
  readonly tickets: readonly OfficeTicket[];
  readonly feedback: readonly OfficeFeedback[];
  /** By inbox item. */
  readonly decided: Readonly<Record<string, InboxDecision>>;
  readonly unapplied: Readonly<Record<string, UnappliedItem>>;
  readonly usage: readonly OfficeUsageEntry[];
  /** When an agent last started a run for a project. The key is the project id, a NUL character and the agent id. */
  readonly runStarts: Readonly<Record<string, number>>;
}

const LIVE_CAP = 3000;
const RESTING: ReadonlySet<AgentPhase> = new Set(['idle', 'done', 'queued']);
const SETTLED: ReadonlySet<TicketStage> = new Set(['done', 'declined', 'stopped']);

export function isResting(phase: AgentPhase): boolean {
  return RESTING.has(phase);
}

type Roster = readonly Pick<StaffAgent, 'id' | 'model'>[];

export function initialOfficeState(roster: Roster): OfficeState {
  return {
    agents: Object.fromEntries(
      roster.map(({ id, model }) => [
        id,
        { id, phase: 'idle', tokens: 0, costUsd: 0, since: 0, model },
      ]),
    ),
    messages: [],
    inbox: [],
    seen: [],
    tickets: [],
    feedback: [],
    decided: {},
    unapplied: {},
    usage: [],
    runStarts: {},
  };
}

/** Answers the office after one more event. The given state does not change. */
export function applyEvent(state: OfficeState, event: OfficeEvent): OfficeState {
  const draft = { ...draftOf(state) };
  draft.seen = grow(draft.seen, event, LIVE_CAP);
  const ticketCount = draft.tickets.length;
  fold(draft, event);
  if (event.kind === 'ticket.created' && draft.tickets.length > ticketCount) {
    markStoppedTwins(draft, event);
  }
  if (movesWork(event)) markEngaged(draft);
  return new LiveOffice(draft);
}

/** Computes the office at a given time from the whole log. */
export function deriveOffice(
  roster: Roster,
  events: readonly OfficeEvent[],
  cursor: number,
): OfficeState {
  const draft = replayDraft(roster);
  let isWhole = true;
  for (const event of events) {
    if (event.ts <= cursor) fold(draft, event);
    else isWhole = false;
  }
  // Copying the whole list is many times faster than filtering it.
  const seen = isWhole ? [...events] : events.filter((event) => event.ts <= cursor);
  return { ...new LiveOffice(replayed(draft, growingList(seen))) };
}

/** How many events lie between two kept offices of a replay. */
const KEPT_EVERY = 5000;

/** The office after the first `count` events, of which `last` is the last one. */
interface KeptOffice {
  readonly count: number;
  readonly last: OfficeEvent | undefined;
  readonly draft: Draft;
}

/**
 * Computes the office at any time of one log, whose events are ordered by time. It keeps offices on the way, so that
 * each jump reads only a small part of the log. Newer events may be added to the same list.
 */
export function createReplay(roster: Roster) {
  const start: KeptOffice = { count: 0, last: undefined, draft: replayDraft(roster) };
  let kept = [start];
  /** Time usually goes on from here. */
  let latest = start;

  return (events: readonly OfficeEvent[], cursor: number): OfficeState => {
    const count = countUntil(events, cursor);
    const isOfLog = (office: KeptOffice) => events[office.count - 1] === office.last;
    kept = kept.filter(isOfLog);
    const { count: from, draft: before } = [...kept, latest]
      .filter((office) => office.count <= count && isOfLog(office))
      .reduce((nearest, office) => (office.count > nearest.count ? office : nearest));

    const draft = branch(before);
    for (let index = from; index < count; index++) {
      const event = events[index] as OfficeEvent;
      fold(draft, event);
      const done = index + 1;
      if (done % KEPT_EVERY === 0 && !kept.some((office) => office.count === done)) {
        kept.push({ count: done, last: event, draft: branch(draft) });
        // From now on, they also belong to the office that is kept.
        draft.replay?.own?.clear();
      }
    }
    latest = { count, last: events[count - 1], draft };
    // The end of a list belongs to those who add to it.
    const seen =
      count < events.length
        ? { shared: events as OfficeEvent[], from: 0, to: count }
        : growingList([...events]);
    return new LiveOffice(replayed(draft, seen));
  };
}

/** How many events there are up to a time, in a list that is ordered by time. */
function countUntil(events: readonly OfficeEvent[], time: number): number {
  let low = 0;
  let high = events.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((events[middle]?.ts ?? 0) <= time) low = middle + 1;
    else high = middle;
  }
  return low;
}

type Changing<Record> = { -readonly [Key in keyof Record]: Record[Key] };
type ChangingTicket = Changing<Omit<OfficeTicket, 'history'>> & { history: TicketHistoryEntry[] };

/** An office to which one event, or a whole log, is being applied. */
interface Draft {
  agents: Record<string, OfficeAgentView>;
  messages: GrowingList<CrewMessage>;
  inbox: GrowingList<InboxItem>;
  seen: GrowingList<OfficeEvent>;
  tickets: readonly OfficeTicket[];
  feedback: GrowingList<OfficeFeedback>;
  decided: Record<string, InboxDecision>;
  unapplied: Record<string, UnappliedItem>;
  usage: GrowingList<OfficeUsageEntry>;
  runStarts: Record<string, number>;
  /** Computed from `tickets`, and kept as long as they stay the same. */
  openWork?: OpenWork;
  /** Set while a whole log is applied. Without it, every record is copied before it changes. */
  readonly replay?: Replay;
}

interface Replay {
  readonly views: Map<string, Changing<OfficeAgentView>>;
  readonly tickets: Map<string, ChangingTicket>;
  /** The tickets that belong to this replay alone, so that it changes them without a copy. Missing: all of them. */
  readonly own?: Set<string>;
}

function replayDraft(roster: Roster): Draft {
  const office = initialOfficeState(roster);
  const replay: Replay = { views: new Map(Object.entries(office.agents)), tickets: new Map() };
  return { ...draftOf(office), replay };
}

/** A replay that goes on from another one, which stays as it is. */
function branch(draft: Draft): Draft {
  const agents = Object.fromEntries(
    Object.entries(draft.agents).map(([id, view]) => [id, { ...view }]),
  );
  return {
    ...draft,
    agents,
    decided: { ...draft.decided },
    unapplied: { ...draft.unapplied },
    runStarts: { ...draft.runStarts },
    replay: {
      views: new Map(Object.entries(agents)),
      tickets: new Map(draft.replay?.tickets),
      own: new Set(),
    },
  };
}

/** The office that a replay has reached. */
function replayed({ replay, ...draft }: Draft, seen: GrowingList<OfficeEvent>): Draft {
  const tickets = [...(replay?.tickets.values() ?? [])];
  const office = { ...draft, seen, tickets: markStartedAgain(tickets) };
  markEngaged(office);
  return office;
}

/**
 * The result of `applyEvent`. It shares its long lists with the offices before and after it and turns them into arrays
 * only when they are read, so a burst of events does not copy them each time.
 */
class LiveOffice implements OfficeState {
  readonly agents: OfficeState['agents'];
  readonly tickets: OfficeState['tickets'];
  readonly decided: OfficeState['decided'];
  readonly unapplied: OfficeState['unapplied'];
  readonly runStarts: OfficeState['runStarts'];
  declare readonly messages: OfficeState['messages'];
  declare readonly inbox: OfficeState['inbox'];
  declare readonly seen: OfficeState['seen'];
  declare readonly feedback: OfficeState['feedback'];
  declare readonly usage: OfficeState['usage'];
  readonly #draft: Draft;

  constructor(draft: Draft) {
    this.agents = draft.agents;
    this.tickets = draft.tickets;
    this.decided = draft.decided;
    this.unapplied = draft.unapplied;
    this.runStarts = draft.runStarts;
    this.#draft = draft;
    // Copies and messages to other processes include only the properties of the object itself.
    for (const [name, property] of LiveOffice.#lists) Object.defineProperty(this, name, property);
  }

  static #lists = (['messages', 'inbox', 'seen', 'feedback', 'usage'] as const).map((name) => {
    const get = function (this: LiveOffice) {
      return itemsOf<unknown>(this.#draft[name]);
    };
    return [name, { get, enumerable: true }] as const;
  });

  static draftOf(state: OfficeState): Draft | undefined {
    return #draft in state ? state.#draft : undefined;
  }
}

function draftOf(state: OfficeState): Draft {
  return (
    LiveOffice.draftOf(state) ?? {
      agents: state.agents,
      messages: growingList(state.messages),
      inbox: growingList(state.inbox),
      seen: growingList(state.seen),
      tickets: state.tickets,
      feedback: growingList(state.feedback),
      decided: state.decided,
      unapplied: state.unapplied,
      usage: growingList(state.usage),
      runStarts: state.runStarts,
    }
  );
}

function fold(draft: Draft, event: OfficeEvent): void {
  switch (event.kind) {
    case 'run.phase': {
      const view = viewOf(draft, event.agentId);
      if (!view) return;
      const { phase, detail } = event;
      // A run that was stopped from outside does not count as a failure of the agent.
      const interrupted = phase === 'failed' && detail?.startsWith('Interrupted');
      view.phase = interrupted ? 'idle' : phase;
      view.detail = detail;
      view.peer = event.peer;
      view.tool = event.tool;
      view.place = event.place;
      view.since = event.ts;
      if (phase === 'done' || phase === 'failed') {
        view.stalled = undefined;
        view.fallback = undefined;
      }
      return;
    }
    case 'run.started': {
      const { agentId, projectId, reason, ts } = event;
      if (projectId) ownMap(draft, 'runStarts')[`${projectId}\0${agentId}`] = ts;
      const view = viewOf(draft, agentId);
      if (!view) return;
      view.phase = 'waking';
      view.detail = reason;
      view.peer = undefined;
      view.tool = undefined;
      view.place = undefined;
      view.since = ts;
      view.stalled = undefined;
      view.fallback = undefined;
      view.talking = undefined;
      view.goTo = undefined;
      view.reason = reason;
      view.runId = event.runId;
      view.projectId = projectId;
      view.model = event.model;
      view.runSince = ts;
      return;
    }
    case 'run.usage': {
      const { agentId, ts, costUsd: usd = 0 } = event;
      const view = viewOf(draft, agentId);
      if (!view) return;
      view.tokens += event.tokens;
      view.costUsd += usd;
      const projectId = event.projectId || view.projectId;
      if (projectId) draft.usage = grow(draft.usage, { ts, projectId, agentId, usd });
      return;
    }
    case 'run.stalled': {
      const view = viewOf(draft, event.agentId);
      if (view) view.stalled = event.reason;
      return;
    }
    case 'run.fallback': {
      const view = viewOf(draft, event.agentId);
      if (!view) return;
      view.fallback = { from: event.from, to: event.to, reason: event.reason };
      view.model = event.to;
      return;
    }
    case 'crew.message': {
      const { ts } = event;
      const { id, from, to, kind, body, aside, ticketId, crewRunId, attachments } = event.message;
      // Each field is named, because copying unknown fields is the slowest step of a long replay.
      const message: { [Field in keyof Required<CrewMessage>]: CrewMessage[Field] } = {
        id,
        from,
        to,
        kind,
        body,
        aside,
        ticketId,
        crewRunId,
        attachments,
        ts,
      };
      draft.messages = grow(draft.messages, message, draft.replay ? undefined : LIVE_CAP);
      if (from === 'user') {
        endTalk(draft, to);
      } else if (to === 'user' && !aside && (kind === 'answer' || kind === 'ask')) {
        const view = viewOf(draft, from);
        if (view) view.talking = { projectId: view.projectId, text: body, since: ts };
      }
      return;
    }
    case 'chat.closed':
      endTalk(draft, event.agentId);
      return;
    case 'chat.cleared': {
      const { agentId } = event;
      const kept = itemsOf(draft.messages).filter((message) => !clearedBy(message, agentId));
      draft.messages = growingList(kept);
      const ended = typeof agentId === 'string' ? [agentId] : Object.keys(draft.agents);
      for (const id of ended) endTalk(draft, id);
      return;
    }
    case 'agent.moved': {
      const view = viewOf(draft, event.agentId);
      if (view) view.goTo = event.to ?? undefined;
      return;
    }
    case 'staff.dispatched': {
      const view = viewOf(draft, event.agentId);
      if (view) view.visiting = event.projectId;
      return;
    }
    case 'staff.returned': {
      if (draft.agents[event.agentId]?.visiting !== event.projectId) return;
      const view = viewOf(draft, event.agentId);
      if (view) view.visiting = undefined;
      return;
    }
    case 'ticket.created': {
      fileTicket(draft, {
        ref: event.ticket,
        stage: 'intake',
        reviewRounds: 0,
        qaRounds: 0,
        history: [],
        updatedAt: event.ts,
        detail: {},
      });
      return;
    }
    case 'ticket.moved': {
      const ticket = ticketOf(draft, event.ticketId);
      if (!ticket) return;
      const { ts, stage, actor, note } = event;
      ticket.stage = stage;
      ticket.assignee = event.assignee ?? ticket.assignee;
      ticket.reviewer = event.reviewer ?? ticket.reviewer;
      ticket.tester = event.tester ?? ticket.tester;
      if (stage === 'changes-requested') ticket.reviewRounds += 1;
      if (stage === 'qa-failed') ticket.qaRounds += 1;
      ticket.history.push({ ts, stage, actor, note });
      ticket.updatedAt = ts;
      return;
    }
    case 'ticket.detail': {
      const ticket = ticketOf(draft, event.ticketId);
      if (ticket) ticket.detail = { ...ticket.detail, ...event.detail };
      return;
    }
    case 'inbox.added':
      draft.inbox = grow(draft.inbox, event.item);
      return;
    case 'inbox.decided': {
      const { itemId, ok, conflict } = event;
      if (ok) {
        ownMap(draft, 'decided')[itemId] = event.decision;
        delete ownMap(draft, 'unapplied')[itemId];
      } else if (conflict) {
        ownMap(draft, 'unapplied')[itemId] = { error: event.error ?? '', files: conflict };
      }
      return;
    }
    case 'records.cleared':
      if (event.scope === 'tickets') dropTickets(draft, event.ids);
      else if (event.scope === 'inbox') dropItems(draft, event.ids);
      return;
    case 'agent.feedback': {
      const { ts, agentId, from, tone, note, tickets } = event;
      draft.feedback = grow(draft.feedback, { ts, agentId, from, tone, note, tickets });
      return;
    }
    default: // These events are only recorded.
  }
}

type MapName = 'agents' | 'decided' | 'unapplied' | 'runStarts';

function ownMap<Name extends MapName>(draft: Draft, name: Name): Draft[Name] {
  if (!draft.replay) draft[name] = { ...draft[name] };
  return draft[name];
}

function viewOf(draft: Draft, agentId: string): Changing<OfficeAgentView> | undefined {
  if (draft.replay) return draft.replay.views.get(agentId);
  if (!Object.hasOwn(draft.agents, agentId)) return undefined;
  const copy = { ...draft.agents[agentId] } as OfficeAgentView;
  ownMap(draft, 'agents')[agentId] = copy;
  return copy;
}

function endTalk(draft: Draft, agentId: string): void {
  if (!draft.agents[agentId]?.talking) return;
  const view = viewOf(draft, agentId);
  if (view) view.talking = undefined;
}

function ticketOf(draft: Draft, id: string): ChangingTicket | undefined {
  if (draft.replay) return ownTicket(draft.replay, id);
  const index = draft.tickets.findIndex((ticket) => ticket.ref.id === id);
  const ticket = draft.tickets[index];
  if (!ticket) return undefined;
  const copy = { ...ticket, history: [...ticket.history] };
  draft.tickets = draft.tickets.with(index, copy);
  return copy;
}

function ownTicket({ tickets, own }: Replay, id: string): ChangingTicket | undefined {
  const ticket = tickets.get(id);
  if (!ticket || !own || own.has(id)) return ticket;
  const copy = { ...ticket, history: [...ticket.history] };
  tickets.set(id, copy);
  own.add(id);
  return copy;
}

function fileTicket(draft: Draft, ticket: ChangingTicket): void {
  const { id } = ticket.ref;
  if (draft.replay) {
    const { tickets, own } = draft.replay;
    if (tickets.has(id)) return;
    tickets.set(id, ticket);
    own?.add(id);
  } else if (!draft.tickets.some(({ ref }) => ref.id === id)) {
    draft.tickets = [...draft.tickets, ticket];
  }
}

function dropTickets(draft: Draft, ids: readonly string[]): void {
  if (draft.replay) {
    for (const id of ids) draft.replay.tickets.delete(id);
  } else {
    const gone = new Set(ids);
    draft.tickets = draft.tickets.filter(({ ref }) => !gone.has(ref.id));
  }
}

function dropItems(draft: Draft, ids: readonly string[]): void {
  const gone = new Set(ids);
  // The list may contain an item twice, and only the first one is removed.
  draft.inbox = growingList(itemsOf(draft.inbox).filter(({ id }) => !gone.delete(id)));
  const decided = ownMap(draft, 'decided');
  const unapplied = ownMap(draft, 'unapplied');
  for (const id of ids) {
    delete decided[id];
    delete unapplied[id];
  }
}

const isStoppedTicket = ({ ref, stage }: OfficeTicket) => stage === 'stopped' && !ref.parentId;

/** When a new ticket repeats stopped ones, they refer to it from then on. */
function markStoppedTwins(draft: Draft, { ticket }: OfficeEventOf<'ticket.created'>): void {
  draft.tickets = draft.tickets.map((other) =>
    isStoppedTicket(other) &&
    !other.startedAgainAs &&
    other.ref.id !== ticket.id &&
    other.ref.projectId === ticket.projectId &&
    other.ref.title === ticket.title
      ? { ...other, startedAgainAs: ticket.key }
      : other,
  );
}

/** The same for a whole log: each stopped ticket refers to the next one that repeats it. */
function markStartedAgain(tickets: OfficeTicket[]): readonly OfficeTicket[] {
  const nextKeys = new Map<string, string>();
  for (let index = tickets.length - 1; index >= 0; index--) {
    const ticket = tickets[index];
    if (!ticket || ticket.ref.parentId) continue;
    const { projectId, title, key } = ticket.ref;
    const work = `${projectId}\0${title}`;
    const startedAgainAs = nextKeys.get(work);
    if (startedAgainAs && isStoppedTicket(ticket)) tickets[index] = { ...ticket, startedAgainAs };
    nextKeys.set(work, key);
  }
  return tickets;
}

function movesWork(event: OfficeEvent): boolean {
  switch (event.kind) {
    case 'run.started':
    case 'ticket.created':
    case 'ticket.moved':
      return true;
    case 'records.cleared':
      return event.scope === 'tickets';
    default:
      return false;
  }
}

/** An agent belongs to the project of its open work, also while it waits between two runs. */
function markEngaged(draft: Draft): void {
  if (draft.openWork?.tickets !== draft.tickets) draft.openWork = openWorkOf(draft.tickets);
  const engaged = engagements(draft.openWork, draft.runStarts);
  for (const id of Object.keys(draft.agents)) {
    if (draft.agents[id]?.engaged === engaged.get(id)) continue;
    const view = viewOf(draft, id);
    if (view) view.engaged = engaged.get(id);
  }
}

interface OpenWork {
  readonly tickets: readonly OfficeTicket[];
  /** By project: the earliest time at which one of its open tickets changed its status for the first time. */
  readonly since: ReadonlyMap<string, number>;
  /** The open parts of these projects' tickets. */
  readonly parts: readonly OfficeTicket[];
}

function openWorkOf(tickets: readonly OfficeTicket[]): OpenWork {
  const since = new Map<string, number>();
  const parts: OfficeTicket[] = [];
  // This runs for each step of each ticket, so it makes no lists on the way.
  for (const ticket of tickets) {
    if (SETTLED.has(ticket.stage)) continue;
    if (ticket.ref.parentId) {
      parts.push(ticket);
      continue;
    }
    const { projectId } = ticket.ref;
    const movedAt = ticket.history[0]?.ts ?? ticket.updatedAt;
    const earliest = since.get(projectId);
    if (earliest === undefined || movedAt < earliest) since.set(projectId, movedAt);
  }
  return { tickets, since, parts: parts.filter(({ ref }) => since.has(ref.projectId)) };
}

function engagements(
  { since, parts }: OpenWork,
  runStarts: OfficeState['runStarts'],
): Map<string, string> {
  const engaged = new Map<string, string>();
  if (since.size === 0) return engaged;
  for (const [key, startedAt] of Object.entries(runStarts)) {
    const [projectId = '', agentId = ''] = key.split('\0');
    if (startedAt >= (since.get(projectId) ?? Number.POSITIVE_INFINITY)) {
      engaged.set(agentId, projectId);
    }
  }
  for (const { ref, assignee, reviewer, tester } of parts) {
    for (const agentId of [assignee, reviewer, tester]) {
      if (agentId) engaged.set(agentId, ref.projectId);
    }
  }
  return engaged;
}
