/*
 * Drives the page's store through a fake bridge and checks the state it ends up with. `hostWith`
 * builds a host around a growing log, resets the store and connects. A test then emits events or
 * log positions, or replaces the host's answer to control when it arrives, and reads the result
 * through `getHqState`. The token count shows whether the office has taken each turn once, while
 * the held sequence numbers show which events are listed and in what order. The store and the
 * connection live in their modules and carry over from test to test.
 */
import type { HqSnapshot, OfficeEvent } from '@brenvik/shared-types';
import { deriveOffice } from '@brenvik/shared-types';
import { afterEach, expect, test, vi } from 'vitest';
import { type FakeBridge, installFakeBridge } from '../../app/testing/fakeBridge';
import { exampleRoster } from '../testing/exampleLog';
import { connectHq } from './connection';
import { hqActions } from './hqActions';
import { getHqState, initialHqState, setHq } from './hqState';

/**
 * A turn's time is this plus its number, so after rebasing the two are equal: turn 5 has `ts`
 * 1,000,005 and becomes 5.
 */
const ORIGIN = 1_000_000;
const HELD = 3000;

// `settled` waits for a real timer, so fake timers left on by a failed test would block the tests
// after it.
afterEach(() => {
  vi.useRealTimers();
});

/** Each turn costs one token, so the tokens tell how many of them the office contains. */
const turn = (seq: number, ts = ORIGIN + seq): OfficeEvent => ({
  kind: 'run.usage',
  agentId: 'kai',
  tokens: 1,
  runId: 'r1',
  seq,
  ts,
});
const turns = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_none, index) => turn(from + index));

