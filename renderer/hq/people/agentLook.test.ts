/*
 * Checks that figureLook completes a look and that surpriseLook draws again until the look has
 * changed.
 */
import { expect, test } from 'vitest';
import { figureLook, surpriseLook } from './agentLook';

// The code of 'a' is 97, and 97 % 8 presets is 1, hence f2. The unknown 'robot' falls back to the
// same figure.
test.each([
  [{ id: 'a' }, { character: 'f2', colors: {}, accessory: 'none' }],
  [
    { id: 'a', appearance: { character: 'male-b', colors: { hair: '#1f1c1b' }, accessory: 'cap' } },
    { character: 'm3', colors: { hair: '#1f1c1b' }, accessory: 'cap' },
  ],
  [
    { id: 'a', appearance: { character: 'robot' } },
    { character: 'f2', colors: {}, accessory: 'none' },
  ],
])('the look of %j is complete', (agent, look) => expect(figureLook(agent)).toEqual(look));

test('a surprise is never the look that is there already', () => {
  // The first four draws make a bare first character again, and the next ones another.
  const draws = [0.9, 0.9, 0.9, 0, 0.1, 0.9, 0.9, 0.9, 0.99, 0.1];
  // The older name female-d means preset f1, which the draw 0 picks, so the first round is
  // rejected. In the second, 0.99 * 8 floors to 7: m4.
  const current = { character: 'female-d', accessory: 'none' };
  expect(surpriseLook(current, () => draws.shift() ?? 0)).toEqual({
    character: 'm4',
    colors: {},
    accessory: 'none',
  });
});
