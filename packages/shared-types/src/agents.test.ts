/*
 * Checks how a log of office events adds up to the state of an office. Small helpers build the
 * events, whose time also serves as their sequence number, and the tests apply them one by one
 * with `applyEvent`. Several tests then expect `deriveOffice` to give the same from the whole log,
 * because the two change tickets and agents in different ways. The last test compares
 * `createReplay`, which reuses work from earlier jumps, with `deriveOffice`.
 */
import { expect, test } from 'vitest';
import {
  applyEvent,
  type CrewMessage,
  createReplay,
  deriveOffice,
  initialOfficeState,
  type OfficeEvent,
  type OfficeEventKind,
  type OfficeEventOf,
  type OfficeState,
  type TicketStage,
} from './agents';

const model = { provider: 'anthropic', model: 'large' };
const small = { provider: 'anthropic', model: 'small' };
const roster = [
  { id: 'maya', model },
  { id: 'kai', model },
];
const ALL = Number.MAX_SAFE_INTEGER;

type Fields<Kind extends OfficeEventKind> = Omit<OfficeEventOf<Kind>, 'kind' | 'runId' | 'seq'>;

/**
 * The cast is needed because TypeScript cannot tell that a generic kind and its fields form one
 * member of the union.
 */
function event<Kind extends OfficeEventKind>(kind: Kind, fields: Fields<Kind>): OfficeEvent {
  return { kind, runId: 'run', seq: fields.ts, ...fields } as unknown as OfficeEvent;
}
function live(events: readonly OfficeEvent[], from: OfficeState = initialOfficeState(roster)) {
  return events.reduce(applyEvent, from);
}
/**
 * The title is the id unless a test gives one, so two tickets repeat the same work only on
 * request.
 */
const file = (ts: number, id: string, more: { title?: string; parentId?: string } = {}) =>
  event('ticket.created', {
    ts,
    ticket: { id, key: `K-${id}`, title: id, projectId: '/p', ...more },
  });
const move = (ts: number, ticketId: string, stage: TicketStage, more: object = {}) =>
  event('ticket.moved', { ts, ticketId, stage, actor: 'user', ...more });
/**
 * The run uses the small model and the roster the large one, so a change of model shows in the
 * agent.
 */
const start = (ts: number, agentId: string, projectId?: string) =>
  event('run.started', { ts, agentId, projectId, reason: 'K-a', model: small });
const say = (ts: number, from: string, to: string, more: Partial<CrewMessage> = {}) =>
  event('crew.message', {
    ts,
    message: { id: `m${ts}`, from, to, kind: 'message', body: 'Hello', ...more },
  });
const item = (id: string) =>
  ({ id, kind: 'patch', agentId: 'kai', title: 'Change', body: '' }) as const;

/**
 * The times run from 1 to 24 without a gap, so the first n events are those up to time n. Some of
 * them must change nothing but `seen`: the usage of a stranger (10), a return from a project that
 * maya is not visiting (17), a failed decision without a conflict (20) and a move of an unknown
 * ticket (24).
 */
const DAY: readonly OfficeEvent[] = [
  file(1, 'a'),
  file(2, 'a1', { parentId: 'a' }),
  move(3, 'a', 'in-progress'),
  move(4, 'a1', 'in-progress', { assignee: 'kai' }),
  start(5, 'kai', '/p'),
  event('run.phase', { ts: 6, agentId: 'kai', phase: 'editing', tool: 'Edit', detail: 'b.ts' }),
  event('run.stalled', { ts: 7, agentId: 'kai', reason: 'No answer', model: small }),
  event('run.fallback', { ts: 8, agentId: 'kai', from: small, to: model, reason: 'Limit' }),
  event('run.usage', { ts: 9, agentId: 'kai', tokens: 10, costUsd: 0.5 }),
  event('run.usage', { ts: 10, agentId: 'stranger', tokens: 10, projectId: '/p' }),
  say(11, 'kai', 'user', { kind: 'ask', body: 'Which one?' }),
  move(12, 'a1', 'qa-failed', { tester: 'maya' }),
  move(13, 'a1', 'qa-failed'),
  event('ticket.detail', { ts: 14, ticketId: 'a1', detail: { branch: 'x', tests: { ok: true } } }),
  event('ticket.detail', { ts: 15, ticketId: 'a1', detail: { tests: { note: 'none' } } }),
  event('staff.dispatched', { ts: 16, agentId: 'maya', projectId: '/p', by: 'user', task: '' }),
  event('staff.returned', { ts: 17, agentId: 'maya', projectId: '/other' }),
  event('agent.moved', { ts: 18, agentId: 'maya', to: 'lounge', by: 'user' }),
  event('inbox.added', { ts: 19, item: item('inbox-a') }),
  event('inbox.decided', { ts: 20, itemId: 'inbox-a', decision: 'applied', ok: false }),
  event('inbox.decided', {
    ...{ ts: 21, itemId: 'inbox-a', decision: 'applied', ok: false, conflict: ['b.ts'] },
  }),
  event('agent.feedback', {
    ...{ ts: 22, agentId: 'kai', from: 'maya', tone: 'praise', note: 'Good', tickets: ['a'] },
  }),
  event('agent.updated', { ts: 23 }),
  move(24, 'unknown', 'done'),
];

