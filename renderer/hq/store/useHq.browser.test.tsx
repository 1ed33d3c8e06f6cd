/*
 * Checks in a browser how the store starts from what the page has stored, and how the hooks follow
 * it later. The first group turns stored strings into a state with `initialHqState`. The other
 * tests mount a hook, change the shared store from outside, and poll where React needs time to
 * catch up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { type ExampleCompany, startExampleCompany } from '../testing/exampleCompany';
import { hqActions } from './hqActions';
import { getHqState, type HqState, initialHqState, setHq } from './hqState';
import { useHqField, useReplayClock } from './useHq';

let example: ExampleCompany;
beforeEach(async () => {
  localStorage.clear();
  example = await startExampleCompany();
});
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
});

// Bad values fall back one by one: 9 columns become 4, a word becomes 0, a list loses the entry
// that is no string, and JSON that is cut off gives an empty list.
test.each<[stored: Record<string, string>, shown: Partial<HqState>]>([
  [{}, { terminalColumns: 0, openTerminals: [], feed: false }],
  [{ 'brenvik-hq-board': '1', 'brenvik-hq-stage': 'floor' }, { stage: 'floor' }],
  [{ 'brenvik-hq-terminals-columns': '9' }, { terminalColumns: 4 }],
  [{ 'brenvik-hq-terminals-columns': 'many' }, { terminalColumns: 0 }],
  [{ 'brenvik-hq-terminals-open': '["kai",3]' }, { openTerminals: ['kai'] }],
  [{ 'brenvik-hq-terminals-open': '["kai"' }, { openTerminals: [] }],
  [
    { 'brenvik-hq-feed': 'true', 'brenvik.hq.multiWindow': '1' },
    { feed: false, multiWindow: true },
  ],
])('a page that finds %j starts with %j', (stored, shown) => {
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  expect(initialHqState()).toMatchObject(shown);
});

test('a component is drawn again only when its part has changed, and once for a burst', async () => {
  let drawn = 0;
  const { result } = await renderHook(() => {
    drawn += 1;
    return useHqField((hq) => hq.office.agents.kai?.detail);
  });
  drawn = 0;
  hqActions.selectAgent('arda');
  for (let step = 1; step <= 30; step++) {
    example.happen({ kind: 'run.phase', agentId: 'kai', phase: 'editing', detail: `${step}.ts` });
  }
  expect(getHqState().office.agents.kai?.detail).toBe('30.ts');
  await expect.poll(() => result.current).toBe('30.ts');
  expect(drawn).toBeLessThanOrEqual(2);
});

test('the replay runs at its speed until it has caught up, and stands still while all are paused', async () => {
  // Only the interval and the date are faked, so React can still render and clean up in real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  await renderHook(() => useReplayClock(true));
  const now = () => Date.now() - getHqState().origin;
  // Each tick of 100 ms adds 200, so the lag of 1000 shrinks by 100 per tick: five ticks move the
  // cursor by 1000, and the tenth reaches the live time.
  setHq({ following: false, speed: 2, cursor: now() - 1000 });
  const start = getHqState().cursor;
  vi.advanceTimersByTime(500);
  expect(getHqState()).toMatchObject({ cursor: start + 1000, following: false });
  vi.advanceTimersByTime(600);
  expect(getHqState().following).toBe(true);

  setHq({ pausedAll: true });
  await expect.poll(() => vi.getTimerCount()).toBe(0);
  const { cursor } = getHqState();
  vi.advanceTimersByTime(5000);
  expect(getHqState().cursor).toBe(cursor);
  setHq({ pausedAll: false });
  await expect.poll(() => vi.getTimerCount()).toBe(1);
  // Following outlasts the pause, so the first tick jumps to the live time instead of walking
  // through the missed 5000 ms.
  vi.advanceTimersByTime(100);
  expect(now() - getHqState().cursor).toBeLessThan(100);
});
