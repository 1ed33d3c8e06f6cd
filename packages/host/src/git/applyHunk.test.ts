/*
 * Checks `applyHunk` in the forward direction on small files held in memory. The table compares
 * the result as text, with undefined for a hunk that must be refused; the last test compares
 * bytes, because its file is not valid UTF-8.
 */
import { expect, test } from 'vitest';
import { applyHunk } from './applyHunk';

/**
 * The counts of 9 are mere filler: `readHunk` uses the two start numbers and takes its lines from
 * what follows.
 */
const hunk = (start: number, ...lines: readonly string[]) =>
  `@@ -${start},9 +${start},9 @@\n${lines.join('\n')}\n`;
const NO_BREAK = '\\ No newline at end of file';

test.each([
  ['a change', 'a\nb\nc\n', hunk(1, ' a', '-b', '+B', ' c'), 'a\nB\nc\n'],
  ['a change above a final blank line', 'a\nb\n\n', hunk(1, ' a', '-b', '+B'), 'a\nB\n\n'],
  ['lines that have moved down', 'new\nnew\na\nb\n', hunk(1, ' a', '-b'), 'new\nnew\na\n'],
  ['the nearest of two places', 'a\nb\nx\na\nb\n', hunk(4, ' a', '-b'), 'a\nb\nx\na\n'],
  ['a final break that goes', 'a\nb\n', hunk(1, ' a', '-b', '+b', NO_BREAK), 'a\nb'],
  ['a final break that comes', 'a\nb', hunk(1, ' a', '-b', NO_BREAK, '+b'), 'a\nb\n'],
  ['a line after one without a break', 'a', hunk(1, ' a', NO_BREAK, '+b'), 'a\nb\n'],
  ['stored carriage returns', 'a\r\nb\r\n', hunk(1, ' a\r', '-b\r', '+B\r'), 'a\r\nB\r\n'],
  ['returns that only the disk has', 'a\r\nb\r\n', hunk(1, ' a', '-b', '+B'), 'a\r\nB\r\n'],
  ['lines that are gone', 'a\nX\n', hunk(1, ' a', '-b'), undefined],
  ['lines for an empty file', '', hunk(0, '+a'), 'a\n'],
  ['lines without a place', 'a\n', hunk(0, '+b'), undefined],
  ['another file', 'a\n', `${hunk(1, ' a')}diff --git a/x b/x\n`, undefined],
])('%s', (_, file, text, expected) => {
  expect(applyHunk(Buffer.from(file), text, false)?.toString()).toBe(expected);
});

test('lines in another encoding keep their bytes, and none is made up', () => {
  // In latin1 "é" is the single byte E9, which decodes to U+FFFD. The unchanged line is found in
  // that form, but copied from the file's bytes.
  const latin = Buffer.from('caf\xe9\nb\n', 'latin1');
  expect(applyHunk(latin, hunk(1, ' caf\uFFFD', '-b', '+B'), false)).toEqual(
    Buffer.from('caf\xe9\nB\n', 'latin1'),
  );
  // Here U+FFFD is in an added line, and no original bytes exist to take its place.
  expect(applyHunk(latin, hunk(1, '-b', '+caf\uFFFD'), false)).toBeUndefined();
});
