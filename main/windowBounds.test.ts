/*
 * Checks how saved bounds, the step per open window and the limits of two unequal screens combine.
 */
import { expect, test } from 'vitest';
import { newWindowBounds } from './windowBounds';

const at = (x: number, y: number) => ({ x, y, width: 1000, height: 600 });
const screens = [
  { x: 0, y: 30, width: 1920, height: 1050 },
  { x: 1920, y: 0, width: 1280, height: 800 },
];

// In the third case one step turns (-500, 900) into (-470, 930). The limits of the first screen
// then give x = 0 and y = 30 + 1050 - 600 = 480.
test.each([
  ['where the last one was', at(100, 100), 0, at(100, 100)],
  ['a step beside the open ones', at(100, 100), 2, at(160, 160)],
  ['whole on its screen', at(-500, 900), 1, at(0, 480)],
  [
    'on the second screen, and no larger than it',
    { x: 2000, y: 0, width: 1900, height: 900 },
    0,
    screens[1],
  ],
  ['on the first screen, when its own is gone', at(-3000, 0), 0, at(460, 255)],
  ['as large as usual the first time', undefined, 0, { x: 260, y: 105, width: 1400, height: 900 }],
])('a new window opens %s', (_where, saved, open, bounds) => {
  expect(newWindowBounds(saved, screens, open)).toEqual(bounds);
});
