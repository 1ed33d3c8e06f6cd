/*
 * Checks where a note is cut into lead and rest. A row that ends in undefined expects the whole
 * note back as its lead.
 */
import { expect, test } from 'vitest';
import { splitLeadSentence } from './releaseNotes';

/**
 * Over 90 characters by itself, so a note that holds it is never short.
 */
const rest = `The rest tells it at length, ${'and '.repeat(20)}so on.`;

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
