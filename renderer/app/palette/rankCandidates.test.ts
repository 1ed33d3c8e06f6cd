/*
 * Runs small hand-made lists through the ranking and looks at the order of titles and at how many
 * rows each group keeps.
 */
import { expect, test } from 'vitest';
import type { PaletteCandidate } from './paletteMatch';
import { rankCandidates } from './rankCandidates';

const row = (
  group: string,
  title: string,
  scope: PaletteCandidate['scope'] = 'command',
): PaletteCandidate => ({ id: `${group}/${title}`, group, title, scope });

const rows = [
  row('Project', 'Pin Project'),
  row('Git', 'Push'),
  row('Git', 'Pull'),
  row('View', 'Show Pins'),
  row('Settings', 'Appearance', 'settings'),
  row('Extra', 'Digit Picker'),
];
/**
 * Settings and Extra are left out on purpose: both rank behind the named groups, and with equal
 * scores they stay in the order in which they were met.
 */
const order = { groupOrder: ['View', 'Project', 'Git'] };

// For "git", Push and Pull match by their group alone, 0.35 each. "Digit Picker" scores 43.88 by
// its title, yet its group comes later because the query names Git.
test.each([
  [
    'an empty query keeps the order of the groups and of their rows',
    '',
    ['Show Pins', 'Pin Project', 'Push', 'Pull', 'Appearance', 'Digit Picker'],
  ],
  [
    'a group that the query names comes first, equal scores in the order of the alphabet',
    'git',
    ['Pull', 'Push', 'Digit Picker'],
  ],
  ['a prefix leaves the other kinds of rows out', '@p', ['Appearance']],
])('%s', (_, query, titles) => {
  expect(rankCandidates(rows, query, order).map(({ title }) => title)).toEqual(titles);
});

test('each group keeps its best rows, up to its own limit or the common one', () => {
  const many = ['A', 'B'].flatMap((group) =>
    Array.from({ length: 12 }, (_, place) => row(group, `entry ${place}`)),
  );
  const sizes = (options?: Parameters<typeof rankCandidates>[2]) => {
    const found = rankCandidates(many, 'entry', options);
    return ['A', 'B'].map((group) => found.filter((entry) => entry.group === group).length);
  };
  expect(sizes()).toEqual([8, 8]);
  // The limit of B replaces the common one, even where it is larger.
  expect(sizes({ limitPerGroup: 3, limits: { B: 10 } })).toEqual([3, 10]);
});
