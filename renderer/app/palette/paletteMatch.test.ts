/*
 * Pins the scores of the palette's matcher to exact numbers, so that a change to any weight which
 * shifts these rows shows up here. Queries go through the same splitting into words as in use.
 */
import { expect, test } from 'vitest';
import { isWordStart, paletteScore, parsePaletteQuery } from './paletteMatch';

test.each([
  ['  > git', 'command', 'git'],
  ['>', 'command', ''],
  ['@voice', 'settings', 'voice'],
  ['# a.ts ', 'file', 'a.ts'],
  [' a>b ', 'all', 'a>b'],
  ['  ', 'all', ''],
])('"%s" looks in "%s" for "%s"', (raw, scope, query) => {
  expect(parsePaletteQuery(raw)).toEqual({ scope, query });
});

const general = { title: 'General', hint: 'Settings › Workspace', group: 'Settings' };
const push = { title: 'Push', group: 'Git' };

// "work" is not in "General", so the hint counts: 40 for four characters, less 0.2 for length 20,
// plus 24 for three neighbours and 24 for a word start, less 11 for the place, makes 76.8, times
// 0.7 is 53.76.
test.each([
  ['gen', general, 85.93],
  ['set', { title: 'Open Settings', group: 'Settings' }, 64.87],
  ['term', { title: 'New Terminal', group: 'Terminal' }, 83.88],
  ['p', { title: 'ChatPanel', group: '' }, 29.91],
  ['tp', { title: 'ChatPanel', group: '' }, 24.91],
  ['s', { title: 'Usage', hint: 'Settings › AI', group: 'Settings' }, 8.95],
  ['work', general, 53.76],
  ['git', push, 0.35],
  ['Git  push', push, 104.31],
  ['ge ne', general, 93.86],
  [' ', general, 0],
  ['z', { title: `${'a'.repeat(59)}z`, group: '' }, -49.6],
])('"%s" against %o scores %d', (query, candidate, score) => {
  expect(paletteScore(query, candidate)).toBeCloseTo(score, 2);
});

test.each([
  ['xyz', general],
  ['gen xyz', general],
  ['jects', { title: 'harbour', group: 'Open Projects' }],
])('"%s" does not match %o', (query, candidate) => {
  expect(paletteScore(query, candidate)).toBeUndefined();
});

// The B at place 15 follows a digit, not a small letter, so it starts no word.
test('a word starts after a separator and where a capital follows a small letter', () => {
  const starts = [...'my-app/srcMain2B'].map((_, place) => isWordStart('my-app/srcMain2B', place));
  expect(starts.flatMap((isStart, place) => (isStart ? [place] : []))).toEqual([0, 3, 7, 10]);
});
