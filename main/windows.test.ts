/*
 * Checks two decisions made from rectangles: whether saved bounds still reach into a screen, and
 * which window lies below a point.
 */
import { expect, test } from 'vitest';
import { windowAt } from './channels/windows';
import { isOnScreen } from './windows';

const screen = { x: 0, y: 0, width: 1920, height: 1080 };
const at = (x: number, y: number) => ({ x, y, width: 1000, height: 600 });

// The limit is strict: from x = 1819, 101 of the 1920 pixels remain, and from 1820 exactly 100,
// which is too few.
test.each([
  ['inside', at(100, 100), true],
  ['just over 100 pixels in', at(1819, 0), true],
  ['exactly 100 pixels in', at(1820, 0), false],
  ['on a screen that is gone', at(-3000, 0), false],
])('a window saved %s is found again: %s', (_case, bounds, isFound) => {
  expect(isOnScreen(bounds, [screen])).toBe(isFound);
});

test('a project dropped on another window goes to the one opened first below the point', () => {
  const windows = [at(0, 0), at(900, 0), at(950, 0)].map((bounds, id) => ({ id, bounds }));
  type Windows = Parameters<typeof windowAt>[2];
  const target = (x: number, y: number, source?: number) =>
    windowAt(x, y, windows as unknown as Windows, windows[source ?? -1] as unknown as Windows[0])
      ?.id;
  // Edges count as inside: x = 1000 still hits window 0, and 1950 hits only window 2. A source
  // window is skipped, so window 1 comes next.
  expect([target(1000, 10), target(1000, 10, 0), target(1950, 600), target(5000, 0)]).toEqual([
    0,
    1,
    2,
    undefined,
  ]);
});
