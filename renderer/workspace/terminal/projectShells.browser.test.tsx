/*
 * Runs a project's shell store against a fake host and localStorage. Tests that need the host go
 * through start(), which installs the fake, creates and connects the store, and waits until it is
 * ready. After that they emit host events by hand and compare the snapshot. A stored list has to
 * be written before the store is created, because it is loaded at that moment.
 */
import { afterEach, expect, test } from 'vitest';
import { type FakeAnswers, installFakeBridge } from '../../app/testing/fakeBridge';
import { createProjectShells } from './projectShells';
import { hashString36, storageKeyOf, terminalSeqOf } from './shellList';
import { applyWaiting } from './useWaitingTerminals';

const GARDEN = '/code/garden';
const KEY = storageKeyOf(GARDEN);
afterEach(() => localStorage.clear());

const shell = (id: string, more: object = {}) => ({
  id,
  title: id,
  cwd: GARDEN,
  createdAt: 1,
  ...more,
});
const store = (record: object) => localStorage.setItem(KEY, JSON.stringify(record));
const stored = () => JSON.parse(localStorage.getItem(KEY) ?? '{}');

async function start(answers: FakeAnswers = {}) {
  // The fake has to be in place before connect(), which subscribes to the host's events on the
  // spot.
  const host = installFakeBridge({ 'terminal.list': [], ...answers });
  const shells = createProjectShells(GARDEN);
  const stop = shells.connect();
  await expect.poll(() => shells.snapshot().ready).toBe(true);
  const titles = () => shells.snapshot().sessions.map(({ title }) => title);
  return { host, shells, stop, titles };
}

test('an id contains the project and a number', () => {
  expect(hashString36('abc')).toBe('3772q3');
  // Ids without a number of their own count as 0.
  expect(['term-3772q3-12-x8f2a', 'term:panel', 'other'].map(terminalSeqOf)).toEqual([12, 0, 0]);
});

test('stored shells that cannot be read are left out, the others stay', () => {
  // The selected entry is one of those left out, so the selection falls back to null.
  store({ sessions: [shell('term-a-7-x'), { id: 'broken' }, 3], activeId: 'broken', seq: 2 });
  const { sessions, activeId } = createProjectShells(GARDEN).snapshot();
  expect([sessions, activeId]).toEqual([[shell('term-a-7-x')], null]);
  localStorage.setItem(KEY, '{');
  expect(createProjectShells(GARDEN).snapshot().sessions).toEqual([]);
});

test('a page that has just loaded finds the shells that still run', async () => {
  store({ sessions: [shell('term-a-1-x'), shell('term-a-2-x')], activeId: 'term-a-1-x', seq: 2 });
  // The folder of 'neighbour' only begins with the same text as the project's, so it must not
  // count as inside. The panel's terminal is inside, but is left out for its id.
  const live = ['term-a-1-x', 'agent', 'term:panel', 'neighbour'].map((id) => ({
    id,
    cwd: id === 'neighbour' ? `${GARDEN}-shed` : `${GARDEN}/api`,
  }));
  const { shells, titles, host } = await start({ 'terminal.list': live });
  // 'term-a-2-x' no longer runs and still stays in the list. 'agent' was not stored, so it is
  // adopted with the next number after seq 2.
  expect(titles()).toEqual(['term-a-1-x', 'term-a-2-x', 'Terminal 3']);
  expect([...shells.snapshot().aliveIds]).toEqual(['term-a-1-x', 'agent']);

  host.emit('terminal.onRemoteCreated', { id: 'later', cwd: GARDEN });
  host.emit('terminal.onRemoteCreated', { id: 'elsewhere', cwd: '/code' });
  host.emit('terminal.onRemoteKilled', 'agent');
  expect(titles()).toEqual(['term-a-1-x', 'term-a-2-x', 'Terminal 4']);
  expect(stored()).toMatchObject({ seq: 4, activeId: 'term-a-1-x' });
});

