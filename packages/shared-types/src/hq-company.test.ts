/*
 * Checks that saved company settings, whatever their shape, turn into valid permissions and desk
 * counts.
 */
import { expect, test } from 'vitest';
import { autonomyOf, DEFAULT_AUTONOMY, spareDesks, visitorDesks } from './hq-company';

test('the company may do only what the user clearly allowed', () => {
  const lines = Array.from({ length: 33 }, (_, line) => ` rule ${line} `);
  // 'Allow' is not exactly 'allow', so `letGo` stays at 'ask'. The blank and the 7 are dropped
  // before the cut to 30.
  const saved = { hire: 'allow', letGo: 'Allow', schedule: 'deny', rules: [' ', 7, ...lines] };
  expect(autonomyOf({ autonomy: saved })).toEqual({
    ...DEFAULT_AUTONOMY,
    hire: 'allow',
    schedule: 'deny',
    rules: lines.slice(0, 30),
  });
  expect(autonomyOf({ autonomy: null })).toEqual(DEFAULT_AUTONOMY);
});

// Only spare desks are capped at 2; 1 + 2.4 gives 3 for visitors.
test.each([
  [{}, 0, 0],
  [{ spareDesks: 1.5 }, 2, 2],
  [{ spareDesks: 7, extraDesks: -1 }, 2, 2],
  [{ spareDesks: -3, extraDesks: Number.NaN }, 0, 0],
  [{ spareDesks: 1, extraDesks: 2.4 }, 1, 3],
])('a grant with %j has %i spare desks, %i for visitors', (grant, spare, visitors) => {
  expect([spareDesks(grant), visitorDesks(grant)]).toEqual([spare, visitors]);
});
