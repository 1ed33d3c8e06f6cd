/*
 * Runs hqActions against an example company whose host is a fake: it records the calls, and a test
 * can replace its answers. The company is started before each test. The tests then compare two
 * things, the store as getHqState gives it and the calls that reached the host, to pin what shows
 * at once, what is sent in which order, and what remains after a refusal.
 */
import { failure, type ProjectGrant, type StaffAgent } from '@brenvik/shared-types';
import { beforeEach, expect, test, vi } from 'vitest';
import { type ExampleCompany, startExampleCompany } from '../testing/exampleCompany';
import { HARBOUR, TIDEBOOK } from '../testing/exampleLog';
import { hqActions } from './hqActions';
import { getHqState, hqCall } from './hqState';

let example: ExampleCompany;
beforeEach(async () => {
  example = await startExampleCompany();
});

const grantOf = (projectId: string) =>
  getHqState().company.grants.find((grant) => grant.projectId === projectId) as ProjectGrant;
/**
 * The cast covers a find that comes up empty, so this can give undefined at run time; the removal
 * test waits for exactly that to end.
 */
const agentOf = (id: string) => getHqState().roster.find((agent) => agent.id === id) as StaffAgent;
/**
 * Ids in the order in which the host was asked, refused ones included.
 */
const savedAgents = () =>
  example.fake.callsOf('hq.saveAgent').map(([agent]) => (agent as StaffAgent).id);

// The calls are functions so that the rejecting promise is made only inside its own test. The last
// row, without a call, is what hqCall gets when there is no bridge.
test.each([
  [async () => failure('No room.'), 'No room.'],
  [async () => failure(''), 'Could not stop it'],
  [() => Promise.reject(new Error('The line is cut')), 'Could not stop it: The line is cut'],
  [undefined, 'The agents need the desktop app.'],
])('a call that fails says why (%#)', async (call, text) => {
  expect(await hqCall(call?.(), 'Could not stop it')).toBe(false);
  expect(getHqState().liveError).toBe(text);
});

test('a project gets exactly the team that was chosen for it', async () => {
  const grant = grantOf(TIDEBOOK);
  // Lena comes from another project, Arda and Ines stay, and all others leave.
  expect(await hqActions.saveGrant(grant, ['lena', 'arda', 'ines', 'selin'])).toBe(true);
  // Selin was chosen too but does not join, because withTeam passes over the assistant.
  expect(grantOf(TIDEBOOK).team).toEqual(['arda', 'ines', 'lena']);
  expect(grantOf(HARBOUR).team).toEqual(['noor']);
  expect([agentOf('lena').homeProject, agentOf('kai').homeProject]).toEqual([TIDEBOOK, undefined]);
  // Only people whose home changed are sent, in roster order; arda and ines stay and are not.
  expect(savedAgents()).toEqual(['maya', 'deniz', 'lena', 'kai']);
  expect(example.fake.calls.at(-1)?.[0]).not.toBe('hq.saveAgent');
});

test('the first person who cannot be saved ends it, and the company stays as the host has it', async () => {
  example.fake.answer('hq.saveAgent', ({ id }: StaffAgent) =>
    id === 'kai' ? failure('Kai is busy.') : { success: true },
  );
  hqActions.bindAgents(['maya', 'selin', 'kai', 'arda'], HARBOUR);
  // Read without waiting, so this is the state before the host answers. Arda comes before kai
  // because the roster's order counts, not that of the ids passed in.
  expect(grantOf(HARBOUR).team).toEqual(['lena', 'noor', 'maya', 'arda', 'kai']);
  await vi.waitFor(() => expect(grantOf(HARBOUR).team).toEqual(['lena', 'noor']));
  expect(savedAgents()).toEqual(['maya', 'arda', 'kai']);
  // One refused person keeps the whole company from being sent.
  expect(example.fake.callsOf('hq.saveCompany')).toEqual([]);
  expect(getHqState().liveError).toBe('Kai is busy.');
});

test('while a change is being saved, news from the host does not take it back', async () => {
  let save = () => {};
  example.fake.answer(
    'hq.saveCompany',
    () => new Promise((resolve) => (save = () => resolve({ success: true }))),
  );
  hqActions.renameCompany('Tides & Co');
  example.happen({ kind: 'duties.changed' });
  // Gives the event time to be handled; without this wait the next check would prove nothing.
  await new Promise((resolve) => setTimeout(resolve));
  expect(getHqState().company.name).toBe('Tides & Co');
  // What the host has then is what it made of the change.
  save();
  // The fake does not take over the new name, so the old one returning shows that the host's state
  // was read again after the save.
  await vi.waitFor(() => expect(getHqState().company.name).toBe('Brenvik HQ'));
});

test('of several people who leave, the one whom the host keeps comes back to the team', async () => {
  const { fake } = example;
  fake.answer('hq.deleteAgent', (id: string) => (id === 'kai' ? failure('') : { success: true }));
  await hqActions.removeAgents(['kai', 'arda', 'selin']);
  const [saved] = fake.callsOf('hq.saveCompany').at(-1) ?? [];
  // Kai keeps his old place between deniz and ines, since the team is worked out again from the
  // company before the removal, less those really deleted.
  expect(saved).toMatchObject({ grants: [{ team: ['maya', 'deniz', 'kai', 'ines'] }, {}, {}] });
  expect(getHqState().liveError).toBe('Could not remove them');
  await vi.waitFor(() => expect(agentOf('kai')).toBeDefined());
});

test('a new person joins their project and starts there, or the dialog stays open', async () => {
  const { fake } = example;
  const emre = { ...agentOf('taro'), id: 'emre', name: 'Emre', homeProject: HARBOUR };
  // Opened first, so that a refused hire, which leaves it open, can be told from an accepted one.
  hqActions.openWizard(true);
  fake.answer('hq.saveAgent', failure('No such model.'));
  expect(await hqActions.addAgent(emre, true)).toBe(false);
  expect(getHqState()).toMatchObject({ wizardOpen: true, liveError: 'No such model.' });

  fake.answer('hq.saveAgent', { success: true });
  expect(await hqActions.addAgent(emre, true)).toBe(true);
  expect(getHqState()).toMatchObject({ wizardOpen: false, selectedAgent: 'emre', panel: 'agent' });
  expect(grantOf(HARBOUR).team).toEqual(['lena', 'noor', 'emre']);
  // Both attempts asked for a run, but only the accepted one starts it.
  expect(fake.callsOf('hq.runAgent')).toEqual([[{ agentId: 'emre', projectId: HARBOUR }]]);
});

test.each([
  [Number.NaN, 0],
  [-3, 0],
  [7.5, 7.5],
])('a daily limit of %d dollars is stored as %d', (usd, stored) => {
  hqActions.setCompanyBudget(usd);
  expect(getHqState().company.dailyBudgetUsd).toBe(stored);
});

test('a pause that the host refuses is taken back', async () => {
  // The empty message makes hqCall use its own text, which is checked below.
  example.fake.answer('hq.setPaused', failure(''));
  hqActions.togglePauseAll();
  expect(getHqState().pausedAll).toBe(true);
  await vi.waitFor(() => expect(getHqState().pausedAll).toBe(false));
  expect(getHqState().liveError).toBe('Could not pause');
});
