/*
 * Checks which badge a pair of git status letters gets, and how line counts are shortened.
 */
import { expect, test } from 'vitest';
import { formatLineCount, statusBadge } from './changedFile';

// Object.values follows the order in which statusBadge writes the properties: letter, tone, label.
test.each([
  ['M', 'M', 'M neutral modified'],
  ['A', ' ', 'A add added'],
  ['A', 'D', 'D del deleted'],
  ['?', '?', 'U add untracked'],
  ['U', 'U', '! conflict conflicted'],
  ['A', 'A', '! conflict conflicted'],
  ['T', ' ', 'T neutral changed'],
  ['', '', '• neutral changed'],
])('"%s%s" is shown as %s', (index, working, shown) =>
  expect(Object.values(statusBadge({ path: 'a', index, working })).join(' ')).toBe(shown),
);

test.each([
  [999, '999'],
  [1234, '1.2k'],
  [9999, '10.0k'],
  [12_400, '12k'],
])('%i lines are counted as %s', (count, text) => expect(formatLineCount(count)).toBe(text));
