/*
 * Checks that easing depends on the total time, not the number of steps: 0.1 twice lands where 0.2
 * once does.
 */
import { expect, test } from 'vitest';
import { smoothToward } from './smoothToward';

test('two half steps lead as far as a whole one, and without a time constant one step arrives', () => {
  const half = smoothToward(2, 10, 0.3, 0.1);
  expect(smoothToward(half, 10, 0.3, 0.1)).toBeCloseTo(smoothToward(2, 10, 0.3, 0.2));
  expect(smoothToward(2, 10, 0.3, 0.3)).toBeCloseTo(10 - 8 / Math.E);
  expect(smoothToward(2, 10, 0, 0.1)).toBeCloseTo(10);
});
