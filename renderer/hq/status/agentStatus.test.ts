/*
 * Checks the sentences and choices of agentStatus.ts and workingNow against small offices built by
 * hand. The builders stack: ticket makes one part, kai puts three of them and one agent view into
 * an office, and asking adds an open question to such an office. The tables then change one
 * condition at a time, which pins the order in which blockerLine picks among several reasons that
 * hold at once.
 */
import {
  initialOfficeState,
  type OfficeAgentView,
  type OfficeState,
  type OfficeTicket,
  STARTER_TEAM,
  type TicketStage,
} from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { blockerLine, modelFitsAgent, roleIdOf, triggerLabel } from './agentStatus';
import { workingNow } from './workingNow';

const EMPTY = initialOfficeState(STARTER_TEAM);
const MODEL = { provider: 'anthropic', model: 'm1' };

/**
 * The parentId makes this a part, so blockerLine takes the ticket's own people and does not look
 * for parts below it. A field in more replaces the default whole, a nested ref included.
 */
const ticket = (key: string, more: Partial<OfficeTicket> = {}): OfficeTicket => ({
  ref: { id: `t-${key}`, key, title: key, projectId: 'p', parentId: 'whole' },
  stage: 'in-progress',
  assignee: 'kai',
  reviewRounds: 0,
  qaRounds: 0,
  history: [],
  updatedAt: 0,
  detail: {},
  ...more,
});
/**
 * Each call gives a new office with a new tickets array. That matters because agentStatus.ts
 * remembers results by object identity; an office changed in place would still get its old
 * answers.
 */
const kai = (view: Partial<OfficeAgentView>): OfficeState => ({
  ...EMPTY,
  tickets: [ticket('K-1'), ticket('K-12'), ticket('K-14')],
  agents: {
    kai: { id: 'kai', phase: 'thinking', tokens: 0, costUsd: 0, since: 0, model: MODEL, ...view },
  },
});
/**
 * By default maya asks, who does not have these tickets in hand, so the question can reach a card
 * only through the key in its title.
 */
const asking = (office: OfficeState, title: string, agentId = 'maya'): OfficeState => ({
  ...office,
  inbox: [{ id: 'inbox-q', kind: 'question', agentId, title, body: '' }],
});
/**
 * The 429 in the reason is what makes this read as a limit; the outage case below replaces it with
 * a reason that has no such word.
 */
const fallback = { from: MODEL, to: { provider: 'openai', model: 'm2' }, reason: 'HTTP 429' };
const work = { reason: 'Build K-12', detail: 'Editing tides.ts' };

// In the first case Kai's reason names K-12 and the card is K-14, so the card is queued. A paused
// Kai queues nothing and the card shows his detail. A question that names the card's key is
// checked before the queue, so K-14 waits for the user even while Kai builds K-12. K-1 must not
// match inside K-12.
test.each<[string, OfficeState, string, string | undefined]>([
  ['works on another ticket', kai(work), 'K-14', "Queued behind K-12 in Kai's lane"],
  ['works on this ticket', kai(work), 'K-12', 'Editing tides.ts'],
  ['has just begun it', kai({ reason: 'K-12', phase: 'waking' }), 'K-12', 'Waking up'],
  ['is paused', kai({ ...work, phase: 'paused' }), 'K-14', 'Editing tides.ts'],
  [
    'asked about it',
    asking(kai({ stalled: 'x' }), 'K-12 size?'),
    'K-12',
    'Waiting for your answer',
  ],
  ['asked about K-12', asking(kai({}), 'K-12 size?'), 'K-1', 'Working'],
  [
    'asked about it and went on with another ticket',
    asking(kai(work), 'K-14 size?', 'kai'),
    'K-14',
    'Waiting for your answer',
  ],
  [
    'works on it after a question about another ticket',
    asking(kai(work), 'K-14 size?', 'kai'),
    'K-12',
    'Editing tides.ts',
  ],
  [
    'stalled',
    kai({ stalled: 'no answer', fallback }),
    'K-1',
    'Stalled — no answer; retrying the turn',
  ],
  [
    'has no model',
    kai({ phase: 'failed', detail: 'Usage limit until noon', fallback }),
    'K-1',
    "No model left — connect one or change this person's model",
  ],
  ['falls back', kai({ fallback }), 'K-1', 'Claude limit reached — trying m2'],
  [
    'falls back in an outage',
    kai({ fallback: { ...fallback, reason: 'down' } }),
    'K-1',
    'Claude unavailable — trying m2',
  ],
  ['rests', kai({ phase: 'idle' }), 'K-1', undefined],
])('a card whose developer %s says so', (_case, office, key, text) => {
  const shown = office.tickets.find(({ ref }) => ref.key === key);
  expect(blockerLine(office, STARTER_TEAM, { ticket: shown })?.text).toBe(text);
});