/** A host whose log has so many turns, and the page connected to it. */
async function hostWith(count: number) {
  // Both answers below read this same array, so a test that pushes to it changes what the host
  // says next without the page hearing of it.
  const log = turns(1, count);
  // The office is derived from the whole log, but only the last 3000 events are sent. With 3800
  // turns, `oldestSeq` is 801 and the token count is still 3800.
  const getState = (): HqSnapshot => {
    const rebased = log.map((event) => ({ ...event, ts: event.ts - ORIGIN }));
    return {
      origin: ORIGIN,
      agents: exampleRoster,
      events: log.slice(-HELD),
      office: deriveOffice(exampleRoster, rebased, Number.MAX_SAFE_INTEGER),
      lastSeq: log.length,
      oldestSeq: Math.max(log.length - HELD, 0) + 1,
      paused: false,
    };
  };
  // Event n sits at index n - 1, so slicing from `seq` starts with the event after it: (100, 1000)
  // gives 101 to 1100.
  const fake = installFakeBridge({
    'hq.getState': getState,
    'hq.eventsSince': (seq: number, limit: number) => ({ events: log.slice(seq, seq + limit) }),
  });
  setHq(initialHqState());
  await connectHq();
  return { log, getState, fake };
}
const tokens = () => getHqState().office.agents.kai?.tokens;
const held = () => getHqState().events.map(({ seq }) => seq);
const asked = (fake: FakeBridge) => fake.callsOf('hq.eventsSince');
/**
 * A timer fires only after the promise callbacks already queued, and those they queue in turn,
 * have run.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test('a host that does not answer is asked again after 2, 4, 8, 16 and then each 30 seconds', async () => {
  vi.useFakeTimers();
  const fake = installFakeBridge({ 'hq.getState': { backendError: 'no disk', agents: [] } });
  const times: number[] = [];
  fake.answer('hq.getState', () => {
    times.push(Date.now());
    return { backendError: 'no disk' };
  });
  await connectHq();
  // Requests fall at 0, 2, 6, 14, 30, 60 and 90 seconds. The next is due at 120, which the later
  // advance to 130 reaches.
  await vi.advanceTimersByTimeAsync(100_000);
  const waits = times.slice(1).map((time, index) => (time - (times[index] ?? 0)) / 1000);
  expect(waits).toEqual([2, 4, 8, 16, 30, 30]);
  expect(getHqState()).toMatchObject({
    loaded: false,
    liveError: 'Could not reach the agents (no disk) — trying again.',
  });

  fake.answer('hq.getState', { agents: [], events: [], paused: false });
  await vi.advanceTimersByTimeAsync(30_000);
  expect(getHqState()).toMatchObject({ loaded: true, liveError: null, backendError: null });
});

test('an event that comes twice counts once, and a late one is listed at its time', async () => {
  const { fake } = await hostWith(10);
  // Its rebased time is 5, the same as that of event 5, so it is listed right after that one
  // despite its higher number.
  const late = turn(12, ORIGIN + 5);
  fake.emit('hq.onEvent', [turn(11), late]);
  fake.emit('hq.onEvent', [turn(10), turn(11)]);
  expect(held()).toEqual([1, 2, 3, 4, 5, 12, 6, 7, 8, 9, 10, 11]);
  expect([tokens(), getHqState().lastSeq]).toEqual([12, 12]);
});

test('the office is complete, however the answers of the host and its events cross each other', async () => {
  const { log, getState, fake } = await hostWith(5);
  const hired: OfficeEvent = { ...turn(0), kind: 'agent.hired', agentId: 'kai', by: 'user' };
  let answer = (_snapshot: HqSnapshot) => {};
  fake.answer('hq.getState', () => new Promise<HqSnapshot>((resolve) => (answer = resolve)));

  // The answer has an event that has not come yet, and lacks one that has.
  log.push({ ...hired, seq: 6 }, turn(7));
  fake.emit('hq.onEvent', log.slice(5, 6));
  // This answer contains 7, which the page has not heard of, but not 8, which is pushed
  // afterwards.
  const older = getState();
  log.push(turn(8));
  fake.emit('hq.onEvent', log.slice(7, 8));
  answer(older);
  await settled();
  // The office just read already includes 7, so it must not count again. Turns 1 to 5, 7 and 8
  // make 7 tokens, as the hiring costs none.
  fake.emit('hq.onEvent', log.slice(6, 7));
  expect(tokens()).toBe(7);
  fake.emit('hq.onEvent', [turn(9)]);
  expect(tokens()).toBe(8);
});

test('somebody new is seen at work, although no event brings them into the office', async () => {
  const { log, fake } = await hostWith(1);
  const emre = { ...exampleRoster[1]!, id: 'emre' };
  const common = { agentId: 'emre', runId: 'r2', ts: ORIGIN + 9 };
  log.push({ ...common, seq: 2, kind: 'agent.hired', by: 'user' });
  log.push({ ...common, seq: 3, kind: 'run.phase', phase: 'editing' });
  // Without an office in the answer, the page keeps its own and derives only the newcomer from the
  // events it holds, so kai's token stays.
  fake.answer('hq.getState', { agents: [...exampleRoster, emre], events: [], paused: true });
  fake.emit('hq.onEvent', log.slice(1));
  await settled();
  expect(fake.callsOf('hq.getState').at(-1)).toEqual(['records']);
  expect(getHqState()).toMatchObject({ pausedAll: true, lastSeq: 3 });
  expect(getHqState().office.agents.emre).toMatchObject({ phase: 'editing', model: emre.model });
  expect(tokens()).toBe(1);
});

test('after a gap the page catches up in pages, and reads everything anew when the gap is large', async () => {
  const { log, fake } = await hostWith(100);
  log.push(...turns(101, 2600));
  fake.emit('hq.onEvent', { snapshot: { origin: ORIGIN, lastSeq: 2600 } });
  await vi.waitFor(() => expect(getHqState().lastSeq).toBe(2600));
  expect(asked(fake)).toEqual([
    [100, 1000],
    [1100, 1000],
    [2100, 500],
  ]);
  expect(tokens()).toBe(2600);

  const reads = fake.callsOf('hq.getState').length;
  fake.emit('hq.onEvent', { snapshot: { origin: ORIGIN, lastSeq: 8600 } });
  // The first position is 6000 events ahead, over the limit of 5000, and starts a new read. This
  // one arrives during that read, waits for its answer and then causes another, because its origin
  // differs.
  fake.emit('hq.onEvent', { snapshot: { origin: ORIGIN + 1, lastSeq: 2600 } });
  await settled();
  expect(fake.callsOf('hq.getState')).toHaveLength(reads + 2);
  expect(asked(fake)).toHaveLength(3);
});

test('older events that the user has asked for stay while new ones come', async () => {
  const { fake } = await hostWith(HELD + 800);
  const isHeld = (from: number, to: number) =>
    expect(held()).toEqual(turns(from, to).map(({ seq }) => seq));
  isHeld(801, HELD + 800);
  // Not awaited, so that the next events arrive while the older page, 301 to 800, is still on its
  // way.
  const loading = hqActions.loadOlder();
  fake.emit('hq.onEvent', turns(HELD + 801, HELD + 900));
  await loading;
  isHeld(301, HELD + 900);
  fake.emit('hq.onEvent', turns(HELD + 901, HELD + 950));
  isHeld(301, HELD + 950);

  await hqActions.loadOlder();
  // The call before has reached event 1, so this one asks the host for nothing.
  await hqActions.loadOlder();
  expect(asked(fake)).toEqual([
    [300, 500],
    [0, 300],
  ]);
  expect(getHqState()).toMatchObject({ oldestSeq: 1, historyComplete: true });
});

test('the answer to an older connection changes nothing any more', async () => {
  const { fake, getState } = await hostWith(3);
  const answers: ((snapshot: HqSnapshot) => void)[] = [];
  fake.answer('hq.getState', () => new Promise((resolve) => answers.push(resolve)));
  const first = connectHq();
  const second = connectHq();
  answers[1]?.(getState());
  await second;
  // The second connection has aborted the first, so this late answer must not empty the roster or
  // set `lastSeq` back.
  answers[0]?.({ ...getState(), agents: [], events: [], lastSeq: 0 });
  await first;
  expect(getHqState()).toMatchObject({ lastSeq: 3, roster: exampleRoster });
  fake.emit('hq.onEvent', [turn(4)]);
  expect(tokens()).toBe(4);
});

test('a terminal opens with the first output of its agent, unless the user has closed it', async () => {
  const { fake } = await hostWith(1);
  const say = (text: string, ts: number): OfficeEvent => ({
    ...turn(0, ts),
    kind: 'run.log',
    agentId: 'kai',
    line: { k: 'say', text },
  });
  fake.emit('hq.onEvent', [say('one', 1), say('two', 2), say('one', 1)]);
  expect(getHqState().openTerminals).toEqual(['kai']);
  expect(getHqState().runLogs.kai?.lines.map(({ text }) => text)).toEqual(['one', 'two']);

  hqActions.closeTerminal('kai');
  fake.emit('hq.onEvent', [say('three', 3)]);
  expect(getHqState().openTerminals).toEqual([]);
  // Log lines are not part of the company's log, so they neither advance `lastSeq` nor join the
  // events.
  expect(getHqState()).toMatchObject({ lastSeq: 1, events: [{ seq: 1 }] });
});

test('whoever leaves takes their window, their selection and their open dialog along', async () => {
  const { fake } = await hostWith(1);
  hqActions.selectAgent('kai');
  hqActions.openStudio('kai');
  const left: OfficeEvent = {
    ...turn(2),
    kind: 'agent.left',
    agentId: 'kai',
    name: 'Kai',
    by: 'hq',
  };
  fake.emit('hq.onEvent', [left]);
  // Nothing is awaited after the event, so the cleanup has to happen while it is taken in, not
  // after another read.
  expect(getHqState()).toMatchObject({
    selectedAgent: null,
    studioFor: null,
    widgets: [],
    panel: null,
  });
  expect(getHqState().roster.some(({ id }) => id === 'kai')).toBe(false);
});
