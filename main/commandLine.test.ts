import { expect, test } from 'vitest';
import { extractCliPath } from './commandLine';

test.each([
  [
    'the first argument that is no option',
    ['node', 'main.js', '--headless', ' ', '/garden'],
    false,
    '/garden',
  ],
  ['a path as it was typed', ['node', 'main.js', ' ../garden '], false, ' ../garden '],
  ['nothing but options', ['node', 'main.js', '--headless'], false, null],
  ['an application of its own', ['/opt/brenvik', '/garden'], true, '/garden'],
])('%s is the path of a launch', (_case, argv, isPackaged, path) => {
  expect(extractCliPath(argv, isPackaged)).toBe(path);
});
