/*
 * Sends searches and replacements through a test host, against real folders written to disk for
 * each test. The table of queries runs twice, once with `PATH` as it is and once with a `PATH`
 * that leads nowhere, and both runs expect the same hits, so the two ways of searching have to
 * agree on columns, order and filters. The tests after it cover the limit on matches, the excerpt
 * of a long line, replacing, and a pattern that takes too long.
 */
import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { SearchOptions } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { startTestHost } from '../test/testHost';

function projectWith(files: Readonly<Record<string, string | Buffer>>): string {
  const folder = temporaryFolder();
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), text);
  }
  return folder;
}

/**
 * "ö" and "ß" are one character each but two bytes in UTF-8, so a column counted in bytes would
 * show. Fifteen characters stand before "Tree" in the first line, which gives column 16; bytes
 * would give 18.
 */
const FILES = {
  'src/Größe "1".ts': 'const größe = "Tree";\r\n  grows(tree, street); // tree\r\n',
  'src/deep/b.css': '.tree { color: $1 }\n',
  'docs/tree.md': 'A tree (a+b).\n',
  'picture.bin': Buffer.from([0, 1, 2, 0x74, 0x72, 0x65, 0x65]),
  'node_modules/tree/index.js': 'tree',
};

afterEach(() => {
  vi.unstubAllEnvs();
});

describe.each(['with ripgrep', 'without it'])('%s', (way) => {
  /** Every hit as "file:line:column+length". */
  async function hits(folder: string, query: string, options: SearchOptions = {}) {
    // No `rg` is found on this path, so the child process cannot start and `searchLines` turns to
    // `searchFiles`.
    if (way === 'without it') vi.stubEnv('PATH', '/nowhere');
    const answer = await startTestHost().invoke('search:searchInProject', folder, query, options);
    if (!answer.success) return answer.error;
    return answer.results.flatMap(({ relativePath, matches }) =>
      matches.map(({ line, column, length }) => `${relativePath}:${line}:${column}+${length}`),
    );
  }

  test.each<[string, SearchOptions, string[]]>([
    [
      'tree',
      { wholeWord: true },
      [
        'docs/tree.md:1:3+4',
        'src/Größe "1".ts:1:16+4',
        'src/Größe "1".ts:2:9+4',
        'src/Größe "1".ts:2:27+4',
        'src/deep/b.css:1:2+4',
      ],
    ],
    ['Tree', { caseSensitive: true }, ['src/Größe "1".ts:1:16+4']],
    ['(a+b)', {}, ['docs/tree.md:1:8+5']],
    ['-b', {}, []],
    ['s\\w+t\\b', { useRegex: true }, ['src/Größe "1".ts:2:15+6']],
    [
      'tree',
      { includePattern: 'src, *.md', excludePattern: '**/*.ts' },
      ['docs/tree.md:1:3+4', 'src/deep/b.css:1:2+4'],
    ],
    ['tree', { excludePattern: 'src/, docs/**' }, []],
    ['^\\.(tr)(?=ee)', { useRegex: true }, ['src/deep/b.css:1:1+3']],
  ])('"%s" with %j is found at the right places', async (query, options, expected) => {
    const folder = projectWith(FILES);
    writeFileSync(join(folder, '.gitignore'), 'node_modules\n');
    // ripgrep heeds a `.gitignore` only inside a repository, and an empty `.git` folder is enough
    // for that.
    mkdirSync(join(folder, '.git'));
    // The link leads back to the project folder itself. A search that followed it would report the
    // same files again under `src/up`.
    symlinkSync('..', join(folder, 'src/up'));
    expect(await hits(folder, query, options)).toEqual(expected);
  });

  test('a broken pattern says what is wrong with it', async () => {
    expect(await hits(projectWith(FILES), '(tree', { useRegex: true })).toContain(
      'Unterminated group',
    );
  });
});

test('a flood of matches ends early and says so', async () => {
  // Each file holds 4000 matches, one file on a single line and the other on 4000 lines. Whichever
  // comes first, the limit of 5000 falls within the second, if need be in the middle of its only
  // line.
  const folder = projectWith({ 'a.txt': 'tree '.repeat(4000), 'b.txt': 'tree\n'.repeat(4000) });
  const answer = await startTestHost().invoke('search:searchInProject', folder, 'tree', {});
  expect(answer).toMatchObject({ success: true, totalMatches: 5000, truncated: true });
});

test('a match far to the right of a very long line comes with the text around it', async () => {
  // Nine thousand times eight characters stand before the match, hence column 72,001. The excerpt
  // begins 100 characters earlier, at offset 71,900, so cutting off its first 100 leaves the match
  // in front.
  const folder = projectWith({ 'a.js': `${'var a=1;'.repeat(9000)}tree()${'b();'.repeat(9000)}` });
  const answer = await startTestHost().invoke('search:searchInProject', folder, 'tree', {});
  const match = answer.success ? answer.results[0]?.matches[0] : undefined;
  expect(match).toMatchObject({ column: 72_001, contentStart: 71_900 });
  expect(match?.lineContent.slice(100)).toMatch(/^tree\(\)b\(\);.{250,}$/);
});

test('one match, one file or the whole project is replaced, with groups only in patterns', async () => {
  const { invoke } = startTestHost();
  const folder = projectWith(FILES);
  const file = join(folder, 'src/Größe "1".ts');

  // The last two arguments are line and column. The same line has another "tree" at column 27,
  // which has to stay, and "$1" goes in as it stands because the query is no pattern.
  await invoke('search:replaceInFile', file, 'tree', '$1', { wholeWord: true }, 2, 9);
  expect(readFileSync(file, 'utf8')).toBe(
    'const größe = "Tree";\r\n  grows($1, street); // tree\r\n',
  );
  const options = { useRegex: true, excludePattern: 'docs' };
  // Only the "tree" at the end of the comment stands before a line end here, so `$` has to match
  // in front of "\r\n". The groups are "t" and "ree", and "$$" stands for one dollar sign:
  // "reet$".
  expect(await invoke('search:replaceAll', folder, '(t)(ree)$', '$2$1$$', options)).toEqual({
    success: true,
    replaced: 1,
    files: 1,
  });
  expect(readFileSync(file, 'utf8')).toContain('// reet$\r\n');
  expect(readFileSync(join(folder, 'docs/tree.md'), 'utf8')).toBe(FILES['docs/tree.md']);
});

test('a pattern that would run for ages is stopped, and everything else goes on', async () => {
  const { invoke } = startTestHost();
  // The nested repetition can split the letters in a number of ways that doubles with each further
  // "a", and the "!" makes every one of them fail.
  const folder = projectWith({ 'a.txt': `${'a'.repeat(40)}!` });
  const answer = await invoke('search:replaceAll', folder, '(a+)+$', 'b', { useRegex: true });
  expect(answer).toMatchObject({ success: false, error: expect.stringContaining('too long') });
});
