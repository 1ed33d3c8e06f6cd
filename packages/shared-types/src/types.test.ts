import { expect, test } from 'vitest';
import { chatAttachmentCapability, chatAttachmentProvenance, isPathInside } from './types';

test.each([
  ['/p/w/', '/p/w', true],
  ['/p/w/', '/p/w\\x', true],
  ['/p/w', '/p/w/x/y', true],
  ['/p/w', '/p/wx', false],
  ['/P/w', '/p/w/a', false],
  ['/', '/a', false],
  ['', '/a', false],
])('whether "%s" holds "%s": %s', (root, candidate, inside) => {
  expect(isPathInside(root, candidate)).toBe(inside);
});

test('a pasted image stays one when the clipboard folder lies in the project', () => {
  const roots = { clipboardRoot: '/p/state/images', worktreePath: '/p' };
  const paths = ['/p/state/images/1.png', '/p/logo.png', '/other/1.png'];
  expect(paths.map((path) => chatAttachmentProvenance(path, roots))).toEqual([
    'clipboard',
    'project',
    'external',
  ]);
  expect(chatAttachmentProvenance('/p/logo.png', {})).toBe('external');
});

test('only known providers take attachments', () => {
  expect(chatAttachmentCapability('openai')?.kinds).toEqual(['image']);
  const others = ['cursor', '', undefined, 'constructor'];
  expect(others.map(chatAttachmentCapability)).toEqual([null, null, null, null]);
});