test('a whole ticket speaks for its first open part, whose tester comes before its developer', () => {
  // Its id is the parentId that the helper gives the parts, and its own parentId is cleared, so
  // the person is looked up through the parts.
  const whole = ticket('K', { ref: { ...ticket('K').ref, id: 'whole', parentId: undefined } });
  const parts = [
    ticket('K.1', { stage: 'done', assignee: 'arda' }),
    ticket('K.2', { tester: 'ines' }),
  ];
  const at = (id: string, detail: string): OfficeAgentView => ({
    ...{ id, detail, phase: 'reading', tokens: 0, costUsd: 0, since: 0, model: MODEL },
  });
  // K.1 is done and passed over, so "old" must not appear. K.2 has ines as tester and, from the
  // helper's default, kai as assignee; the tester is asked first.
  const agents = {
    kai: at('kai', 'building'),
    ines: at('ines', 'testing'),
    arda: at('arda', 'old'),
  };
  const office = { ...EMPTY, tickets: [whole, ...parts], agents };
  expect(blockerLine(office, STARTER_TEAM, { ticket: whole })).toEqual({
    text: 'testing',
    kind: 'working',
  });
});

test.each<[TicketStage, string | undefined, string | undefined]>([
  ['stopped', 'Daily spending limit reached', 'Daily spending limit reached'],
  ['stopped', undefined, 'Stopped — needs your decision'],
  ['done', 'Merged', undefined],
])('a ticket that is %s with the note %s reads %s', (stage, note, text) => {
  const history = note ? [{ ts: 0, stage, actor: 'system', note }] : [];
  // Without an assignee there is no agent view, so only the stage and the last note can give a
  // text.
  const ended = ticket('K-1', { stage, history, assignee: undefined });
  expect(blockerLine(EMPTY, [], { ticket: ended })?.text).toBe(text);
});

// A message that begins with "Some of the office" is shown unchanged, any other gets the prefix.
// Kai is stalled here to show that the backend is checked first.
test.each([
  ['Some of the office could not be restored.', 'Some of the office could not be restored.'],
  ['it is away', 'Backend unreachable — it is away'],
])('the trouble "%s" stands before everything else', (backendError, text) =>
  expect(blockerLine(kai({ stalled: 'x' }), [], { backendError, agentId: 'kai' })).toEqual({
    text,
    kind: 'backend',
  }),
);

// An empty mcp list asks for no tools. A model that leaves its fields out passes, because only
// tools set to false or a known window that is too small can refuse it.
test.each([
  [{ tools: true }, { tools: false }, 'No tool calls through this integration'],
  [{ mcp: ['figma'] }, { tools: false }, 'No tool calls through this integration'],
  [{ mcp: [] }, { tools: false }, undefined],
  [
    { minContext: 200_000 },
    { contextWindow: 32_000 },
    'Context window 32k is below the 200k this agent needs.',
  ],
  [{ minContext: 200_000, tools: true }, {}, undefined],
])('an agent that needs %o and the model %o: %s', (requires, model, reason) => {
  const fit = modelFitsAgent(requires, model);
  expect(fit.ok ? undefined : fit.reason).toEqual(reason && expect.stringContaining(reason));
});

// A feed match that is an id in FEED_EVENTS reads as that event's label; other text is put after
// "When".
test.each([
  [{ kind: 'manual' }, 'By hand'],
  [{ kind: 'cron', spec: '0 9 * * *' }, 'Schedule · 0 9 * * *'],
  [{ kind: 'feed', match: 'test-failed' }, 'A test run fails'],
  [{ kind: 'feed', match: 'a ticket comes in' }, 'When a ticket comes in'],
  [{ kind: 'file', glob: '*.md' }, 'When *.md changes'],
  [{ kind: 'crew', from: 'deniz' }, 'Called by deniz'],
] as const)('the trigger %o reads "%s"', (trigger, label) =>
  expect(triggerLabel(trigger)).toBe(label),
);

test('lists of people are sorted by roles, and a developer of an unknown area counts as backend', () => {
  expect(STARTER_TEAM.map(roleIdOf)).toEqual([
    'pm',
    'lead',
    'backend',
    'frontend',
    'fullstack',
    'mobile',
    'devops',
    'qa',
  ]);
  // The first specialty decides, and "design" is not a developer role.
  expect(roleIdOf({ position: 'developer', specialties: ['design'] })).toBe('backend');
  expect(roleIdOf({ position: 'assistant' })).toBeNull();
});

test('whoever has several tickets is shown at work on the one of this run', () => {
  // All three tickets are open and Kai's. A reason that names K-12 picks it; one that names no
  // ticket falls back to the last in the list, K-14.
  const keyOf = (reason: string) =>
    workingNow(STARTER_TEAM, kai({ reason }), 0).map(({ ticketId }) => ticketId);
  expect([keyOf('K-12'), keyOf('Answering you')]).toEqual([['t-K-12'], ['t-K-14']]);
});
