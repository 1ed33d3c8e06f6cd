/*
 * Checks which rows a selection picks, and how a stored width is read.
 */
import { expect, test } from 'vitest';
import { pickedRows, storedFilesTreeWidth } from './fullScreenViews';

test('lines are picked in either direction, and only changed ones', () => {
  // Rows 0 to 3 are in reach, so the added row 4 stays out.
  const rows = ['ctx', 'add', 'ctx', 'del', 'add'].map((kind, place) => ({ kind, place }));
  expect(pickedRows({ rows }, 3, 0).map(({ place }) => place)).toEqual([1, 3]);
  expect(pickedRows(undefined, 0, 3)).toEqual([]);
});

// Too wide is cut to 640, but 199 gives the default, not the minimum of 200.
test.each([
  ['450', 450],
  ['900', 640],
  ['199', 300],
  ['wide', 300],
  [undefined, 300],
])('a stored tree width of %s is %i', (text, width) =>
  expect(storedFilesTreeWidth(text)).toBe(width),
);
