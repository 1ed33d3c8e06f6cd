/*
 * Runs a company in memory behind a fake bridge, so that the page works without a host. Company,
 * agents, the pause flag and the log live in one closure. Handlers that change something update
 * these values first and then go through happen, which appends numbered events to the log and
 * emits them; hq.getState builds a new snapshot from the same values each time. The bridge has to
 * be installed before the store connects to it.
 */
import {
  deriveOffice,
  done,
  type HqCompany,
  type HqSnapshot,
  type NewTicket,
  type OfficeEvent,
  type StaffAgent,
} from '@brenvik/shared-types';
import { type FakeAnswers, type FakeBridge, installFakeBridge } from '../../app/testing/fakeBridge';
import { connectHq } from '../store/connection';
import { initialHqState, setHq } from '../store/hqState';
import {
  exampleCompany,
  exampleLog,
  exampleRoster,
  exampleRunLogs,
  type NewEvent,
} from './exampleLog';

interface ExampleOptions {
  /** Nobody was hired yet and no project was given to the company. */
  readonly empty?: boolean;
  /** Tickets besides those of the story, to see a large company. */
  readonly extraTickets?: number;
  /** Of other methods, or instead of the example's own: `{ 'hq.decide': failure('…') }`. */
  readonly answers?: FakeAnswers;
}

export interface ExampleCompany {
  readonly fake: FakeBridge;
  /** Writes events to the log and sends them to the page. */
  readonly happen: (...events: readonly NewEvent[]) => void;
}

/**
 * Puts a whole company behind the bridge and connects the store with it: people, two projects and a room, tickets in
 * every stage, inbox items of every kind and run logs. What the user does changes it as the host would, but nobody
 * works.
 */