test("a shell has its task's name as title until the user chooses one", async () => {
  const { host, shells, titles } = await start();
  const id = shells.create(`${GARDEN}/api`);
  expect(titles()).toEqual(['api 1']);
  // This title stays hidden once the user has renamed the shell, yet the latest one is remembered
  // and returns when the name is cleared.
  host.emit('terminal.onTaskTitle', { id, title: 'Mend the gate' });
  shells.rename(id, ' Gate ');
  host.emit('terminal.onTaskTitle', { id, title: 'Paint the gate' });
  expect(titles()).toEqual(['Gate']);
  shells.rename(id, '  ');
  expect(titles()).toEqual(['Paint the gate']);
});

// The next living shell after the closed one is preferred, then the nearest living one before it.
// If none is alive, the direct neighbour is taken.
test.each([
  [['1', '2', '4', '5'], '4'],
  [['1', '2', '5'], '5'],
  [['1', '2'], '2'],
  [['1'], '1'],
  [[], '4'],
])('with %j alive, the selection goes on from the third shell to %s', async (alive, next) => {
  store({ sessions: ['1', '2', '3', '4', '5'].map((id) => shell(id)), activeId: '3', seq: 5 });
  const live = [...alive, '3'].map((id) => ({ id, cwd: GARDEN }));
  const { shells, host } = await start({ 'terminal.list': live });
  shells.close('3');
  expect(shells.snapshot().activeId).toBe(next);
  expect(host.callsOf('terminal.kill')).toEqual([['3']]);
});

test("another window's changes of the list are taken over, its selection is not", async () => {
  store({ sessions: [shell('1'), shell('2')], activeId: '1', seq: 2 });
  const { shells, titles } = await start();
  store({ sessions: [shell('2'), shell('1'), shell('3')], activeId: '3', seq: 9 });
  const written = stored();
  // Browsers send this event only to the other windows, so the test has to send it itself.
  window.dispatchEvent(new StorageEvent('storage', { key: KEY }));

  expect(titles()).toEqual(['2', '1', '3']);
  expect(shells.snapshot().activeId).toBe('1');
  // Two windows that store each other's changes again would never end.
  expect(stored()).toEqual(written);
  // The other window had counted up to 9, so the next id here gets 10, although this window began
  // at 2.
  expect(shells.create()).toMatch(/^term-\w+-10-\w{5}$/);
});

test('a shell is moved before or after another one', async () => {
  store({ sessions: ['1', '2', '3'].map((id) => shell(id)), activeId: '1', seq: 3 });
  const { shells, titles } = await start();
  const drop = (dragged: string, target: string, before: boolean) => {
    shells.reorder(dragged, target, before);
    return titles().join('');
  };
  // The last drop puts a shell onto itself and leaves the order as it was.
  const seen = [drop('1', '3', false), drop('3', '2', true), drop('3', '3', true)];
  expect(seen).toEqual(['231', '321', '321']);
});

test('the command of a shell is known as long as it runs', async () => {
  const { host, shells } = await start({ 'terminal.program': 'claude', 'terminal.isBusy': true });
  const id = shells.create();
  host.emit('terminal.onBusy', { id, busy: true, command: 'make', startedAt: 5 });
  expect(shells.snapshot().running.get(id)).toEqual({ command: 'make', startedAt: 5 });
  const stops = [shells.watchBusy(), shells.watchPrograms()];
  await expect.poll(() => shells.snapshot().programs.get(id)).toBe('claude');
  // The poll only learns that the shell is busy. It must not replace the command that the event
  // had reported with an empty entry.
  expect(shells.snapshot().running.get(id)).toEqual({ command: 'make', startedAt: 5 });
  // The fake host goes on answering that the shell is busy, so a later poll would undo the event
  // below.
  for (const stop of stops) stop();
  host.emit('terminal.onBusy', { id, busy: false });
  expect(shells.snapshot().running.size).toBe(0);
});

test('the same question of a waiting shell changes nothing', () => {
  const asked = applyWaiting(new Map(), { id: '1', waiting: true, question: 'Go on?' });
  expect(asked).toEqual(new Map([['1', 'Go on?']]));
  // Being the same map, not just an equal one, is what lets a store see that nothing changed.
  expect(applyWaiting(asked, { id: '1', waiting: true, question: 'Go on?' })).toBe(asked);
  expect(applyWaiting(asked, { id: '1', waiting: false }).size).toBe(0);
});
