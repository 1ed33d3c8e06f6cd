/*
 * Checks the short labels and the word search at their limits, one table row for each case.
 */
import { expect, test } from 'vitest';
import {
  formatElapsed,
  formatTokens,
  hasWord,
  initials,
  plainLine,
  truncateText,
  urlHostPath,
} from './labels';

// The labels are computed while the table is built. Truncation counts its ellipsis: 90 characters
// stay, 91 become 89 and the sign.
test.each([
  [formatTokens(999), '999'],
  [formatTokens(12_400), '12k'],
  [formatTokens(1_500_000), '1.5M'],
  [formatElapsed(-5), '0:00'],
  [formatElapsed(65_400), '1:05'],
  [formatElapsed(75 * 60_000), '75:00'],
  [initials('red fox jumps'), 'RF'],
  [initials('Şule'), 'Ş'],
  [initials('   '), '?'],
  [plainLine('## **Two** boats\n> and `one`  harbour'), 'Two boats and one harbour'],
  [truncateText('x'.repeat(90)), 'x'.repeat(90)],
  [truncateText('x'.repeat(91)), `${'x'.repeat(89)}…`],
  [urlHostPath('http://localhost:5173/'), 'localhost:5173'],
  [urlHostPath('https://example.com/tides?day=2'), 'example.com/tides'],
  [urlHostPath('no address'), ''],
])('a label reads %j', (label, expected) => expect(label).toBe(expected));

// "C++" needs its signs escaped in the pattern, and "Ан" must not match inside "Аня", so letters
// beyond ASCII count as parts of a word.
test.each([
  ['TIDE-4 review', 'TIDE-4', true],
  ['TIDE-42', 'TIDE-4', false],
  ['ask C++', 'C++', true],
  ['Аня пишет', 'Ан', false],
  [undefined, 'TIDE-4', false],
])('in %j the word %j is found: %s', (text, word, isFound) =>
  expect(hasWord(text, word)).toBe(isFound),
);
