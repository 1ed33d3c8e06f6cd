/*
 * Checks which part of a trimmed line is marked, with brackets around it so that text and range
 * are compared at once.
 */
import { expect, test } from 'vitest';
import { buildSearchRows } from './searchRows';

// The second match begins in the tab that trimming removes, so only two of its three characters
// remain. The last lies wholly in the removed end and marks nothing.
test.each([
  ['  const tide = 1;  ', { column: 9, length: 4 }, 'const [tide] = 1;'],
  ['\ttide', { column: 1, length: 3 }, '[ti]de'],
  ['a tide', { column: 72_003, length: 4, contentStart: 72_000 }, 'a [tide]'],
  ['tide  ', { column: 5, length: 2 }, 'tide[]'],
])('in %j the match at %o is marked', (lineContent, match, expected) => {
  const file = { filePath: '/a.ts', relativePath: 'a.ts' };
  const [, hit] = buildSearchRows(
    [{ ...file, matches: [{ line: 1, lineContent, ...match }] }],
    new Set(),
  );
  if (hit?.kind !== 'hit') throw new Error('There is no match.');
  const { text, highlight } = hit;
  const [start, end] = highlight;
  expect(`${text.slice(0, start)}[${text.slice(start, end)}]${text.slice(end)}`).toBe(expected);
});
