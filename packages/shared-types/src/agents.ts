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
  const office = initialOfficeState(roster);
  const replay: Replay = { views: new Map(Object.entries(office.agents)), tickets: new Map() };
  const draft: Draft = { ...draftOf(office), replay };
  let isWhole = true;
  for (const event of events) {
    if (event.ts <= cursor) fold(draft, event);
    else isWhole = false;
  }
  const tickets = [...replay.tickets.values()];
  markStartedAgain(tickets);
  draft.tickets = tickets;
  markEngaged(draft);
  const { agents, decided, unapplied, runStarts } = draft;
  return {
    agents,
    messages: itemsOf(draft.messages),
    inbox: itemsOf(draft.inbox),
    // Copying the whole list is many times faster than filtering it.
    seen: isWhole ? [...events] : events.filter((event) => event.ts <= cursor),
    tickets,
    feedback: itemsOf(draft.feedback),
    decided,
    unapplied,
    usage: itemsOf(draft.usage),
    runStarts,
  };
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

/** The records that the replay has created itself, by id. It may change them without a copy. */
interface Replay {
  readonly views: Map<string, Changing<OfficeAgentView>>;
  readonly tickets: Map<string, ChangingTicket>;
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
  if (draft.replay) return draft.replay.tickets.get(id);
  const index = draft.tickets.findIndex((ticket) => ticket.ref.id === id);
  const ticket = draft.tickets[index];
  if (!ticket) return undefined;
  const copy = { ...ticket, history: [...ticket.history] };
  draft.tickets = draft.tickets.with(index, copy);
  return copy;
}

function fileTicket(draft: Draft, ticket: ChangingTicket): void {
  const { id } = ticket.ref;
  if (draft.replay) {
    if (!draft.replay.tickets.has(id)) draft.replay.tickets.set(id, ticket);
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
function markStartedAgain(tickets: readonly ChangingTicket[]): void {
  const nextKeys = new Map<string, string>();
  for (const ticket of tickets.toReversed()) {
    const { parentId, projectId, title, key } = ticket.ref;
    if (parentId) continue;
    const work = `${projectId}\0${title}`;
    if (isStoppedTicket(ticket)) ticket.startedAgainAs = nextKeys.get(work);
    nextKeys.set(work, key);
  }
}

function movesWork(event: OfficeEvent): boolean {
  switch (event.kind) {
    case 'run.started':
    case 'ticket.created':
    case 'ticket.moved':
    case 'ticket.detail':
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
  const open = tickets.filter((ticket) => !SETTLED.has(ticket.stage));
  const since = new Map<string, number>();
  for (const { ref, history, updatedAt } of open) {
    if (ref.parentId) continue;
    const movedAt = history[0]?.ts ?? updatedAt;
    since.set(ref.projectId, Math.min(movedAt, since.get(ref.projectId) ?? movedAt));
  }
  const parts = open.filter(({ ref }) => ref.parentId && since.has(ref.projectId));
  return { tickets, since, parts };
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
