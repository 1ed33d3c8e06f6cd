/*
 * Runs hiring, offers and lending through a whole test company instead of calling the functions
 * directly. Each test starts a company with chosen grants, roster and rules, scripts what the
 * agents answer through says, and sends orders over the same IPC channels as the app. It then
 * waits for the company to become quiet or for a certain event, and checks the news written and
 * the records left in the log.
 */
import { IPC, type StaffAgent } from '@brenvik/shared-types';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ASSISTANT, GARDEN, person, startErrandCompany } from '../../test/errandCompany';

/**
 * Well past the week for which a refused offer is held back.
 */
const MONTH_MS = 30 * 24 * 60 * 60 * 1000;

// Each row gives the assistant's mode, the company's rules and the expected result. The tighter of
// the two wins: mode "ask" still asks under a rule of "allow", and mode "edit" is held back by
// "ask" or "deny". With no rule set, the mode decides alone, so "edit" hires at once.
test.each([
  ['plan', undefined, 'refused'],
  ['ask', undefined, 'offered'],
  ['edit', undefined, 'hired'],
  ['edit', { hire: 'ask' }, 'offered'],
  ['ask', { hire: 'allow' }, 'offered'],
  ['edit', { hire: 'deny' }, 'refused'],
] as const)(
  'in mode "%s" and with the rules %j, a hire of the assistant is %s',
  async (mode, autonomy, outcome) => {
    const { invoke, quiet, written, event } = startErrandCompany({
      ...{ roster: [{ ...ASSISTANT, mode }], company: { autonomy } },
      says: () => ({ actions: [{ type: 'hire', role: 'writer', why: 'For the news' }] }),
    });
    await invoke(IPC.hq.chat, { to: 'ada', body: 'We need a writer' });
    await quiet();
    const kinds = written().map(({ kind }) => kind);
    // A hire or an inbox item shows in the news; when neither is there, the request counts as
    // refused.
    const found = kinds.includes('agent.hired')
      ? 'hired'
      : kinds.includes('inbox.added')
        ? 'offered'
        : 'refused';
    expect(found).toBe(outcome);
    // In this mode the user must also be told why nothing happened.
    if (mode === 'plan') {
      const { body } = (await event('crew.message')).message;
      expect(body).toContain('ada may only answer and plan');
    }
  },
);

test('an offer to hire is decided once, and is not made again after a no', async () => {
  const wish = { type: 'hire', role: 'qa', project: 'Garden', why: 'Nobody tests' };
  const { invoke, quiet, event, log, written } = startErrandCompany({
    ...{ grants: [GARDEN], says: () => ({ reply: 'Shall I?', actions: [wish] }) },
  });
  // Sends the same request each time, so a differing item id means that a new offer was made.
  const ask = async () => {
    await invoke(IPC.hq.chat, { to: 'ada', body: 'Find a tester' });
    await quiet();
    return (await event('inbox.added')).item;
  };
  const first = await ask();
  expect(first).toMatchObject({
    id: expect.stringMatching(/^inbox-hire-/),
    ...{ kind: 'review', title: expect.stringMatching(/^Hiring · \w+, QA engineer$/) },
    ...{ summary: 'Nobody tests', projectId: GARDEN.projectId },
  });
  expect(await invoke(IPC.hq.decide, { itemId: first.id, decision: 'declined' })).toEqual({
    success: true,
  });
  // The refusal is moments old, so makeOffer answers undefined and the first item is still the one
  // found.
  expect((await ask()).id).toBe(first.id);

  // Registered before the clock is moved, so the real time comes back even if a later check fails.
  onTestFinished(() => void vi.useRealTimers());
  vi.setSystemTime(Date.now() + MONTH_MS);
  const { id: itemId } = await ask();
  expect(itemId).not.toBe(first.id);
  const decision = { itemId, decision: 'applied' as const };
  expect(await invoke(IPC.hq.decide, decision)).toEqual({ success: true });
  // The first yes cleared the stored offer, so the same decision cannot hire a second person. The
  // count of hires at the end confirms it.
  expect(await invoke(IPC.hq.decide, decision)).toMatchObject({ success: false });
  const tester = log().record('roster')?.at(-1);
  expect(tester).toMatchObject({ position: 'qa', homeProject: GARDEN.projectId });
  // The hire also puts the new person on the team of their home project.
  expect(log().record('company')?.grants[0]?.team).toEqual([tester?.id]);
  expect(written().filter(({ kind }) => kind === 'agent.hired')).toHaveLength(1);
});

test('a rule is loosened only by a yes of the user', async () => {
  const { invoke, event, quiet, log } = startErrandCompany({
    says: () => ({ actions: [{ type: 'set_rule', rule: 'openRooms', to: 'allow' }] }),
  });
  await invoke(IPC.hq.chat, { to: 'ada', body: 'Open rooms as you like' });
  await quiet();
  // The agent asked for the looser rule, but that alone must leave the record untouched.
  expect(log().record('company')?.autonomy).toBeUndefined();
  const { id: itemId, kind } = (await event('inbox.added')).item;
  expect(kind).toBe('question');
  await invoke(IPC.hq.answer, { itemId, text: 'Yes, please' });
  // Only the agreed rule appears; the others are not filled in with defaults.
  expect(log().record('company')?.autonomy).toEqual({ openRooms: 'allow' });
});

