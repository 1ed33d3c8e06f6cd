/*
 * Pins down which paths stay bare, which get quotes or backslashes, and which are refused with an
 * empty string, for Windows and other paths.
 */
import { expect, test } from 'vitest';
import { escapeShellPath, shellWords } from './escapeShellPath';

test.each([
  ['/srv/garden/notes.md', '/srv/garden/notes.md'],
  ['/srv/my garden/notes.md', "'/srv/my garden/notes.md'"],
  ["/srv/anna's garden", "/srv/anna\\'s\\ garden"],
  ['/srv/$(reboot)', "'/srv/$(reboot)'"],
  ['/srv/a\nrm -rf b', "'/srv/arm -rf b'"],
  ['/srv/a\tb', ''],
  ['C:\\garden\\notes.md', 'C:\\garden\\notes.md'],
  ['C:\\my garden\\notes.md', '"C:\\my garden\\notes.md"'],
  ['C:\\garden\\%PATH%', ''],
  ['C:\\my garden\\', ''],
  ["C:\\$HOME's", "'C:\\$HOME''s'"],
  ['C:\\$a&b', ''],
])('%j is written as %j', (path, written) => expect(escapeShellPath(path)).toBe(written));

test('a path that cannot be written is left out, the others stay', () => {
  // The refused path leaves no stray blank behind; the blank at the end belongs to the last word.
  expect(shellWords(['/a', '/b\tc', '/d e'])).toBe("/a '/d e' ");
});
