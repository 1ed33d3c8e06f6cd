/*
 * Checks the grouping, search and wording helpers of the launcher as plain functions, without
 * rendering anything. The grouping tests share one set of facts and compare each section as a
 * single line of text.
 */
import { expect, test } from 'vitest';
import { groupProjects, matchesProjectQuery, parentFolder } from './launcherSections';
import { formatAgoLong, gitFileFlag, greeting } from './launcherWords';

const project = (path: string, pinned = false) => ({
  path,
  name: path.split('/').at(-1) ?? '',
  pinned,
});
/**
 * The access times are small numbers because only their order matters. Projects that are not
 * listed count as 0.
 */
const facts = {
  homeDir: '/home/robin',
  openPaths: new Set(['/home/robin/code/tidebook']),
  lastAccessed: { '/home/robin/code/tidebook': 1, '/srv/Map': 9, '/srv/old': 2, '/work/App': 5 },
};
/**
 * An array inside a template string is joined with commas, so a section reads like "srv /srv:
 * Map,old". A section without a hint keeps the space before the colon.
 */
const shown = (paths: ReturnType<typeof project>[], query = '') =>
  groupProjects(paths, query, facts).map(
    ({ label, hint = '', projects }) => `${label} ${hint}: ${projects.map(({ name }) => name)}`,
  );

test('open projects come first, then pinned ones, then the folder that was used last', () => {
  // The first project is both pinned and open and must appear only under the open ones. The
  // folders then follow their newest project: srv with 9, work with 5, and code with 0 because
  // chart has no access time.
  const projects = [
    project('/home/robin/code/tidebook', true),
    project('/home/robin/code/chart'),
    project('/work/App'),
    project('/srv/old'),
    project('/srv/Map'),
    project('/srv/pinned', true),
  ];
  expect(shown(projects)).toEqual([
    'Open now : tidebook',
    'Pinned : pinned',
    'srv /srv: Map,old',
    'work /work: App',
    'code ~/code: chart',
  ]);
});

test('a search puts names that begin with it first, and of those the pinned ones', () => {
  // The ranks are 0 for apple, 1 for App and 3 for Map, which contains "ap" but does not begin
  // with it. The space before the query must not matter.
  const projects = [project('/srv/Map'), project('/work/App'), project('/work/apple', true)];
  expect(shown(projects, ' ap')).toEqual(['Results : apple,App,Map']);
  expect(shown(projects, 'tides')).toEqual([]);
});

test.each([
  ['work AP', true],
  ['app  srv', false],
  ['', true],
])('"%s" finds /work/App: %s', (query, isFound) => {
  // The words may match in any order and case, but one that is found nowhere, here "srv", is
  // enough to fail.
  expect(matchesProjectQuery(project('/work/App'), query)).toBe(isFound);
});

test.each([
  ['/a/b/', '/a'],
  ['/a', '/'],
  ['C:\\code\\app', 'C:\\code'],
  ['app', '/'],
])('%s stands in %s', (path, parent) => {
  expect(parentFolder(path)).toBe(parent);
});

test.each([
  [4, { name: ' Robin Vik ', email: 'r@x.example' }, 'Still up, Robin'],
  [11, { name: '', email: 'maya@x.example' }, 'Good morning, Maya'],
  [17, { name: 'Łukasz' }, 'Good afternoon, Łukasz'],
  [18, {}, 'Good evening'],
])('at %d o’clock %o is greeted with "%s"', (hour, user, words) => {
  expect(greeting(user, new Date(2026, 1, 1, hour))).toBe(words);
});

test.each([
  [0, 'Just now'],
  [3 * 3_600_000, '3h ago'],
  [2 * 86_400_000, '2d ago'],
])('an age of %d ms reads "%s"', (age, words) => {
  // The first argument is the moment described and the second is the current time, so the
  // difference is the age itself.
  expect(formatAgoLong(0, age)).toBe(words);
});

test.each([
  ['?', '?', '?'],
  ['U', 'D', 'U'],
  ['A', 'M', 'M'],
  ['R', ' ', 'R'],
  [' ', ' ', 'M'],
])('a file with "%s" in the index and "%s" in the folder shows %s', (index, working_dir, flag) => {
  // The state in the folder wins over the one in the index, except for a conflict; two blanks fall
  // back to M.
  expect(gitFileFlag({ index, working_dir })).toBe(flag);
});
