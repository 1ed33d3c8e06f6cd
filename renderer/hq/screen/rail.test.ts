/*
 * Checks how the rail groups people and what a click on one of them picks. The grouping tests
 * build small companies from four starter people and compare groups as short strings. The table of
 * clicks runs `pickPerson` on a fixed order of four ids, with the keys, the earlier picks and the
 * open person varying.
 */
import { type ProjectGrant, STARTER_TEAM } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { railGroups, railOrder } from './railGroups';
import { pickPerson } from './railPicks';

const [maya, deniz, arda, lena] = STARTER_TEAM;
// Besides failing early, the check narrows the four from possibly undefined to people for the rest
// of the tests.
if (!maya || !deniz || !arda || !lena) throw new Error('The starter team has eight people.');

const grant = (name: string, team: readonly string[]): ProjectGrant => ({
  ...{ projectId: `/${name}`, name, scope: 'run', team, budgetUsdPerDay: 0, branches: ['main'] },
  grantedAt: 0,
});
/**
 * Turns each group into "label: names", so one comparison covers labels, members and both orders.
 */
const shown = (groups: ReturnType<typeof railGroups>) =>
  groups.map(({ label, members }) => `${label}: ${members.map(({ name }) => name).join(' ')}`);

// Lena has no department and goes to the first one: Product among the starter departments, Makers
// once the company lists just that. Maya and Arda then stand in departments that the company
// lacks, which follow the listed one.
test('people stand under their department, also under one that the company does not list', () => {
  const people = [maya, deniz, { ...arda, department: 'design' }, { ...lena, department: '' }];
  expect(shown(railGroups({ departments: [], grants: [] }, people, 'department'))).toEqual([
    'Product: Maya Lena',
    'Engineering: Deniz',
    'Design: Arda',
  ]);
  const departments = [{ id: 'engineering', name: 'Makers' }];
  expect(shown(railGroups({ departments, grants: [] }, people, 'department'))).toEqual([
    'Makers: Deniz Lena',
    'Product: Maya',
    'Design: Arda',
  ]);
});

// Deniz is on two teams and stands in both groups, yet once in the order. `old` has an empty team
// and drops out.
test('grouped by project, people stand on each of their teams, the others at the end', () => {
  const grants = [grant('garden', ['maya', 'deniz']), grant('tides', ['deniz']), grant('old', [])];
  const groups = railGroups({ departments: [], grants }, [maya, deniz, arda], 'project');
  expect(shown(groups)).toEqual(['garden: Maya Deniz', 'tides: Deniz', 'Company staff: Arda']);
  expect(railOrder(groups)).toEqual(['maya', 'deniz', 'arda']);
});

const ORDER = ['a', 'b', 'c', 'd'];
const KEYS = { shiftKey: false, metaKey: false, ctrlKey: false };
const [SHIFT, COMMAND] = [
  { ...KEYS, shiftKey: true },
  { ...KEYS, metaKey: true },
];

// The click is on `b` in every row. With the anchor `x`, which is not in the order, the range
// starts at the open `c` and gives `bc`. Command with nobody picked first takes in the open `d`,
// hence `db`.
test.each([
  ['a range from the person clicked last', { ids: [], anchor: 'd' }, SHIFT, undefined, 'bcd'],
  ['a range from the open person', { ids: ['d'] }, SHIFT, 'a', 'ab'],
  ['the person alone', { ids: [] }, SHIFT, undefined, 'b'],
  ['a range although the last one has left', { ids: [], anchor: 'x' }, SHIFT, 'c', 'bc'],
  ['the open person too', { ids: [] }, COMMAND, 'd', 'db'],
  ['one less', { ids: ['b', 'c'] }, COMMAND, 'd', 'c'],
  ['nobody', { ids: ['a', 'c'] }, KEYS, 'd', ''],
])('a click on a person picks %s', (_what, picks, keys, opened, ids) => {
  const { picks: after, handled } = pickPerson(picks, 'b', keys, ORDER, opened);
  expect(after.ids.join('')).toBe(ids);
  // Compared by identity: the last row alone passes the `KEYS` object itself, so it alone must be
  // left unhandled.
  expect(handled).toBe(keys !== KEYS);
});
