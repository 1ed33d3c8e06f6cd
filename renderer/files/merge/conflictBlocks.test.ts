/*
 * Checks the conflict parser by the line ranges it reports, and the helpers that settle a block or
 * find it again. The table gives each text in a shorthand, with the ranges expected and whether a
 * start marker was left without a whole block.
 */
import { expect, test } from 'vitest';
import { findBlockBySides, parseConflictBlocks, resolveBlockLines } from './conflictBlocks';

/**
 * Each blank starts a new line and each underscore becomes a blank, so BLOCK is five lines, 0 to
 * 4, the first being "<<<<<<< main".
 */
const text = (lines: string) => lines.split(' ').join('\n').replaceAll('_', ' ');
const BLOCK = '<<<<<<<_main ours ======= theirs >>>>>>>_beans';

test.each([
  ['no markers', 'a b', [], false],
  ['two blocks', `${BLOCK} between ${BLOCK}`, ['0-4', '6-10'], false],
  ['carriage returns', BLOCK.replaceAll(' ', '\r '), ['0-4'], false],
  ['an ancestor', '<<<<<<< ours |||||||_1f base ======= theirs >>>>>>>', ['0-6'], false],
  ['empty sides', '<<<<<<< ======= >>>>>>>', ['0-2'], false],
  ['a lone start above a block', `<<<<<<< ${BLOCK}`, ['1-5'], true],
  ['two separators', '<<<<<<< a ======= b ======= c >>>>>>>', [], true],
  ['a separator with a blank behind it', '<<<<<<< a =======_ b >>>>>>>', [], true],
  ['an ancestor without a separator', '<<<<<<< a ||||||| b >>>>>>>', [], true],
  ['eight signs', '<<<<<<<< a ======= b >>>>>>>>', [], false],
])('%s', (_name, lines, blocks, malformed) => {
  // After a start that leads nowhere the parser goes on with the very next line. That is why the
  // lone start at 0 sets malformed and the block at 1-5 is still found.
  const parsed = parseConflictBlocks(text(lines));
  expect(parsed.blocks.map(({ startLine, endLine }) => `${startLine}-${endLine}`)).toEqual(blocks);
  expect(parsed.malformed).toBe(malformed);
});

test('a block is settled by either side or both, and found again where it has moved', () => {
  const before = text(BLOCK);
  const block = findBlockBySides(before, 'ours', 'theirs');
  if (!block) throw new Error('It is there.');
  const lines = (['ours', 'theirs', 'both'] as const).map(
    (choice) => resolveBlockLines(before, block, choice).lines,
  );
  expect(lines).toEqual([['ours'], ['theirs'], ['ours', 'theirs']]);
  // One line put above shifts the start from 0 to 1, as the search goes by the sides and not by
  // line numbers.
  expect(findBlockBySides(`above\n${before}`, 'ours', 'theirs')?.startLine).toBe(1);
  expect(findBlockBySides(before.replace('ours', 'edited'), 'ours', 'theirs')).toBeUndefined();
});
