/*
 * Checks how the dialog's form and the surrounding facts become the record to save, and which
 * start branches the dialog shows. Most cases go through one helper that fills the form from the
 * stored record, applies the user's changes and builds the new record. They pin down which fields
 * the form replaces and which ones survive a save.
 */
import type { ProjectGrant } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { formOf, type GrantFacts, type GrantForm, grantOf, startBranchesOf } from './grantForm';

/**
 * The blank entry and the stray spaces in startBranches are deliberate: they must come out as
 * ['main', 'next'].
 */
const FACTS: GrantFacts = {
  kind: 'code',
  team: ['kai'],
  startBranches: 'main, , next ',
  hasPartialSandbox: false,
  now: 36,
};
/**
 * process, spareDesks and extraDesks have no field in the form, so a save must carry them over.
 * The budget of 5 is what an unreadable limit like "1.2.3" falls back to.
 */
const STORED: ProjectGrant = {
  projectId: '/code/tides',
  name: 'tides',
  scope: 'run',
  team: [],
  budgetUsdPerDay: 5,
  branches: ['main'],
  grantedAt: 7,
  process: { triage: false, reviewers: 2, qa: false },
  spareDesks: 2,
  extraDesks: 1,
};
/**
 * Later spreads win: changes override the form, and facts override FACTS. Without a grant the form
 * starts from its defaults.
 */
const saved = (facts: Partial<GrantFacts>, changes: Partial<GrantForm> = {}) =>
  grantOf({ ...formOf(facts.grant), ...changes }, { ...FACTS, ...facts });

// The blank purpose is left out, and so is allowPartialSandbox, because FACTS has no teammate with
// a partial sandbox. The empty limit is saved as 0.
test('a new project gets the usual process and nothing empty', () => {
  const project = { path: '/code/tides', name: 'tides' };
  expect(saved({ project }, { purpose: '  ', allowPartialSandbox: true, web: false })).toEqual({
    projectId: '/code/tides',
    name: 'tides',
    path: '/code/tides',
    scope: 'run',
    team: ['kai'],
    budgetUsdPerDay: 0,
    branches: ['main', 'next'],
    grantedAt: 36,
    process: { triage: true, reviewers: 1, qa: true },
    duties: [],
  });
});

// grantedAt stays 7 although now is 36, and the missing path is filled in from projectId.
test('saving a project keeps what the company has set itself', () => {
  expect(saved({ grant: STORED }, { scope: 'read', purpose: ' Tides ' })).toEqual({
    ...STORED,
    path: '/code/tides',
    scope: 'read',
    purpose: 'Tides',
    team: ['kai'],
    branches: ['main', 'next'],
    duties: [],
  });
});

// The new name leaves projectId alone. Branches end up empty even though the facts name some,
// since a room has none.
test('saving a room keeps its folder and its desks', () => {
  const room = { ...STORED, projectId: 'space-news-1', kind: 'space', path: '/rooms/news' };
  const changes = { name: ' News ', web: false, folders: [{ path: '/films', write: true }] };
  expect(saved({ kind: 'space', grant: room }, changes)).toEqual({
    ...room,
    ...changes,
    name: 'News',
    team: ['kai'],
    branches: [],
  });
});

test.each([
  ['', 0],
  ['7.5', 7.5],
  ['1.2.3', 5],
  ['.', 5],
])('the daily limit "%s" is saved as %s dollars where it was 5', (limit, dollars) =>
  expect(saved({ grant: STORED }, { limit }).budgetUsdPerDay).toBe(dollars),
);

// Only a stored list of exactly 'main' gives way to the repository's own branch; 'main, release'
// stays as it is.
test.each([
  [['main'], 'master', 'master'],
  [['main'], undefined, 'main'],
  [['main', 'release'], 'master', 'main, release'],
  [[], 'trunk', 'trunk'],
  [[], undefined, ''],
])('with %j stored and %s in the repository, work starts from "%s"', (branches, own, shown) =>
  expect(startBranchesOf({ ...STORED, branches }, own)).toBe(shown),
);
