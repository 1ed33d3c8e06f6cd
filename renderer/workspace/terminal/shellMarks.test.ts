/*
 * Checks how parseShellMarks divides terminal output into text and marks, above all when a chunk
 * stops in the middle of a mark. Each row holds a sentence, a chunk, the carry from the chunk
 * before, and the expected result. The first two rows form a pair: the carry that the first
 * expects is what the second passes in.
 */
import { expect, test } from 'vitest';
import { parseShellMarks } from './shellMarks';

/**
 * The parser keeps its introducer private, so this copy must stay equal to it.
 */
const OPEN = '\x1b]133;';

// The last row is 608 characters long, over the parser's limit of 512, so nothing is carried.
test.each<[string, string, string, ReturnType<typeof parseShellMarks>]>([
  [
    'a mark cut after its first letter waits for the rest',
    `done${OPEN}D`,
    '',
    { segments: [{ text: 'done' }], carry: `${OPEN}D` },
  ],
  [
    'the rest completes it',
    ';1\x07',
    `${OPEN}D`,
    { segments: [{ text: `${OPEN}D;1\x07`, mark: { kind: 'end', value: '1' } }], carry: '' },
  ],
  [
    'a cut inside the introducer loses no mark',
    'done\x1b]13',
    '',
    { segments: [{ text: 'done' }], carry: '\x1b]13' },
  ],
  [
    'an escape that begins something else goes on at once',
    '\x1b[1m',
    '',
    { segments: [{ text: '\x1b[1m' }], carry: '' },
  ],
  [
    'prompt marks are plain text',
    `${OPEN}A\x07$ `,
    '',
    { segments: [{ text: `${OPEN}A\x07$ ` }], carry: '' },
  ],
  [
    'either terminator ends a mark, and the command stands as it was typed',
    `${OPEN}C\x1b\\${OPEN}E;make; a=b\x07out`,
    '',
    {
      segments: [
        { text: `${OPEN}C\x1b\\`, mark: { kind: 'start' } },
        { text: `${OPEN}E;make; a=b\x07`, mark: { kind: 'command', value: 'make; a=b' } },
        { text: 'out' },
      ],
      carry: '',
    },
  ],
  [
    'an end without a code',
    `${OPEN}D\x07`,
    '',
    { segments: [{ text: `${OPEN}D\x07`, mark: { kind: 'end' } }], carry: '' },
  ],
  [
    'what stays open for too long is shown',
    `${OPEN}E;${'x'.repeat(600)}`,
    '',
    { segments: [{ text: `${OPEN}E;${'x'.repeat(600)}` }], carry: '' },
  ],
])('%s', (_sentence, chunk, carry, result) => {
  // toEqual ignores keys that are undefined, so an absent `value` and an undefined one both pass.
  expect(parseShellMarks(chunk, carry)).toEqual(result);
});
