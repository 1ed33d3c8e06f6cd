/*
 * Checks that a port policy of the wrong shape becomes a whitelist without ports, that unusable or
 * repeated ports are dropped, and that asking for a single port follows the normalized policy.
 */
import { expect, test } from 'vitest';
import { isPortOpen, normalizePortAccess } from './portAccess';

const CLOSED = { mode: 'whitelist', allowedPorts: [] };
test.each([
  [undefined, CLOSED],
  ['full', CLOSED],
  [{ mode: 'FULL', allowedPorts: '5173' }, CLOSED],
  [{ allowedPorts: [5173, '80', 0, 65_536, 1.5, 5173] }, { ...CLOSED, allowedPorts: [5173] }],
  [{ mode: 'full' }, { mode: 'full', allowedPorts: [] }],
])('the port policy %j becomes %j', (value, policy) => {
  expect(normalizePortAccess(value)).toEqual(policy);
});

test('a closed port stays closed whatever is asked for', () => {
  // Without a mode the whitelist applies.
  const policy = normalizePortAccess({ allowedPorts: [5173] });
  expect([5173, 5174, Number.NaN].map((port) => isPortOpen(policy, port))).toEqual([
    true,
    false,
    false,
  ]);
});
