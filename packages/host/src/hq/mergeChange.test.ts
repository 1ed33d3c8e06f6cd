/*
 * Checks the three-way join of a company record. Each row gives what one window wrote, what is
 * stored by then, and the record that must come out, all grown from one shared `base`. The rows
 * cover separate fields, lists matched by key, removals and a clash over one field.
 */
import { expect, test } from 'vitest';
import { mergeChange } from './mergeChange';

const garden = { projectId: 'garden', team: ['ada', 'ben'], budgetUsdPerDay: 0 };
const kitchen = { projectId: 'kitchen', team: [], budgetUsdPerDay: 0 };
/**
 * Only garden is in the base, so a side without it has taken it back, while a side with kitchen
 * has added it.
 */
const base = { name: 'Ours', dailyBudgetUsd: 5, grants: [garden] };

test.each([
  [
    'different fields',
    { ...base, name: 'Mine' },
    { ...base, dailyBudgetUsd: 9 },
    { ...base, name: 'Mine', dailyBudgetUsd: 9 },
  ],
  [
    'a new project beside a new member',
    { ...base, grants: [garden, kitchen] },
    { ...base, grants: [{ ...garden, team: ['ada', 'ben', 'cleo'] }] },
    { ...base, grants: [{ ...garden, team: ['ada', 'ben', 'cleo'] }, kitchen] },
  ],
  [
    'one member gone, another come',
    { ...base, grants: [{ ...garden, team: ['ben'] }] },
    { ...base, grants: [{ ...garden, team: ['ada', 'ben', 'cleo'], path: '/rooms/garden' }] },
    { ...base, grants: [{ ...garden, team: ['ben', 'cleo'], path: '/rooms/garden' }] },
  ],
  [
    'a project taken back',
    { ...base, grants: [] },
    { ...base, grants: [garden, kitchen] },
    { ...base, grants: [kitchen] },
  ],
  [
    'the same field: the later one',
    { ...base, name: 'Mine' },
    { ...base, name: 'Theirs' },
    { ...base, name: 'Mine' },
  ],
])('two windows change %s, and both changes stay', (_, mine, stored, expected) => {
  // The order of a list counts: stored entries keep their places, and those that only `mine` has
  // follow.
  expect(mergeChange(base, mine, stored)).toEqual(expected);
});
