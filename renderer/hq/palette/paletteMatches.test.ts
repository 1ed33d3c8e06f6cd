/*
 * Pins that query words may match across title and group, whatever their case, and that an empty
 * query matches.
 */
import { expect, test } from 'vitest';
import { paletteMatches } from './paletteMatches';

test.each([
  ['open repo', 'Repositories', true],
  ['open repo', 'Files', false],
  ['', 'Files', true],
])('"%s" finds "Open" in the group %s: %s', (query, group, isFound) =>
  expect(paletteMatches({ title: 'Open', group }, query)).toBe(isFound),
);
