/*
 * Tests errands from the outside: requests go in through the IPC calls, a function given as says
 * plays the model, and the checks look at written events, log records and the tasks the model was
 * given. Where a run has to stay open, says returns a promise that the test settles itself or that
 * only an abort ends. One test calls doActions directly, to compare many actions with their
 * outcomes in a table.
 */
import { IPC, type OfficeEvent, type ProjectGrant, type StaffAgent } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { ASSISTANT, GARDEN, person, startErrandCompany } from '../../test/errandCompany';
import { doActions } from '../actions';
import { fileTickets } from '../acts/fileTickets';
import type { AgentAction } from '../askAgent';
import type { CompanyLog } from '../companyLog';
import { recordAs } from '../records';

const kinds = (events: readonly OfficeEvent[]) => events.map(({ kind }) => kind);
/**
 * The tests expect deniz to act as the lead and the others as plain members.
 */
const TEAM = ['deniz', 'arda', 'lena', 'ines'];
const garden = { ...GARDEN, team: TEAM };
/**
 * Has its own path, so a test can tell from the folder of a run which project was meant.
 */
const shop: ProjectGrant = { ...GARDEN, projectId: '/code/shop', path: '/code/shop', name: 'Shop' };
/**
 * tryAction treats this project as the one that has reached its daily limit.
 */
const poor: ProjectGrant = { ...shop, projectId: '/code/poor', name: 'Poor', team: ['lena'] };
const staff = TEAM.map((id) => person(id));
const roster = [ASSISTANT, ...staff];

test('a message shows at once, is answered by a run, and the talk lasts until the user ends it', async () => {
  const { invoke, written, event, quiet, log, tasks } = startErrandCompany({
    ...{ roster, grants: [garden] },
    says: () => ({ reply: 'Nothing is stuck.' }),
  });
  // The blanks around the text are on purpose: the brief must hold it trimmed, right after "User:
  // ".
  const sent = { to: 'arda', body: ' Is anything stuck? ', projectId: garden.projectId };
  expect(await invoke(IPC.hq.chat, sent)).toEqual({ success: true });
  // Checked before quiet(), because the message has to be there before any run begins.
  expect(kinds(written())).toEqual(['crew.message']);
  await quiet();
  const first = written().slice(0, 4);
  expect(kinds(first)).toEqual(['crew.message', 'run.started', 'run.phase', 'crew.message']);
  expect(first[3]).toMatchObject({
    message: { from: 'arda', to: 'user', kind: 'answer', body: 'Nothing is stuck.' },
  });
  expect(tasks[0]?.brief).toContain('User: Is anything stuck?');
  expect(log().office().agents.arda?.talking?.text).toBe('Nothing is stuck.');

  await invoke(IPC.hq.endChat, 'arda');
  await event('chat.closed');
  // Ending a talk that is already over must write nothing, so the count stays the same.
  const { length } = written();
  await invoke(IPC.hq.endChat, 'arda');
  expect(written()).toHaveLength(length);
});

test('someone at work answers beside the work, whose run stays as it is', async () => {
  // Takes the resolver of the first run once says is called. Until the test calls it, ines is at
  // work.
  let finish = (_: object) => {};
  const { invoke, written, event, log, tasks, quiet } = startErrandCompany({
    ...{ roster, grants: [garden] },
    says: ({ isAside }) =>
      isAside ? { reply: 'Half way.' } : new Promise((resolve) => (finish = resolve)),
  });
  await invoke(IPC.hq.runAgent, { agentId: 'ines', projectId: garden.projectId });
  const { runId } = await event('run.started');
  await invoke(IPC.hq.chat, { to: 'ines', body: 'How far are you?' });
  // The first run is still open, so the test polls for the two messages, the question and its
  // answer.
  await expect
    .poll(() => kinds(written()).filter((kind) => kind === 'crew.message').length)
    .toBe(2);
  // Run id and phase still belong to the first run. The answer beside it must not replace them.
  expect(log().office().agents.ines).toMatchObject({ runId, phase: 'waking' });
  // The order is that of the starts: first the normal run, then the one beside it.
  expect(tasks.map(({ isAside }) => isAside)).toEqual([undefined, true]);
  finish({ reply: 'All links work.' });
  expect((await event('inbox.added')).item).toMatchObject({ kind: 'report', agentId: 'ines' });
  await quiet();
});

test('who answers: the person, the one who is named to all, else the assistant, and the lead about a ticket', async () => {
  const { invoke, tasks, quiet, log } = startErrandCompany({ roster, grants: [garden] });
  const { projectId } = garden;
  const { news, records } = fileTickets(log(), [{ projectId, title: 'Sort', description: '' }]);
  // fileTickets only returns its events and records. The ticket exists once they are written.
  log().write([...news, { kind: 'run.usage', agentId: 'arda', tokens: 1 }], records);
  const ticketId = log().office().tickets[0]?.ref.id;
  for (const message of [
    { to: 'lena', body: 'Hello' },
    { to: 'all', body: 'Hello @arda and @lena' },
    { to: 'all', body: 'Hello' },
    { to: '', body: 'Why did it stop?', ticketId },
  ]) {
    expect(await invoke(IPC.hq.chat, message)).toEqual({ success: true });
    await quiet();
  }
  // Traced in order: lena is addressed herself, arda is the first of two names in a message to
  // all, ada is the assistant when nobody is named, and deniz leads the project of the ticket.
  expect(tasks.map(({ agent }) => agent.id)).toEqual(['lena', 'arda', 'ada', 'deniz']);
  expect(tasks[3]?.brief).toContain('T-1 "Sort"');
  const answers = await invoke(IPC.hq.chat, { to: 'nobody', body: 'Hello' });
  expect(answers).toMatchObject({ success: false });
});

