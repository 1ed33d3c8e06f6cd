/*
 * Pins down who may take a new ticket and what is sent for it. The helpers lay a few changes over
 * an empty draft and pass it to `choicesFor` with the example company and roster, so each test
 * states only what differs from the default. The last table carries the result on into
 * `newTicketOf`.
 */
import { expect, test } from 'vitest';
import { exampleCompany, exampleRoster, NOTES, TIDEBOOK } from '../testing/exampleLog';
import { choicesFor, emptyDraft, newTicketOf, type TicketDraft } from './newTicket';

const company = exampleCompany(0);
const draftOf = (changes: Partial<TicketDraft>) => ({ ...emptyDraft(TIDEBOOK), ...changes });
const choices = (changes: Partial<TicketDraft>, grants = company.grants) =>
  choicesFor(draftOf(changes), { ...company, grants }, exampleRoster);
const routeOf = (...args: Parameters<typeof choices>) =>
  choices(...args).route.map(({ agent, role }) => `${agent.name} ${role}`);

test('the route shows who takes the ticket first', () => {
  expect(routeOf({})).toEqual(['Maya plans it', 'Deniz hands it out']);
  expect(routeOf({ projectId: NOTES })).toEqual(['Mira does it — the report comes to you']);
  // With triage off in every grant the planning step drops out, so the route begins with Deniz.
  const untriaged = company.grants.map((grant) => ({
    ...grant,
    process: { triage: false, reviewers: 1, qa: true },
  }));
  expect(routeOf({}, untriaged)).toEqual(['Deniz hands it out']);
});

test('whoever builds it does not review it', () => {
  // Kai is dropped from the reviewers as the chosen builder, so the pick of Kai no longer matches
  // anyone and is emptied.
  const { reviewers, reviewer } = choices({ builder: 'kai', reviewer: 'kai' });
  expect(reviewers.map(({ id }) => id)).not.toContain('kai');
  expect(reviewer, 'the team decides again').toBe('');
});

test('nobody can take a ticket of a project that has no team, or is no longer granted', () => {
  expect(choices({ projectId: '/gone' }).problem).toBe(
    'This project has no team yet — staff it first.',
  );
  // This team is not empty, but it leaves nobody in the room who can do the work, and that decides
  // the message.
  const empty = company.grants.map((grant) => ({ ...grant, team: ['selin'] }));
  expect(choices({ projectId: NOTES }, empty).problem).toBe(
    'Nobody works in this room yet — hire someone for it first.',
  );
});

test.each<[string, Partial<TicketDraft>, object]>([
  ['only what was chosen', { tester: 'none' }, { picked: { tester: 'none' }, typed: 'Please' }],
  ['a builder', { builder: 'kai' }, { prefer: ['kai'], typed: 'Please' }],
  ['the first one of a room', { projectId: NOTES }, { prefer: ['mira'], typed: 'Please' }],
  ['nothing typed', { description: '' }, {}],
])('a new ticket names %s', (_name, changes, extra) => {
  const draft = draftOf({ title: ' Sort the list ', description: 'Please', ...changes });
  // Apart from its spaces the title equals what was filled in before, so only "Please" is expected
  // under `typed`.
  const before = { title: 'Sort the list', description: '' };
  expect(newTicketOf(draft, choicesFor(draft, company, exampleRoster), before)).toEqual({
    projectId: draft.projectId,
    title: 'Sort the list',
    description: draft.description,
    urgent: false,
    ...extra,
  });
});
