/*
 * Checks that a wanted column width is clamped, then cut to what the pages leave, as in 600 - 320
 * = 280.
 */
import { expect, test } from 'vitest';
import { filesColumnWidth } from './useFilesColumn';

test.each([
  [230, undefined, 230],
  [700, undefined, 560],
  [560, 600, 280],
  [230, 400, 80],
  [230, 300, 0],
])('a files column of %i in a panel of %s is %i wide', (wanted, body, width) =>
  expect(filesColumnWidth(wanted, body)).toBe(width),
);
