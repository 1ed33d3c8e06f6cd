/*
 * Checks the functions of diskText with tables of plain strings: the verdict on a changed disk,
 * the replaced part, the prevailing line end and the line ends that survive an edit.
 */
import { expect, test } from 'vitest';
import { changedPart, diskChangeKind, lineEndOf, withLineEndsOf } from './diskText';

test.each([
  ['new', 'new', 'old', 'in-sync'],
  ['old', 'mine', 'old', 'unchanged'],
  ['theirs', 'old', 'old', 'adopt'],
  ['theirs', 'mine', 'old', 'conflict'],
])('with "%s" on disk and "%s" in the editor, last seen as "%s", the change is %s', (...texts) => {
  const [disk, current, baseline, kind] = texts;
  expect(diskChangeKind(disk, current, baseline)).toBe(kind);
});

// In "aaa" to "aaaa" the equal start is counted first and uses up all three letters, so the
// insertion lies at 3. The emoji share their first unit and differ in the second, yet the part
// begins at 1, before the whole character.
test.each([
  ['low tide', 'high tide', [0, 3, 'high']],
  ['aaa', 'aaaa', [3, 3, 'a']],
  ['one\r\ntwo', 'one\ntwo', [3, 5, '\n']],
  ['a😀b', 'a😁b', [1, 3, '😁']],
  ['a😀b', 'a🔀b', [1, 3, '🔀']],
  ['same', 'same', [4, 4, '']],
])('"%s" becomes "%s" by its changed part alone', (before, after, [from, to, text]) =>
  expect(changedPart(before, after)).toEqual({ from, to, text }),
);

test.each([
  ['one line', undefined],
  ['a\nb\n', '\n'],
  ['a\r\nb\r\nc\n', '\r\n'],
  ['a\r\nb\nc\n', '\n'],
])('the lines of %j end with %j', (text, end) => expect(lineEndOf(text)).toBe(end));

test.each([
  ['a\r\nb\nc\rd', 'a\nB\nc\nd', 'a\r\nB\nc\rd'],
  ['a\r\nb\n', 'a\nnew\nb\n', 'a\r\nnew\nb\n'],
  ['a\r\nb', 'a\nb\n', 'a\r\nb\n'],
  ['a\r\nb\n', '', ''],
])('of %j, edited to %j, only touched lines lose their ends', (disk, text, kept) =>
  expect(withLineEndsOf(disk, text)).toBe(kept),
);