test('a day in the office adds up, live as in a replay', () => {
  const office = live(DAY);

  // `toEqual` skips fields that are undefined, so cleared ones are not listed. Kai has the large
  // model again: the run at 5 set the small one, the fallback at 8 the large one. Ticket a1 keeps
  // `updatedAt` 13, because details do not count as an update, and its `tests` were replaced as a
  // whole, because details merge at the top level only.
  expect(office).toEqual({
    agents: {
      maya: {
        ...{ id: 'maya', phase: 'idle', tokens: 0, costUsd: 0, since: 0, model },
        ...{ visiting: '/p', goTo: 'lounge', engaged: '/p' },
      },
      kai: {
        ...{ id: 'kai', phase: 'editing', tokens: 10, costUsd: 0.5, since: 6, model },
        ...{ tool: 'Edit', detail: 'b.ts', reason: 'K-a', runId: 'run', runSince: 5 },
        ...{ projectId: '/p', engaged: '/p', stalled: 'No answer' },
        fallback: { from: small, to: model, reason: 'Limit' },
        talking: { projectId: '/p', text: 'Which one?', since: 11 },
      },
    },
    messages: [{ id: 'm11', from: 'kai', to: 'user', kind: 'ask', body: 'Which one?', ts: 11 }],
    inbox: [item('inbox-a')],
    seen: DAY,
    tickets: [
      {
        ref: { id: 'a', key: 'K-a', title: 'a', projectId: '/p' },
        ...{ stage: 'in-progress', reviewRounds: 0, qaRounds: 0, updatedAt: 3, detail: {} },
        history: [{ ts: 3, stage: 'in-progress', actor: 'user' }],
      },
      {
        ref: { id: 'a1', key: 'K-a1', title: 'a1', projectId: '/p', parentId: 'a' },
        ...{ stage: 'qa-failed', reviewRounds: 0, qaRounds: 2, updatedAt: 13 },
        ...{ assignee: 'kai', tester: 'maya' },
        detail: { branch: 'x', tests: { note: 'none' } },
        history: [
          { ts: 4, stage: 'in-progress', actor: 'user' },
          { ts: 12, stage: 'qa-failed', actor: 'user' },
          { ts: 13, stage: 'qa-failed', actor: 'user' },
        ],
      },
    ],
    feedback: [
      { ts: 22, agentId: 'kai', from: 'maya', tone: 'praise', note: 'Good', tickets: ['a'] },
    ],
    decided: {},
    unapplied: { 'inbox-a': { error: '', files: ['b.ts'] } },
    usage: [{ ts: 9, projectId: '/p', agentId: 'kai', usd: 0.5 }],
    runStarts: { '/p\0kai': 5 },
  });
  expect(deriveOffice(roster, DAY, ALL)).toEqual(office);
  // The cursor is inclusive: 11 takes in the question asked at 11. At 0, nothing has happened yet.
  expect(deriveOffice(roster, DAY, 11)).toEqual(live(DAY.slice(0, 11)));
  expect(deriveOffice(roster, DAY, 0)).toEqual(initialOfficeState(roster));
});

test('applying an event does not change the office that it starts from', () => {
  // `count` starts at 0, so these are the offices just before each event, beginning with the
  // untouched one.
  const held = DAY.map((_, count) => live(DAY.slice(0, count)));
  const before = held.map((office) => JSON.stringify(office));
  for (const office of held) {
    // Two different continuations start from the same office. Offices share their long lists, so
    // what either continuation adds must not appear in the office it came from.
    live(DAY, office);
    live(DAY.toReversed(), office);
  }
  expect(held.map((office) => JSON.stringify(office))).toEqual(before);
  // Unchanged parts stay the same objects, so that a screen need not draw them again.
  const office = live(DAY);
  // A phase moves no work, so engagements are not computed again, and only kai's record is copied.
  const next = applyEvent(office, event('run.phase', { ts: 30, agentId: 'kai', phase: 'done' }));
  expect(next.tickets).toBe(office.tickets);
  expect(next.messages).toBe(office.messages);
  expect(next.agents.maya).toBe(office.agents.maya);
});