export async function startExampleCompany({
  empty = false,
  extraTickets,
  answers,
}: ExampleOptions = {}): Promise<ExampleCompany> {
  const now = Date.now();
  const log = empty ? [] : exampleLog(now, extraTickets);
  // The oldest event is the zero of the office's clock. An empty log has none, so the present
  // stands in for it.
  const origin = log[0]?.ts ?? now;
  let company: HqCompany = empty
    ? { name: 'Brenvik HQ', departments: [], grants: [], connections: [] }
    : exampleCompany(now);
  let agents: readonly StaffAgent[] = empty ? [] : exampleRoster;
  let paused = false;

  // Numbers go on from the log: with 40 events in it, two new ones get 41 and 42. So seq stays the
  // index plus one, and hq.eventsSince can slice by it. An event's own runId replaces 'hq', while
  // ts and seq come after the spread and win. It uses fake, so it must not be called before
  // installFakeBridge has returned.
  function happen(...events: readonly NewEvent[]) {
    const written = events.map(
      (event, index): OfficeEvent => ({
        runId: 'hq',
        ...event,
        ts: Date.now(),
        seq: log.length + index + 1,
      }),
    );
    log.push(...written);
    fake.emit('hq.onEvent', written);
  }
  /** An act whose only effect is in the log. */
  const writes =
    <Input>(eventsOf: (input: Input) => NewEvent | readonly NewEvent[]) =>
    (input: Input) => {
      // A single event is wrapped and a list is flattened by one level, so both reach happen as
      // separate arguments.
      happen(...[eventsOf(input)].flat());
      return done;
    };
  // Takes a bare ticket id or an object; only the object adds its text as a note to the move.
  const moves = (stage: 'stopped' | 'changes-requested') =>
    writes<string | { ticketId: string; text?: string }>((input) => ({
      kind: 'ticket.moved',
      ticketId: typeof input === 'string' ? input : input.ticketId,
      stage,
      actor: 'user',
      ...(typeof input !== 'string' && { note: input.text }),
    }));

  const fake = installFakeBridge({
    'hq.getState': (): HqSnapshot => {
      // deriveOffice gets the whole log with times counted from origin, while the events in the
      // snapshot keep their clock times and are cut to the last 3000. Of 3200 events the snapshot
      // holds 201 to 3200, and oldestSeq is 201.
      const events = log.map((event) => ({ ...event, ts: event.ts - origin }));
      return {
        origin,
        company,
        agents,
        events: log.slice(-3000),
        office: deriveOffice(agents, events, Number.MAX_SAFE_INTEGER),
        lastSeq: log.length,
        oldestSeq: Math.max(log.length - 3000, 0) + 1,
        paused,
        terminals: empty ? {} : exampleRunLogs(now),
      };
    },
    'hq.eventsSince': (seq: number, limit: number) => ({ events: log.slice(seq, seq + limit) }),
    'hq.terminal': [],
    'hq.poolStatus': { providers: [] },
    'hq.customSkills': [],
    'hq.skillsFor': [],
    'hq.importable': [],
    'hq.detectStacks': { stacks: [] },
    'hq.saveCompany': (next: HqCompany) => {
      // Replaced before the event goes out, so whoever asks for the state because of it gets the
      // new company.
      company = next;
      return writes(() => ({ kind: 'duties.changed' }))(next);
    },
    'hq.saveAgent': (agent: StaffAgent) => {
      // Has to be read before the list is replaced: afterwards the agent is in it either way, and
      // a hire would pass for an update.
      const isKnown = agents.some(({ id }) => id === agent.id);
      agents = isKnown
        ? agents.map((other) => (other.id === agent.id ? agent : other))
        : [...agents, agent];
      happen(
        isKnown
          ? { kind: 'agent.updated', agentId: agent.id }
          : { kind: 'agent.hired', agentId: agent.id, by: 'user' },
      );
      return done;
    },
    'hq.deleteAgent': (agentId: string) => {
      // The name is taken while the agent is still in the list, as the event has to carry it once
      // they are gone.
      const name = agents.find(({ id }) => id === agentId)?.name ?? '';
      agents = agents.filter(({ id }) => id !== agentId);
      happen({ kind: 'agent.left', agentId, name, by: 'user' });
      return done;
    },
    'hq.setPaused': (next: boolean) => {
      paused = next;
      return writes(() => ({ kind: 'duties.changed' }))(next);
    },
    'hq.createTicket': writes<NewTicket>(({ projectId, title, description }) => {
      // Parts of tickets count too, as they have created events of their own. With 30 such events
      // in the log the next ticket is NEW-130 with the id t130, and it raises the count for the
      // one after.
      const number = log.filter(({ kind }) => kind === 'ticket.created').length + 100;
      const ref = { id: `t${number}`, key: `NEW-${number}`, title, description, projectId };
      return { kind: 'ticket.created', ticket: ref };
    }),
    'hq.cancelTicket': moves('stopped'),
    'hq.requestChanges': moves('changes-requested'),
    'hq.decide': writes<{ itemId: string; decision: 'applied' | 'declined' }>((input) => ({
      kind: 'inbox.decided',
      ...input,
      ok: true,
    })),
    'hq.answer': writes<{ itemId: string }>(({ itemId }) => ({
      kind: 'inbox.decided',
      itemId,
      decision: 'applied',
      ok: true,
    })),
    'hq.clearRecords': writes<{ scope: 'tickets' | 'inbox'; ids: string[]; forget: boolean }>(
      ({ scope, ids, forget }) => ({ kind: 'records.cleared', scope, ids, forgotten: forget }),
    ),
    'hq.chat': writes<{ to: string; body: string; ticketId?: string }>(
      ({ to, body, ticketId }) => ({
        kind: 'crew.message',
        message: { id: `m-${log.length}`, from: 'user', to, kind: 'message', body, ticketId },
      }),
    ),
    'hq.clearChat': writes<string | null>((agentId) => ({ kind: 'chat.cleared', agentId })),
    'hq.endChat': writes<string>((agentId) => ({ kind: 'chat.closed', agentId })),
    'hq.staffNow': done,
    'hq.runAgent': done,
    'hq.dispatch': done,
    'hq.retryTicket': done,
    'hq.stopAgent': done,
    ...answers,
  });
  // The reset comes first, as it would otherwise wipe what the connection had put in the store.
  setHq(initialHqState());
  await connectHq();
  return { fake, happen };
}
