/*
 * Checks the orb's sizes and places at their limits: the smallest, default and largest side, and
 * boxes that just touch or just miss a screen.
 */
import { expect, test } from 'vitest';
import { clampSize, frameOf, marginOf, savedPoint, savedSize } from './orbPlace';

// The margin is half the difference, rounded: (147 - 84) / 2 = 31.5 gives 32.
test.each([
  [52, 91, 20],
  [84, 147, 32],
  [220, 385, 83],
])('an orb of %d has a window of %d, and %d around it', (side, frame, margin) =>
  expect([frameOf(side), marginOf(side)]).toEqual([frame, margin]),
);

// A stored size out of range gives the default and not the nearest limit, unlike a pulled one.
// 52.6 is within the range and is then rounded.
test.each([
  [51, 84],
  [221, 84],
  [undefined, 84],
  ['100', 84],
  [52.6, 53],
])('a stored size of %s gives %d', (stored, side) => expect(savedSize(stored)).toBe(side));

test('a pulled orb stays within its sizes', () =>
  expect([10, 99.5, 500].map(clampSize)).toEqual([52, 100, 220]));

const left = { x: 0, y: 30, width: 1000, height: 700 };
const right = { x: 1000, y: 0, width: 800, height: 600 };
/**
 * The first screen ends at 1000 and at 30 + 700 = 730, so the corner is at 888, 606.
 */
const corner = { x: 1000 - 84 - 28, y: 730 - 84 - 40 };
// The box has a side of 84: from -54 it ends at 30, exactly where the left screen begins, and
// touching the edge is not enough.
test.each([
  ['a place that touches a screen by a pixel is kept', { x: 1799, y: 599 }, { x: 1799, y: 599 }],
  ['a place on a screen that is gone gives the corner', { x: 1800, y: 10 }, corner],
  ['a place above the usable part gives the corner', { x: 10, y: -54 }, corner],
  ['no place gives the corner', undefined, corner],
  ['a place that is none gives the corner', { x: '1', y: Number.NaN }, corner],
])('%s', (_rule, stored, point) => expect(savedPoint(stored, 84, [left, right])).toEqual(point));
