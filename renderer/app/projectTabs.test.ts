/*
 * Checks how a window's tabs are restored, merged with a place shared between devices, and
 * changed. The functions take a state and hand one back, so the cases compare whole states: the
 * tabs in order together with the active path.
 */
import { expect, test } from 'vitest';
import {
  closeTab,
  cycleTabs,
  mergeWorkspaceTabs,
  openTab,
  reorderTabs,
  restoreTabs,
  tabOf,
} from './projectTabs';

const open = (active: string | undefined, ...paths: string[]) => ({
  tabs: paths.map((path) => tabOf(path)),
  activePath: active,
});
const place = (by: 'desktop' | 'web', active: string | null, ...paths: string[]) => ({
  by,
  activeProjectPath: active,
  openProjectPaths: paths,
});

test('stored projects come back once each, with their names, and the last one stands in for a lost active one', () => {
  const state = {
    openProjects: [
      { projectPath: '/code/garden', projectName: 'Garden' },
      { projectPath: '' },
      { projectPath: '/code/tides' },
      { projectPath: '/code/garden' },
    ],
    activeProjectPath: '/code/gone',
  };
  // The entry without a path is skipped, and the second garden is dropped, so the first one's name
  // stays.
  expect(restoreTabs(state)).toEqual({
    tabs: [tabOf('/code/garden', 'Garden'), tabOf('/code/tides')],
    activePath: '/code/tides',
  });
});

// Every case starts from /a and /b with /a active. The place's `by` matters only to a desktop:
// from a browser it adds /c but not /d, from another desktop nothing. A web client takes the
// place's tabs in their order instead of its own.
test.each([
  ['no place keeps the window', 'desktop', null, open('/a', '/a', '/b')],
  ['a desktop keeps its tabs', 'desktop', place('desktop', '/c', '/c'), open('/a', '/a', '/b')],
  [
    'a desktop takes over what the browser was on, and only that',
    'desktop',
    place('web', '/c', '/c', '/d'),
    open('/c', '/a', '/b', '/c'),
  ],
  [
    'a browser follows the place',
    'web',
    place('desktop', '/b', '/c', '/b'),
    open('/b', '/c', '/b'),
  ],
  ['a browser opens a lone active project', 'web', place('desktop', '/d'), open('/d', '/d')],
  ['an empty place counts as none', 'web', place('desktop', null), open('/a', '/a', '/b')],
] as const)('%s', (_rule, client, left, expected) => {
  expect(mergeWorkspaceTabs(open('/a', '/a', '/b'), left, client)).toEqual(expected);
});

test('tabs open once, close to the last one, go round and take a new order', () => {
  const three = open('/b', '/a', '/b', '/c');
  // The tab that is already open wins, so "another name" is thrown away and only the active path
  // moves.
  expect(openTab(three, tabOf('/a', 'another name'))).toEqual({ ...three, activePath: '/a' });
  expect(closeTab(three, '/b')).toEqual(open('/c', '/a', '/c'));
  expect(closeTab(open('/a', '/a'), '/a')).toEqual(open(undefined));
  // Going round is a remainder: from /c (2 + 1 + 3) % 3 is 0, from /a (0 - 1 + 3) % 3 is 2. Adding
  // the length keeps a step back from going below zero.
  expect(cycleTabs({ ...three, activePath: '/c' }, 1).activePath).toBe('/a');
  expect(cycleTabs({ ...three, activePath: '/a' }, -1).activePath).toBe('/c');
  // An active path without a tab leads to the first tab, whichever way the step goes.
  expect(cycleTabs({ ...three, activePath: '/gone' }, -1).activePath).toBe('/a');
  expect(cycleTabs(open(undefined), 1)).toEqual(open(undefined));
  expect(reorderTabs(three, ['/c', '/gone', '/a'])).toEqual(open('/b', '/c', '/a', '/b'));
});
