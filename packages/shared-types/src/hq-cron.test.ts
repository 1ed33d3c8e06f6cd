/*
 * Checks cron schedules, quiet hours and path patterns. Times are built in the local zone, because
 * the schedule code reads local hours and days; the clock change test sets its own zone and counts
 * in UTC instead.
 */
import { expect, test, vi } from 'vitest';
import { cronMatches, globToRegExp, inQuietHours, nextCronAt, parseCron } from './hq-cron';

/**
 * Takes the month as 1 to 12, while `Date` counts it from 0.
 */
const at = (...[month, day, hours, minutes, seconds = 0]: number[]) =>
  new Date(2026, month! - 1, day, hours, minutes, seconds).getTime();

// A step without an end runs to the field's highest value: "5/20" gives 5, 25 and 45.
test.each([
  ['*/15 * * * *', [0, 15, 30, 45]],
  ['5/20 * * * *', [5, 25, 45]],
  [' 1,8-10,58-59 * * * * ', [1, 8, 9, 10, 58, 59]],
])('the minutes of "%s" are %j', (expression, minutes) => {
  expect([...(parseCron(expression)?.[0] ?? [])]).toEqual(minutes);
});

test.each([
  ...['60 * * * *', '* * * *', '*/0 * * * *', '5-1 * * * *', '0 9 * * MON', '1, * * * *', ''],
])('"%s" is no schedule', (expression) => {
  expect(parseCron(expression)).toBeUndefined();
  expect(nextCronAt(expression, 0)).toBeUndefined();
});

// In March 2026 the 1st, the 8th and the 15th are Sundays.
test.each([
  ['0 9 * * 7', [8, 15]],
  ['0 9 13 * 0', [8, 13, 15]],
  ['0 9 13 * *', [13]],
  ['0 9 1-31 * 5', [8, 9, 10, 11, 12, 13, 14, 15]],
  ['0 9 * 4 *', []],
])('from the 8th to the 15th "%s" is due on %j', (expression, days) => {
  const all = [8, 9, 10, 11, 12, 13, 14, 15];
  // The 59 seconds show that a schedule is due during its whole minute. "1-31" is not "*", so with
  // weekday 5 either field may match and every day is due.
  expect(all.filter((day) => cronMatches(expression, at(3, day, 9, 0, 59)))).toEqual(days);
});

test('the next due minute is later than the given time and within the horizon', () => {
  expect(nextCronAt('0 9 * * *', at(3, 3, 9, 0))).toBe(at(3, 4, 9, 0));
  expect(nextCronAt('0 9 * * *', at(3, 3, 8, 59, 59))).toBe(at(3, 3, 9, 0));
  expect(nextCronAt('0 0 29 2 *', at(3, 3, 9, 0))).toBeUndefined();
  expect(nextCronAt('0 9 * * *', at(3, 3, 8, 0), 3_600_000)).toBe(at(3, 3, 9, 0));
  // The horizon includes its last millisecond: 09:00 is exactly 3,600,000 ms after 08:00, so one
  // less finds nothing.
  expect(nextCronAt('0 9 * * *', at(3, 3, 8, 0), 3_599_999)).toBeUndefined();
});

test('in the hour that a clock change repeats, the next due minute lies in the future', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  // Berlin's clocks go back at 01:00 UTC that day, so 01:30 UTC is the second 02:30.
  const secondHalfPastTwo = Date.UTC(2026, 9, 25, 1, 30);
  const next = nextCronAt('*/15 * * * *', secondHalfPastTwo);
  // Restored before the check, so that a failure cannot leave the zone changed for later tests.
  vi.unstubAllEnvs();
  expect(next).toBe(Date.UTC(2026, 9, 25, 1, 45));
});

// The end is excluded, and an equal start and end make an empty range.
test.each([
  [['22:00', '07:00'], [23, 30], true],
  [['22:00', '07:00'], [6, 59], true],
  [['22:00', '07:00'], [7, 0], false],
  [['09:00', '09:00'], [9, 0], false],
  [['9', '17:30'], [9, 0], true],
  [['9', '17:30'], [17, 30], false],
  [undefined, [0, 0], false],
] as const)('with quiet hours %j it is quiet at %j: %s', (quietHours, clock, quiet) => {
  expect(inQuietHours(quietHours, at(3, 3, ...clock))).toBe(quiet);
});

test.each([
  ['docs/**/*.md', 'docs/a.md', true],
  ['docs/**/*.md', 'docs/x/y/a.md', true],
  ['docs/**/*.md', 'docs/a.mdx', false],
  ['docs/**/*.md', 'old/docs/a.md', false],
  ['*.md', 'docs/a.md', false],
  ['src/**', 'src/a/b', true],
  ['a?c+(1).ts', 'abc+(1).ts', true],
  ['a?c', 'a/c', false],
  ['a.c', 'abc', false],
])('"%s" matches "%s": %s', (pattern, path, matches) => {
  expect(globToRegExp(pattern).test(path)).toBe(matches);
});
