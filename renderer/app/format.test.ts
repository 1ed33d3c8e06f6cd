/*
 * Pins the edges of the formatters: negative input, rounding, and the step from one unit to the
 * next. The current time is passed in where it matters, so no clock has to be faked.
 */
import { expect, test } from 'vitest';
import {
  basename,
  formatAgo,
  formatBytes,
  formatDuration,
  formatResetsIn,
  pathInside,
  tildePath,
} from './format';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

test.each([
  ['/a/b/', 'b'],
  ['C:\\code\\app\\', 'app'],
  ['/', '/'],
  ['', ''],
])('the last name of "%s" is "%s"', (path, name) => expect(basename(path)).toBe(name));

// Only whole folder names count: "/home/user2" begins with the letters of "/home/u" but lies
// outside it.
test.each([
  ['/home/u/x', '/home/u', '~/x'],
  ['/home/u', '/home/u', '~'],
  ['/home/user2', '/home/u', '/home/user2'],
  ['/srv/x', '/', '/srv/x'],
])('%s reads at home in %s as %s', (path, home, shown) =>
  expect(tildePath(path, home)).toBe(shown),
);

test.each([
  ['/p/src/a.ts', 'src/a.ts'],
  ['/p2/x', '/p2/x'],
])('%s is %s in /p', (path, inside) => expect(pathInside('/p', path)).toBe(inside));

// Time left is rounded up within its unit: 59.6 minutes read "60m", not "1h".
test.each([
  [-1, 'resetting'],
  [20_000, 'resets in 1m'],
  [59.6 * MINUTE, 'resets in 60m'],
  [90 * MINUTE, 'resets in 2h'],
  [36 * HOUR, 'resets in 2d'],
])('a quota that comes back in %i ms says "%s"', (left, text) =>
  expect(formatResetsIn(left, 0)).toBe(text),
);

// Ages are rounded down instead.
test.each([
  [-5000, 'now'],
  [59_000, 'now'],
  [59 * MINUTE, '59m'],
  [6 * DAY + 23 * HOUR, '6d'],
])('an age of %i ms reads "%s"', (age, text) => expect(formatAgo(DAY, DAY + age)).toBe(text));

test('after a week an age is a date without its year', () => {
  const text = formatAgo(Date.UTC(2026, 4, 20, 12), Date.UTC(2026, 4, 28, 13));
  expect(text).toContain('20');
  expect(text).not.toContain('2026');
});

// Rounding to seconds comes first: 59,500 ms become 60 seconds and read "1m".
test.each([
  [-1, '0s'],
  [59_500, '1m'],
  [185_000, '3m 5s'],
  [3_600_000, '1h'],
  [3_661_000, '1h 1m'],
])('%i ms took %s', (ms, text) => expect(formatDuration(ms)).toBe(text));

// The unit is chosen before rounding, hence "1000 kB".
test.each([
  [-1, '0 B'],
  [999, '999 B'],
  [1500, '1.5 kB'],
  [9960, '10.0 kB'],
  [999_999, '1000 kB'],
  [4.2e15, '4200 TB'],
])('%i bytes are %s', (bytes, text) => expect(formatBytes(bytes)).toBe(text));