// The person in the lounge fits the wish for a tester, so that place is filled by moving them and
// not by a hire.
test('the lead of a new project says whom it needs, and who is free in the lounge comes first', async () => {
  const free = person('ines');
  const { invoke, quiet, log, written, tasks } = startErrandCompany({
    ...{ grants: [GARDEN], roster: [ASSISTANT, free] },
    says: () => ({
      reply: 'A small web app.',
      actions: [
        { type: 'need', role: 'developer', focus: 'frontend-mobile', knows: 'The app is in src.' },
        { type: 'need', role: 'qa' },
        { type: 'need', role: 'writer' },
      ],
    }),
  });
  const { projectId } = GARDEN;
  // An empty list of people leaves it to the project's needs, so a lead is hired first and then
  // asked.
  expect(await invoke(IPC.hq.staffNow, { projectId, people: [] })).toEqual({ success: true });
  await quiet();
  const team = log().record('company')?.grants[0]?.team ?? [];
  const find = (id: string) =>
    log()
      .record('roster')
      ?.find((agent) => agent.id === id);
  // The order is that of joining: the lead, then the needs in the order they were named. The title
  // "iOS engineer" comes from the developer's track, not from the role.
  expect(team.map((id) => find(id)?.role)).toEqual(['Team lead', 'iOS engineer', 'QA engineer']);
  expect(team[2]).toBe('ines');
  expect(tasks[0]?.agent.role).toBe('Team lead');
  expect(find(team[1] ?? '')).toMatchObject({
    ...{ knowledge: 'The app is in src.', homeProject: projectId, focus: 'frontend-mobile' },
    model: { model: 'm-balanced' },
  });
  // Three people joined but only two were hired, the lead and the developer. Both hires are
  // credited to the assistant.
  const hires = written().flatMap((one) => (one.kind === 'agent.hired' ? one.by : []));
  expect(hires).toEqual(['ada', 'ada']);
});

test('a room gets a specialist for a line of work that no role has', async () => {
  const { invoke, log } = startErrandCompany({ grants: [GARDEN], roster: [ASSISTANT] });
  // The role "specialist" is looked up as the custom role, which takes its title from the skill,
  // so "translation" becomes "Translation". An editor has a role and a title of its own.
  const people = [{ role: 'specialist', skill: 'translation' }, { role: 'editor' }];
  const order = { projectId: GARDEN.projectId, people };
  expect(await invoke(IPC.hq.staffNow, order)).toEqual({ success: true });
  // Leaves out the assistant, who is first on the roster.
  const staff = log().record('roster')?.slice(1);
  expect(staff).toMatchObject([{ role: 'Translation', skill: 'translation' }, { role: 'Editor' }]);
});

test('someone from the lounge is lent for one ticket, gets a desk, and goes back', async () => {
  const { invoke, log, event, written } = startErrandCompany({
    ...{ grants: [GARDEN], roster: [ASSISTANT, person('kai')] },
  });
  const order = {
    by: 'user',
    agent: 'kai',
    project: GARDEN.projectId,
    task: 'Mend the gate\nIt squeaks',
  } as const;
  expect(await invoke(IPC.hq.dispatch, order)).toEqual({ success: true });
  // The same order again is refused, and the exact list of news below shows that it wrote nothing.
  expect(await invoke(IPC.hq.dispatch, order)).toMatchObject({ success: false });
  // The change of desks is expected because the project has no visitor desk to spare for the
  // newcomer.
  expect(written().map(({ kind }) => kind)).toEqual([
    'staff.dispatched',
    'desks.changed',
    'ticket.created',
  ]);
  const [ticket] = log().office().tickets;
  // Only the first line of the task becomes the title.
  expect(ticket?.ref.title).toBe('Mend the gate');
  expect(log().record(`ticket:${ticket?.ref.id}`)).toMatchObject({ direct: 'kai' });
  expect(log().office().agents.kai?.visiting).toBe(GARDEN.projectId);
  // Closing the ticket removes the one thing that held the visitor, so returnRoad sends them back
  // without any further order.
  log().write([
    { kind: 'ticket.moved', ticketId: ticket?.ref.id ?? '', stage: 'done', actor: 'user' },
  ]);
  await event('staff.returned');
  expect(log().office().agents.kai?.visiting).toBeUndefined();
});

test('a new project gets its team at once when the company may do that by itself', async () => {
  // Staffing may go ahead by itself, while schedules are denied, so the inbox is expected to stay
  // empty.
  const company = { autonomy: { staffNewProjects: 'allow', schedule: 'deny' } };
  const { log, written, quiet } = startErrandCompany({
    ...{ grants: [GARDEN], company },
    says: () => ({ actions: [{ type: 'need', role: 'developer' }] }),
  });
  // The lead and the developer the lead asked for.
  await expect.poll(() => log().record('company')?.grants[0]?.team.length).toBe(2);
  await quiet();
  expect(written().filter(({ kind }) => kind === 'inbox.added')).toEqual([]);
});

test('the company offers by itself what a project lacks, each once', async () => {
  const old = { ...GARDEN, grantedAt: 1 };
  const staffed = { ...old, projectId: '/code/shop', name: 'Shop', team: ['deniz', 'ines'] };
  const team: readonly StaffAgent[] = [person('deniz'), person('ines')];
  const { written, invoke, log } = startErrandCompany({
    ...{ grants: [old, staffed], roster: [ASSISTANT, ...team] },
  });
  const offers = () => written().flatMap((one) => (one.kind === 'inbox.added' ? one.item : []));
  await expect.poll(() => offers().length).toBe(2);
  // The project without a team is offered one, and the project that has a team is offered duties.
  expect(offers().map(({ title }) => title)).toEqual(['Staffing · Garden', 'Duties · Shop']);
  expect(offers()[1]?.body).toContain('- Look the app over for bugs: when the app changes');
  await invoke(IPC.hq.decide, { itemId: offers()[1]?.id ?? '', decision: 'applied' });
  expect(log().record('company')?.grants[1]?.duties).toMatchObject([
    { kind: 'inspect' },
    { kind: 'research' },
  ]);
  // Agreeing to the duties must not bring up a further offer.
  expect(offers()).toHaveLength(2);
});
