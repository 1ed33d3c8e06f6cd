/*
 * Checks what becomes an attachment when text is pasted or dropped, how the held list is limited,
 * and how attachments are put into words for a spoken conversation.
 */
import type { AssistantAttachment } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { addAttachments, droppedText, pastedText, spokenHandOver } from './attachments';

const file = (name: string): AssistantAttachment => ({ kind: 'file', name, path: `/a/${name}` });

test('at most eight attachments are held, and each of them once', () => {
  const nine = [...'123456789'].map(file);
  const held = addAttachments([], nine);
  expect(held).toEqual(nine.slice(0, 8));
  // The same path gives the same key, so a file that is already held is not added again.
  expect(addAttachments(held.slice(0, 2), [file('1')])).toEqual(held.slice(0, 2));
});

// 600 characters still count as typed. The next text has 605: its first 24 are five up to the line
// break and 19 times x, and each run of white space in them shrinks to one space.
test.each([
  ['x'.repeat(600), undefined],
  [`a  b\n${'x'.repeat(600)}`, { kind: 'text', name: `a b ${'x'.repeat(19)}…` }],
  [' HTTPS://tide.example/a ', { kind: 'link', text: 'HTTPS://tide.example/a' }],
  ['https://tide.example/a and more', undefined],
])('the pasted text %j', (text, expected) => {
  const attachment = pastedText(text);
  // `toMatchObject` needs an object to compare with, so the cases without an attachment take the
  // other branch.
  if (expected) expect(attachment).toMatchObject(expected);
  else expect(attachment).toBeUndefined();
});

test('only an address is taken from a dropped text', () => {
  expect(droppedText('https://tide.example')?.kind).toBe('link');
  expect(droppedText('rm -rf')).toBeUndefined();
});

test('a spoken conversation hears what was handed over', () => {
  const link = { kind: 'link', name: 'b', text: 'https://b' } as const;
  expect(spokenHandOver([file('notes.md'), link], 'What is it?')).toBe(
    'The user just handed you a file at /a/notes.md, https://b. What is it?',
  );
  // 500 characters are cut to 400, and without a question the sentence ends in a general request.
  expect(spokenHandOver([{ kind: 'text', name: '', text: 'x'.repeat(500) }], '')).toBe(
    `The user just handed you some text: ${'x'.repeat(400)}. Look at it.`,
  );
});
