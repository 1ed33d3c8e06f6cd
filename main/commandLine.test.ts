/*
 * Checks how extractCliPath picks the path: options and blank arguments are skipped, but spaces
 * around a real path are kept.
 */
import { expect, test } from 'vitest';
import { extractCliPath } from './commandLine';

test.each([
  [
    'the first argument that is no option',
    ['node', 'main.js', '--headless', ' ', '/garden'],
    '/garden',
  ],
  ['a path as it was typed', ['node', 'main.js', ' ../garden '], ' ../garden '],
  ['nothing but options', ['node', 'main.js', '--headless'], null],
])('%s is the path of a launch', (_case, argv, path) => {
  expect(extractCliPath(argv)).toBe(path);
});