test('a live office keeps the newest 3,000 messages and events, and a replay keeps all', () => {
  // The times run from 0 to 7000, more than twice the limit, so the live office must end up with
  // 4001 to 7000.
  const talk = Array.from({ length: 7001 }, (_, ts) => say(ts, 'maya', 'all'));
  const office = live(talk);
  expect(office.messages.map(({ ts }) => ts)).toEqual(talk.slice(-3000).map(({ ts }) => ts));
  expect(office.seen).toEqual(talk.slice(-3000));
  const replayed = deriveOffice(roster, talk, ALL);
  expect([replayed.messages.length, replayed.seen.length]).toEqual([7001, 7001]);
  // The replayed office is a plain object with 7,001 events. The first live event on top of it
  // wraps its lists anew and trims `seen` to the limit at once.
  expect(applyEvent(replayed, start(8000, 'kai')).seen).toHaveLength(3000);
});

// "Interrupted" counts only at the very start of the detail and with its capital letter. What ends
// a stall is the phase in the event, not the one shown: an interrupted run appears as "idle" and
// still loses its stall.
test.each([
  ['failed', 'Interrupted by the user', 'idle', undefined],
  ['failed', 'interrupted', 'failed', undefined],
  ['failed', 'It was Interrupted', 'failed', undefined],
  ['done', undefined, 'done', undefined],
  ['thinking', undefined, 'thinking', 'Slow'],
] as const)('a step "%s" with "%s" leaves the agent "%s"', (phase, detail, shown, stalled) => {
  const office = live([
    start(1, 'kai'),
    event('run.stalled', { ts: 2, agentId: 'kai', reason: 'Slow', model }),
    event('run.phase', { ts: 3, agentId: 'kai', phase, detail }),
  ]);
  expect(office.agents.kai).toMatchObject({ phase: shown, stalled });
});

test('a new run ends what the last one left open; a message from the user ends the talk', () => {
  const open = live(DAY);
  // The start puts its reason into `detail`. The fields that it clears are undefined, which
  // `toEqual` treats as absent.
  const { talking, stalled, fallback, tool, detail } = live([start(40, 'kai')], open).agents.kai!;
  expect({ talking, stalled, fallback, tool, detail }).toEqual({ detail: 'K-a' });
  // The receiver is looked up as an agent id. No agent is called "all", so the talk goes on.
  expect(live([say(40, 'user', 'all')], open).agents.kai?.talking).toBeDefined();
  expect(live([say(40, 'user', 'kai')], open).agents.kai?.talking).toBeUndefined();
});

test('a cleared chat takes its messages and ends its talk', () => {
  const talk = [
    ...[say(1, 'user', 'kai'), say(2, 'kai', 'user', { kind: 'answer' }), say(3, 'kai', 'all')],
    ...[say(4, 'kai', 'maya'), say(5, 'maya', 'user', { kind: 'ask' })],
  ];
  const left = (agentId?: string) => {
    const clear = event('chat.cleared', { ts: 9, agentId });
    const { messages, agents } = live([...talk, clear]);
    expect(deriveOffice(roster, [...talk, clear], ALL).messages).toEqual(messages);
    return [messages.map(({ ts }) => ts), agents.kai?.talking, agents.maya?.talking?.text];
  };
  // Messages 1 and 2 passed between the user and kai, and go. What kai said to all (3) and to maya
  // (4) stays, and so does maya's own talk. Without an agent id, every chat is cleared.
  expect(left('kai')).toEqual([[3, 4, 5], undefined, 'Hello']);
  expect(left()).toEqual([[], undefined, undefined]);
});

test('a decision that takes effect settles the item, and clearing removes only what is listed', () => {
  const events = [
    ...DAY,
    event('inbox.decided', { ts: 30, itemId: 'inbox-a', decision: 'applied', ok: true }),
  ];
  // The day left a conflict under "inbox-a". Success records the decision and deletes that
  // conflict.
  const { decided, unapplied } = live(events);
  expect({ decided, unapplied }).toEqual({ decided: { 'inbox-a': 'applied' }, unapplied: {} });

  const cleared = [
    ...events,
    event('records.cleared', { ts: 31, scope: 'inbox', ids: ['inbox-a'] }),
    event('records.cleared', { ts: 32, scope: 'tickets', ids: ['a'] }),
  ];
  const office = live(cleared);
  expect(office).toMatchObject({ inbox: [], decided: {}, tickets: [{ ref: { id: 'a1' } }] });
  // Part a1 is still open and assigned to kai, but parts count only while their project has an
  // open ticket without a parent, and "a" was the last one.
  expect(office.agents.kai?.engaged).toBeUndefined();
  expect(deriveOffice(roster, cleared, ALL)).toEqual(office);
});

