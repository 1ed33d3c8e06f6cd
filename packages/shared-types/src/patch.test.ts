/*
 * Pins down how a patch is cut into files, how its lines are classified and which unchanged lines
 * survive trimming. Results are compared whole, so their order counts too.
 */
import { expect, test } from 'vitest';
import { readPatchLines, splitPatchByFile, trimPatchContext } from './patch';

test('a patch is split into the sections of its files', () => {
  // The text before the first header and the quoted path both leave the path empty, so their lines
  // are dropped. The repeated x keeps its first place in the map but takes the last section.
  const patch = [
    ...['before', 'diff --git a/x b/x', '+1', 'diff --git a/old name b/new name', '+2'],
    ...['diff --git "a/\\303\\251" "b/\\303\\251"', '+lost', 'diff --git a/x b/x', '+3', ''],
  ].join('\n');
  expect([...splitPatchByFile(patch)]).toEqual([
    ['x', 'diff --git a/x b/x\n+3\n'],
    ['new name', 'diff --git a/old name b/new name\n+2\n'],
  ]);
});

test.each([
  ['@@ -1 +1 @@', 'hunk'],
  ['--- a/x', 'meta'],
  ['index 1..2', 'meta'],
  ['+a', 'added'],
  ['-a', 'removed'],
  ['\\ No newline at end of file', 'context'],
  ['', 'context'],
])('the line "%s" is read as %s', (text, kind) => {
  expect(readPatchLines(text)).toEqual([{ kind, text }]);
});

test('unchanged lines far from a change become a gap, and none ends the list', () => {
  // Index 9 is the change, so a radius of 3 keeps indexes 6 to 12. The first six lines become one
  // gap, and the last eight vanish without one.
  const body = Array.from({ length: 21 }, (_, index) => (index === 9 ? '+new' : ` ${index + 1}`));
  const patch = ['diff --git a/x b/x', '--- a/x', '+++ b/x', '@@ -1,20 +1,21 @@', ...body];
  const rows = trimPatchContext(patch.join('\n'));
  expect(rows.map((row) => (row.kind === 'gap' ? row.hidden : row.text))).toEqual([
    ...[6, ' 7', ' 8', ' 9', '+new', ' 11', ' 12', ' 13'],
  ]);
  expect(trimPatchContext('diff --git a/x b/x\n@@ -1 +1 @@\n same\n')).toEqual([]);
});

test('a changed line that looks like a file header is shown', () => {
  const header = 'diff --git a/x.sql b/x.sql\nindex 1..2\n--- a/x.sql\n+++ b/x.sql';
  // The second header ends the body again, so its own --- and +++ lines are left out.
  const patch = `${header}\n@@ -1,2 +1,2 @@\n--- drop all\n+++ counter\n${header}\n@@ -9 +9 @@\n-x`;
  expect(trimPatchContext(patch)).toEqual([
    { kind: 'removed', text: '--- drop all' },
    { kind: 'added', text: '+++ counter' },
    { kind: 'removed', text: '-x' },
  ]);
});
