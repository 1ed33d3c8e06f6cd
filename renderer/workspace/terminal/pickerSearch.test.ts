/*
 * Checks literal search, the cutting of snippets and the order of found shells.
 */
import { expect, test } from 'vitest';
import { filterShells, findQueryMatch, matchSnippet } from './pickerSearch';

test('a query is found literally, and in any case', () => {
  expect(findQueryMatch('A.C', 'a.c')).toEqual({ at: 0, length: 3 });
  expect(findQueryMatch('abc', 'a.c')).toBeUndefined();
  expect(findQueryMatch('abc', '')).toBeUndefined();
});

test('a snippet is one line, with dots on the sides where it was cut', () => {
  const text = `${'x'.repeat(98)}\n tide  table\n${'y'.repeat(98)}`;
  // The cut runs from 100 - 42 = 58 to 104 + 42 = 146, which leaves 40 x before the line break at
  // 98 and 34 y from 112 on.
  expect(matchSnippet(text, 100, 4)).toBe(`…${'x'.repeat(40)} tide table ${'y'.repeat(34)}…`);
  expect(matchSnippet('a tide table', 2, 4)).toBe('a tide table');
});

test('shells are found by title first, then by folder', () => {
  const shells = [
    { title: 'tests', cwd: '/garden/src' },
    { title: 'Src watcher', cwd: '/garden/src' },
    { title: 'notes', cwd: '/garden' },
  ];
  expect(filterShells(shells, ' SRC ').map(({ title }) => title)).toEqual(['Src watcher', 'tests']);
  // A blank query gives back the very same array, not a copy.
  expect(filterShells(shells, ' ')).toBe(shells);
});
