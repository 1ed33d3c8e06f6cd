/*
 * Checks that a Backlog can drop the middle of a long output while the rest still looks the same,
 * and that it refuses when it cannot be sure.
 */
import { expect, test } from 'vitest';
import { Backlog } from './backlog';

const numbers = Array.from({ length: 100 }, (_, line) => `${line}\r\n`).join('');

test.each([
  ['plain lines', `end\r\n${numbers}$ `, 'end\r\n98\r\n99\r\n$ '],
  [
    'the colour that the lines above have left on',
    `end\r\n\x1b[1mold\x1b[0;4m\x1b[31mred\x1b[32m\x1b[31m\r\n${numbers}`,
    'end\r\n\x1b[0;4m\x1b[32m\x1b[31m98\r\n99\r\n',
  ],
  ['too few lines', 'one\r\ntwo', 'one\r\ntwo'],
])('the last lines stay: %s', (_, text, left) => {
  const backlog = new Backlog();
  // Cut anywhere, also within a colour.
  for (let at = 0; at < text.length; at += 7) backlog.add(text.slice(at, at + 7));

  // The unfinished line does not count: "$ " stays besides 98 and 99.
  expect(backlog.leaveOutAbove(2)).toBe(true);
  // A second pass must change nothing.
  expect(backlog.leaveOutAbove(2)).toBe(true);
  expect(backlog.length).toBe(left.length);
  expect(backlog.take(5) + backlog.take()).toBe(left);
});

test('nothing is left out when a program moves the cursor', () => {
  // ESC[2A goes two lines up, so the dropped part could affect what stays.
  const text = `end\r\n${numbers}\x1b[2A${numbers}`;
  const backlog = new Backlog();
  backlog.add(text);
  expect(backlog.leaveOutAbove(2)).toBe(false);
  expect(backlog.take()).toBe(text);
});
