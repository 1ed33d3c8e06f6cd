/*
 * Checks the two text steps behind the release notes: setting a first sentence apart, and reading
 * Markdown into an intro and ordered sections.
 */
import { expect, test } from 'vitest';
import { parseReleaseNotes, splitLeadSentence } from './releaseNotes';

/**
 * 115 characters by itself, so a note that contains it is above the limit of 90 where splitting
 * begins.
 */
const rest = `The rest tells it at length, ${'and '.repeat(20)}so on.`;

// An undefined lead in a row means that the whole note comes back as the lead.
test.each([
  [
    'a long note begins with its first sentence',
    `Tides work offline. ${rest}`,
    'Tides work offline.',
  ],
  ['a first sentence of a word or two says too little', `New. ${rest}`, `New. ${rest}`],
  ['a version number ends no sentence', `Needs 1.2. of it ${'and '.repeat(30)}`, undefined],
  ['a short note is all lead', 'Faster start. Fewer waits.', undefined],
])('%s', (_rule, note, lead) => expect(splitLeadSentence(note).lead).toBe(lead ?? note));

/**
 * Has front matter, an intro on two lines, a repeated heading, an unknown one and a deeper one
 * that starts no section.
 */
const NOTES = `---
date: today
---
Faster
everywhere.

## Fixed
- A crash
  - on start
text between
## Internal
- nobody reads this
## Added
* Tides
## Fixed
- A leak
### Added
- in Fixed all the same`;

test.each([
  [
    NOTES,
    'Faster everywhere.',
    ['Added: Tides', 'Fixed: A crash (on start), A leak, in Fixed all the same'],
  ],
  ['## Other\n- kept\n## Added\n- One', '- kept', ['Added: One']],
  ['## Other', undefined, undefined],
  ['', undefined, undefined],
  [undefined, undefined, undefined],
])('the notes %j are read', (markdown, intro, sections) => {
  const notes = parseReleaseNotes(markdown);
  const told = notes?.sections.map(({ title, items }) => {
    const texts = items.map(({ text, children }) =>
      children.length > 0 ? `${text} (${children.join(', ')})` : text,
    );
    return `${title}: ${texts.join(', ')}`;
  });
  expect([notes?.intro, told]).toEqual([intro, sections]);
});
