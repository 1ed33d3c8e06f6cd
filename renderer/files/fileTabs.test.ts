/*
 * Checks the tab functions and the path lookup with tables of cases. For the tabs, `read` turns a
 * short notation into a state, the case changes it, and `write` turns the result back, so that
 * states are compared as strings.
 */
import { expect, test } from 'vitest';
import { closeFileTabs, type FileTabs, markFileTab, openFileTab, renameFileTabs } from './fileTabs';
import { repoRelativePath } from './repoRelativePath';

/** "a *b c!" is three tabs: b is in front, c holds unsaved edits. */
const read = (text: string): FileTabs => {
  // Splitting an empty string gives one empty name; the filter drops it, so "" means no tabs and a
  // null `active`.
  const names = text.split(' ').filter(Boolean);
  const pathOf = (name: string) => `/${name.replace(/[*!]/g, '')}`;
  return {
    tabs: names.map((name) => ({ path: pathOf(name), isDirty: name.endsWith('!') })),
    active: names.filter((name) => name.startsWith('*')).map(pathOf)[0] ?? null,
  };
};
/**
 * Takes off the leading slash that `read` put on, so "*src/a!" survives the round trip.
 */
const write = ({ tabs, active }: FileTabs) =>
  tabs
    .map(({ path, isDirty }) => (path === active ? '*' : '') + path.slice(1) + (isDirty ? '!' : ''))
    .join(' ');

// The name "srcs" begins like the folder "src" but is not in it, so closing or renaming "/src"
// must leave it alone.
test.each<[string, (tabs: FileTabs) => FileTabs, string]>([
  ['a *b!', (tabs) => openFileTab(tabs, '/a'), '*a b!'],
  ['*a b', (tabs) => openFileTab(tabs, '/c'), 'a b *c'],
  ['*a b c', (tabs) => closeFileTabs(tabs, '/a'), 'b *c'],
  ['a *b c', (tabs) => closeFileTabs(tabs, '/a'), '*b c'],
  ['src/a *src/b srcs', (tabs) => closeFileTabs(tabs, '/src'), '*srcs'],
  ['*a', (tabs) => closeFileTabs(tabs, '/a'), ''],
  ['*src/a! srcs', (tabs) => renameFileTabs(tabs, '/src', '/lib/src'), '*lib/src/a! srcs'],
  ['a *b', (tabs) => markFileTab(tabs, '/a', true), 'a! *b'],
])('"%s" after %s is "%s"', (before, change, after) =>
  expect(write(change(read(before)))).toBe(after),
);

// Null is expected for the repository itself, for a path outside it, and for a file that is not in
// the list of conflicts.
test.each([
  ['/repo/src/a.txt', '/repo/', 'src/a.txt'],
  ['./src/a.txt', '/repo', 'src/a.txt'],
  ['/repo', '/repo', null],
  ['/other/src/a.txt', '/repo', null],
  ['/repo/src/b.txt', '/repo', null],
])('"%s" in "%s" is the conflicted file %s', (path, repository, name) =>
  expect(repoRelativePath(path, repository, [{ path: 'src/a.txt' }])).toBe(name),
);