test('a stopped ticket refers to the ticket that replaced it', () => {
  // A live office marks stopped tickets when a new one is filed, while a replay marks them at the
  // end, from the last ticket backwards. Both must give the same keys.
  const again = (events: OfficeEvent[]) => {
    const keys = live(events).tickets.map((ticket) => ticket.startedAgainAs);
    const replayed = deriveOffice(roster, events, ALL).tickets;
    expect(replayed.map((ticket) => ticket.startedAgainAs)).toEqual(keys);
    return keys;
  };
  const stopped = [file(1, 'a'), move(2, 'a', 'stopped')];
  expect(again([...stopped, file(3, 'b', { title: 'a' })])).toEqual(['K-b', undefined]);
  expect(again([...stopped, file(3, 'b')])).toEqual([undefined, undefined]);
  // An id that exists is not filed again, so the one ticket stays stopped and refers to nothing.
  expect(again([...stopped, file(3, 'a')])).toEqual([undefined]);
});

test('an agent is engaged from its first run after the work of the project began', () => {
  // Work begins with the first move at 100, not with the filing at 50. Nobody is assigned, so the
  // start of the run alone decides: 99 is too early, and 100 just counts.
  const opened = [file(50, 'a'), move(100, 'a', 'in-progress')];
  const engaged = (...events: OfficeEvent[]) => live([...opened, ...events]).agents.kai?.engaged;
  expect(engaged(start(99, 'kai', '/p'))).toBeUndefined();
  expect(engaged(start(100, 'kai', '/p'))).toBe('/p');
  expect(engaged(start(100, 'kai', '/p'), move(101, 'a', 'done'))).toBeUndefined();
});

test('a replay jumps back and forth, and shows each time as the whole log tells it', () => {
  const ids = ['a', 'b', 'c', 'd'];
  const steps: ((ts: number, id: string) => OfficeEvent)[] = [
    (ts, id) => move(ts, id, 'stopped'),
    (ts, id) => file(ts, `${id}${ts}`, { title: id }),
    (ts, id) => move(ts, id, 'in-progress', { assignee: 'kai' }),
    (ts) => start(ts, 'kai', '/p'),
    (ts, id) => event('inbox.decided', { ts, itemId: id, decision: 'applied', ok: true }),
    (ts) => say(ts, 'user', 'all'),
  ];
  const log = ids.map((id, ts) => file(ts, id));
  // Enough events for several kept offices.
  for (let ts = log.length; ts < 12_000; ts++) {
    // `(ts * 7) % 6` equals `ts % 6`, and a 1, which would file a ticket, becomes a message
    // instead. Tickets are filed only at multiples of 97, such as "d97" with the title "d", so
    // their list stays short while the log grows long.
    const step = steps[ts % 97 === 0 ? 1 : (ts * 7) % 6 === 1 ? 5 : (ts * 7) % 6];
    log.push(step!(ts, ids[(ts * 3) % 4]!));
  }
  const at = createReplay(roster);
  // Offices are kept after 5,000 and 10,000 events, and the event at time t is number t + 1. So
  // 5002 goes on from the first kept office, 5003 adds one event to the previous answer, 4999 is a
  // kept office itself, 200 and -1 go back to the start, and 12,500 lies beyond the end.
  const times = [11_000, 5002, 5003, 4999, 12_500, 200, 11_001, -1];
  const shown = times.map((time) => at(log, time));
  log.push(move(12_000, 'a', 'done'));
  shown.push(at(log, 12_000));
  for (const [index, time] of [...times, 12_000].entries()) {
    // The office at 12,500 was taken before the log got its event at 12,000, which the cursor
    // alone would let in.
    const whole = log.slice(0, time === 12_500 ? 12_000 : undefined);
    // Spreading reads the long lists for the first time, after all jumps and the added event, so a
    // jump that disturbed an earlier answer shows up here.
    expect({ ...shown[index] }, `at ${time}`).toEqual(deriveOffice(roster, whole, time));
  }
});