test('the lead starts a stopped ticket again when the user wants it', async () => {
  const { invoke, quiet, log, tasks } = startErrandCompany({
    ...{ roster, grants: [garden, shop] },
    says: () => ({ reply: 'It goes on.', actions: [{ type: 'start_again', ticket: 'T-1' }] }),
  });
  // The context is there to be found again in the record of T-2, which shows that a new start
  // takes the whole order along.
  const order = {
    projectId: garden.projectId,
    title: 'Sort',
    description: 'By name',
    context: 'x',
  };
  const { news, records } = fileTickets(log(), [order]);
  const stopped = { kind: 'ticket.moved', stage: 'stopped', actor: 'system' } as const;
  // Filing and stopping go into one write, so the ticket is already stopped when the question
  // about it comes. The answer names it T-1, while its id is hq#T-1.
  log().write([...news, { ...stopped, ticketId: 'hq#T-1', note: 'Too hard' }], records);
  await invoke(IPC.hq.chat, { to: '', body: 'Try again', ticketId: 'hq#T-1' });
  await quiet();
  expect(tasks[0]?.brief).toContain('moved it to stopped: Too hard');
  const [first, second] = log().office().tickets;
  // The old ticket stays and points to its successor, which carries the same title.
  expect([first?.startedAgainAs, second?.ref.title]).toEqual(['T-2', 'Sort']);
  expect(log().record('ticket:hq#T-2')).toMatchObject({ context: 'x' });

  // No project is sent along here. The name in the text alone must lead to the project and its
  // folder.
  await invoke(IPC.hq.chat, { to: 'ada', body: 'How is @Shop doing?' });
  await quiet();
  expect(tasks[1]).toMatchObject({ projectId: shop.projectId, folder: shop.path });
});

test('a second message before the answer is answered together with the first', async () => {
  const { invoke, tasks, quiet, written } = startErrandCompany({
    ...{ roster, grants: [garden] },
    // The first run answers nothing and ends only when it is aborted. The id of a reply contains
    // the newest message, so the second message makes new work of it.
    says: ({ brief, signal }) =>
      brief.includes('And Garden?')
        ? { reply: 'Both are fine.' }
        : new Promise((_, reject) => signal.addEventListener('abort', reject)),
  });
  await invoke(IPC.hq.chat, { to: 'ada', body: 'How is Shop?' });
  // Without this wait both messages could arrive before a run begins, and nothing would be
  // aborted.
  await expect.poll(() => tasks.length).toBe(1);
  await invoke(IPC.hq.chat, { to: 'ada', body: 'And Garden?' });
  await quiet();
  const bodies = written().flatMap((one) => (one.kind === 'crew.message' ? one.message.body : []));
  // Exactly three messages: the aborted run must not leave an excuse of its own, which is why
  // errandRoad throws the error on when the signal is aborted.
  expect(bodies).toEqual(['How is Shop?', 'And Garden?', 'Both are fine.']);
});

/** What comes of an action, by its first event, or why nothing does. */
function tryAction(
  log: CompanyLog,
  agent: StaffAgent,
  action: AgentAction,
  asker: { readonly projectId?: string; readonly isAsked?: boolean } = {},
): string {
  const model = { id: 'm', label: 'M' };
  const means = {
    connected: [{ providerId: 'p', providerLabel: 'P', model }],
    isProjectSpent: (projectId: string) => projectId === poor.projectId,
  };
  // The asker comes last, so a case counts as asked by the user unless it says isAsked: false.
  const done = doActions(log, { agent, isAsked: true, ...asker }, [action], means);
  // A refusal goes before any event, so a case expecting an event also shows that nothing was
  // refused.
  return done.refused[0] ?? done.news?.[0]?.kind ?? 'nothing';
}

