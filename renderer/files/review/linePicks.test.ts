/*
 * Checks how removed and added lines are paired for two columns, and how a press, with or without
 * Shift, changes the picked range.
 */
import { expect, test } from 'vitest';
import { pairDiffRows, pickLine } from './linePicks';
import { parseUnifiedDiff } from './unifiedDiff';

test.each([
  ['-a -b +A', 'a|A b|'],
  ['+A -a', '|A a|'],
  ['-a +A -b +B', 'a|A b|B'],
  ['-a +A =c -b', 'a|A c|c b|'],
])('the lines %s stand side by side as %s', (lines, shown) => {
  // Blanks separate the lines here, so = stands for the blank that begins a context line; it is
  // put in after the other blanks have become line breaks.
  const diff = `@@ -1 +1 @@\n${lines.replaceAll(' ', '\n').replace('=', ' ')}\n`;
  // The first row comes from the @@ line and is dropped.
  const pairs = pairDiffRows(parseUnifiedDiff(diff).rows.slice(1));
  expect(pairs.map(({ left, right }) => `${left?.text ?? ''}|${right?.text ?? ''}`).join(' ')).toBe(
    shown,
  );
});

const RANGE = { hunk: 0, from: 2, to: 5 };
const ONE = { hunk: 0, from: 2, to: 2 };
test.each([
  ['a press on another row begins anew', RANGE, [0, 3, false], { hunk: 0, from: 3, to: 3 }],
  ['a press on the only picked row picks nothing', ONE, [0, 2, false], undefined],
  ['Shift moves the far end', RANGE, [0, 1, true], { hunk: 0, from: 2, to: 1 }],
  ['Shift in another hunk begins anew', RANGE, [1, 4, true], { hunk: 1, from: 4, to: 4 }],
] as const)('%s', (_name, range, [hunk, row, isShift], next) =>
  expect(pickLine(range, hunk, row, isShift)).toEqual(next),
);
