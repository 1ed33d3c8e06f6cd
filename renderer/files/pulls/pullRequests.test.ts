/*
 * Checks the helpers at their edges: where ages round over, which state wins, which addresses are
 * refused and where a diff is cut.
 */
import { expect, test } from 'vitest';
import { prAge, prDiffLines, prStateLabel, safeHttpsUrl } from './pullRequests';

/**
 * A fixed time passed in as now, so the ages don't depend on the clock.
 */
const NOW = Date.parse('2026-12-31T12:00:00Z');
const ago = (seconds: number) => new Date(NOW - seconds * 1000).toISOString();
// The first time lies a minute ahead, giving -1, which is raised to 1. At 47 h 30 min the hours
// round to 48, which is already "2d".
test.each([
  [ago(-60), '1m'],
  [ago(59 * 60 + 29), '59m'],
  [ago(59 * 60 + 30), '1h'],
  [ago(47 * 3600 + 29 * 60), '47h'],
  [ago(47 * 3600 + 30 * 60), '2d'],
  ['soon', ''],
])('the age of %s is "%s"', (time, age) => expect(prAge(time, NOW)).toBe(age));

test.each([
  [{ state: 'OPEN', mergedAt: null, isDraft: false }, 'Open'],
  [{ state: 'open', mergedAt: null, isDraft: true }, 'Draft'],
  [{ state: 'closed', mergedAt: ago(1), isDraft: false }, 'Merged'],
  [{ state: 'closed', mergedAt: null, isDraft: false }, 'Closed'],
])('%j is tagged %s', (pull, label) => expect(prStateLabel(pull)).toBe(label));

test.each([
  ['https://example.com/a b', 'https://example.com/a%20b'],
  ['http://example.com', undefined],
  ['https://github.com@example.com', undefined],
  ['no address', undefined],
])('%s opens as %s', (address, url) => expect(safeHttpsUrl(address)).toBe(url));

test('lines of a diff that only look changed are not, and a long one is cut', () => {
  // Five lines and 3996 further breaks make 4001 lines, one more than is kept.
  const { lines, isCut } = prDiffLines(`+++ b\n@@\n+a\n-b\n c${'\n'.repeat(3996)}`);
  expect(lines.slice(0, 5).map(({ kind }) => kind)).toEqual([
    ...['file', 'hunk', 'added', 'removed', undefined],
  ]);
  expect([lines.length, isCut]).toEqual([4000, true]);
});
