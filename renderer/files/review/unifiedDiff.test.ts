/*
 * Checks the diff parser and the partial patches, the latter by letting git itself apply them in a
 * temporary repository. Each case of the table overwrites and stages plan.txt anew, so the cases
 * can share one folder. The last test parses a diff written by hand and needs no git.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildPartialPatch, parseUnifiedDiff } from './unifiedDiff';

let folder: string;
/**
 * execFileSync throws when git exits with an error, so a patch that git refuses fails the test
 * without a check of its own.
 */
const git = (args: string[], input?: string) =>
  execFileSync('git', args, { cwd: folder, input, encoding: 'utf8' });
const stagedText = () => git(['show', ':plan.txt']);

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'brenvik-diff-'));
  git(['init', '-q']);
});
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * buildPartialPatch writes the hunk alone, and git apply needs these lines to know the file.
 */
const HEADER = '--- a/plan.txt\n+++ b/plan.txt\n';

/** Stages the text, then writes the other one; answers the only hunk between them. */
function changeBetween(before: string, after: string) {
  writeFileSync(join(folder, 'plan.txt'), before);
  // A plain git diff compares the working file with the index, so the first text has to be staged
  // before the second is written. No commit is needed.
  git(['add', 'plan.txt']);
  writeFileSync(join(folder, 'plan.txt'), after);
  const [hunk] = parseUnifiedDiff(git(['diff', '--', 'plan.txt'])).hunks;
  if (!hunk) throw new Error('git shows no change.');
  return hunk;
}

// The last column is expected twice, in the index and in the file. In the case of a line above one
// without its end, git prints both removals before both additions, so A lands behind b, and b must
// gain a line feed: b\nA\n.
test.each([
  ['a removal without its replacement', 'a\nb\nc\n', 'a\nB\nc\n', ['-b'], 'a\nc\n'],
  ['an addition without the removal', 'a\nb\nc\n', 'a\nB\nc\n', ['+B'], 'a\nb\nB\nc\n'],
  ['one of two lines above a final blank line', 'a\n\n', 'A\nB\n\n', ['-a', '+A'], 'A\n\n'],
  ['a last line without its end', 'a\nb', 'A\nB', ['-b', '+B'], 'a\nB'],
  ['a line above one without its end', 'a\nb', 'A\nB', ['-a', '+A'], 'b\nA\n'],
  ['a line with a carriage return', 'a\r\nb\r\n', 'a\r\nB\r\nC\r\n', ['+C'], 'a\r\nb\r\nC\r\n'],
])('%s is staged, and discarded, alone', (_name, before, after, picks, staged) => {
  const hunk = changeBetween(before, after);
  const signs = { add: '+', del: '-', ctx: ' ', note: '\\', hunk: '@' };
  const chosen = new Set(
    hunk.rows.filter(({ kind, text }) => picks.includes(signs[kind] + text.replace('\r', ''))),
  );

  git(['apply', '--cached', '-'], HEADER + buildPartialPatch(hunk, 'old', chosen));
  expect(stagedText()).toBe(staged);

  // Context rows get into this set too, which changes nothing, because the builder keeps them
  // whether chosen or not.
  const rest = new Set(hunk.rows.filter((row) => !chosen.has(row)));
  git(['apply', '--reverse', '-'], HEADER + buildPartialPatch(hunk, 'new', rest));
  expect(readFileSync(join(folder, 'plan.txt'), 'utf8')).toBe(staged);
});

test('rows carry the numbers of both sides, and remarks none', () => {
  // Counting starts at 10 and 12. The context line uses up both, so the addition is 13 on the new
  // side and the removal 11 on the old. The line that only looks like a hunk header yields no row.
  const diff = [
    'diff --git a/plan.txt b/plan.txt',
    '@@ -10,2 +12,2 @@ beans',
    ' water',
    '+peas',
    '-corn',
    '\\ No newline at end of file',
    '@@ not a hunk',
    '',
  ].join('\n');
  const { rows, added, removed } = parseUnifiedDiff(diff);
  expect([added, removed]).toEqual([1, 1]);
  expect(rows.map(({ kind, oldNo, newNo, text }) => [kind, oldNo, newNo, text])).toEqual([
    ['hunk', null, null, 'beans'],
    ['ctx', 10, 12, 'water'],
    ['add', null, 13, 'peas'],
    ['del', 11, null, 'corn'],
    ['note', null, null, 'No newline at end of file'],
  ]);
});
