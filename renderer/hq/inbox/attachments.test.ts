/*
 * Checks how file names are sorted into kinds, which may be opened directly, and how sizes are
 * written.
 */
import { expect, test } from 'vitest';
import { canOpenDirectly, fileKindOf, formatFileSize } from './attachments';

// A bare "mp4" counts as a video, because without a dot the whole name is taken as the extension.
// It still does not open directly, which needs a dot after the first character.
test.each([
  ['notes.MD', 'doc', true],
  ['cut/final.mp4', 'video', true],
  ['mp4', 'video', false],
  ['.env', 'file', false],
  ['a.folder/run', 'file', false],
  ['install.sh', 'file', false],
  ['clip', 'file', false],
] as const)('%s is a %s and opens directly: %s', (name, kind, opens) =>
  expect([fileKindOf(name), canOpenDirectly(name)]).toEqual([kind, opens]),
);

// Kilobytes are rounded, so 1536 / 1024 = 1.5 gives "2 KB". Megabytes keep one decimal.
test.each([
  [undefined, ''],
  [0, ''],
  [1023, '1023 B'],
  [1024, '1 KB'],
  [1536, '2 KB'],
  [1_048_576, '1.0 MB'],
  [1_572_864, '1.5 MB'],
])('%s bytes are "%s"', (bytes, text) => expect(formatFileSize(bytes)).toBe(text));
