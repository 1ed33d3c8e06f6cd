/*
 * Checks windowAt with three overlapping windows whose ids are their positions in the list. The
 * point (1000, 10) is on the right edge of window 0, which therefore wins until it is the source.
 */
import { expect, test } from 'vitest';
import { windowAt } from './windows';

const at = (x: number, y: number) => ({ x, y, width: 1000, height: 600 });

test('a project dropped on another window goes to the one opened first below the point', () => {
  const windows = [at(0, 0), at(900, 0), at(950, 0)].map((bounds, id) => ({ id, bounds }));
  type Windows = Parameters<typeof windowAt>[2];
  const target = (x: number, y: number, source?: number) =>
    windowAt(x, y, windows as unknown as Windows, windows[source ?? -1] as unknown as Windows[0])
      ?.id;
  expect([target(1000, 10), target(1000, 10, 0), target(1950, 600), target(5000, 0)]).toEqual([
    0,
    1,
    2,
    undefined,
  ]);
});