test('an action in an answer is checked as if a stranger had asked for it', () => {
  // The same id and name as shop, but read only, so the name "Shop" leads to a project where no
  // ticket may be opened.
  const reading = { ...shop, scope: 'read' as const, team: ['lena'] };
  const { log } = startErrandCompany({ roster, grants: [garden, reading, poor] });
  const [lead, arda] = [person('deniz'), person('arda')];
  const here = { projectId: garden.projectId };
  const ticket = { type: 'open_ticket', title: 'Sort', text: 'By name' };
  const schedule = { type: 'add_schedule', person: 'arda', text: 'Look' };
  // Each row holds who acts, the action, the expected outcome and, where needed, the asker. The
  // type "constructor" is a name that plain objects inherit, so a careless table lookup would find
  // something. Allowing a rule asks the user through the inbox, while denying takes effect at
  // once. "0 0 31 2 *" means 31 February, which never comes.
  const cases: readonly (readonly [StaffAgent, AgentAction, string, object?])[] = [
    [arda, ticket, 'ticket.created', here],
    [arda, { ...ticket, project: 'Shop' }, 'open ticket: arda works elsewhere', here],
    [ASSISTANT, { ...ticket, project: 'Shop' }, 'open ticket: Shop may only be read'],
    [
      ASSISTANT,
      { ...ticket, project: 'poor' },
      'open ticket: Poor has reached its daily spending limit',
    ],
    [ASSISTANT, { ...ticket, project: '/etc' }, 'open ticket: there is no such project'],
    [arda, { type: 'hire', role: 'qa' }, 'hire: arda may not do this here', here],
    [lead, { type: 'constructor' }, 'constructor: deniz may not do this here', here],
    [ASSISTANT, { type: 'hire', role: 'qa', project: 'Garden' }, 'inbox.added'],
    [ASSISTANT, { type: 'set_rule', rule: 'hire', to: 'allow' }, 'inbox.added'],
    [ASSISTANT, { type: 'set_rule', rule: 'hire', to: 'deny' }, 'duties.changed'],
    [
      ASSISTANT,
      { type: 'set_rule', rule: 'hire', to: 'deny' },
      'set rule: ada may not do this here',
      { isAsked: false },
    ],
    [ASSISTANT, { type: 'open_room', name: 'News' }, 'room.opened'],
    [
      ASSISTANT,
      { type: 'open_room', name: 'News' },
      'open room: the user has not asked for it',
      { isAsked: false },
    ],
    [ASSISTANT, { ...schedule, spec: '0 9 * * 1' }, 'inbox.added'],
    [
      ASSISTANT,
      { ...schedule, spec: '* * * * *' },
      'add schedule: nobody can be called more often than every 15 minutes',
    ],
    [ASSISTANT, { ...schedule, spec: '0 0 31 2 *' }, 'add schedule: "0 0 31 2 *" is no schedule'],
    [ASSISTANT, { type: 'call_when', person: 'lena', event: 'test-failed' }, 'inbox.added'],
    [
      ASSISTANT,
      { type: 'call_when', person: 'lena', event: 'payday' },
      'call when: "payday" is nothing that the company hears of',
    ],
    [ASSISTANT, { type: 'let_go', person: 'ada' }, 'let go: nobody of this name can be let go'],
  ];
  const outcomes = cases.map(([agent, action, , asker]) => tryAction(log(), agent, action, asker));
  expect(outcomes).toEqual(cases.map(([, , expected]) => expected));
  // doActions only returns what should be written. The log stays empty, so no case depends on the
  // one before.
  expect(log().lastSeq()).toBe(0);
});

test('a person whose wish is refused hears why, and the user reads what was not done', async () => {
  const { invoke, quiet, event, tasks } = startErrandCompany({
    ...{ roster, grants: [garden] },
    // The reply claims a hire that arda may not make, so the claim must not reach the user
    // uncorrected.
    says: () => ({ reply: 'I have hired someone.', actions: [{ type: 'hire', role: 'qa' }] }),
  });
  await invoke(IPC.hq.chat, { to: 'arda', body: 'Hire a tester' });
  await quiet();
  const check = tasks[0]?.check;
  const answer = { reply: '', actions: [{ type: 'hire', role: 'qa' }] };
  // The same wrong answer is objected to once and then accepted, so a stubborn model cannot keep
  // the run going forever.
  expect([check?.(answer), check?.(answer)]).toEqual([
    expect.stringContaining('arda may not do this here'),
    undefined,
  ]);
  expect((await event('crew.message')).message.body).toContain('Not done:');
});

test('the user gets an answer also when nobody can give one, and other work waits for another day', async () => {
  // Read anew through the function at each call, so the test can lift the limit halfway.
  let isSpent = true;
  const { invoke, quiet, event, log, tasks } = startErrandCompany({
    ...{ roster, grants: [garden], isSpent: () => isSpent },
    says: () => Promise.reject(new Error('No model is connected.')),
  });
  const ask = async () => {
    await invoke(IPC.hq.chat, { to: 'ada', body: 'Hello' });
    await quiet();
    return (await event('crew.message')).message.body;
  };
  expect(await ask()).toContain('The company has reached its daily spending limit');
  await invoke(IPC.hq.runAgent, { agentId: 'ines', projectId: garden.projectId });
  // Nothing happens that could be awaited, so a short wait has to show that no run begins. The
  // errand keeps its record and stays due.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect([tasks.length, log().names('errand:')]).toEqual([0, ['errand:run-ines']]);
  isSpent = false;
  // Takes the waiting errand away, or it would run too once the limit is lifted.
  log().write([], recordAs('errand:run-ines', undefined));
  // Now a run does begin and fails, and its error becomes the answer.
  expect(await ask()).toBe('I cannot answer now: No model is connected.');
});
