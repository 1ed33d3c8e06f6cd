/*
 * Runs linkNotes over short bodies with a finder that knows two notes. The cases cover matching by
 * slug or by title in any case, escaped labels, encoded slugs, unknown names, and code, where an
 * unclosed fence reaches to the end.
 */
import { noteFinder } from '@brenvik/shared-types/note-links';
import { expect, test } from 'vitest';
import { linkNotes } from './linkNotes';

const find = noteFinder([
  { slug: 'water', title: 'Water the beans early' },
  { slug: 'beds/水やり', title: 'Полив' },
]);

test.each([
  ['See [[water]].', 'See [water](<#note:water>).'],
  ['[[water#when|at *dawn*]]', '[at \\*dawn\\*](<#note:water>)'],
  ['[[Water the Beans early]]', '[Water the Beans early](<#note:water>)'],
  ['[[полив]]', `[полив](<#note:${encodeURIComponent('beds/水やり')}>)`],
  ['[[snails]]', '[[snails]]'],
  ['`[[water]]` and [[water]]', '`[[water]]` and [water](<#note:water>)'],
  ['```sh\n[[water]]\n```\n[[water]]', '```sh\n[[water]]\n```\n[water](<#note:water>)'],
  ['~~~\n[[water]]', '~~~\n[[water]]'],
])('a note with "%s" is shown as "%s"', (body, shown) => expect(linkNotes(body, find)).toBe(shown));
