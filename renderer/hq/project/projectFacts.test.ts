/*
 * Checks the facts behind the project pane: who works there, what was spent, who can be sent, how
 * developers fared and which branches work starts from. The cases begin with an office derived
 * from an empty log and lay over it just the views, usage or tickets they need.
 */
import type { OfficeState, OfficeTicket } from '@brenvik/shared-types';
import { deriveOffice } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { exampleCompany, exampleRoster, HARBOUR, TIDEBOOK } from '../testing/exampleLog';
import { freeStaff, projectFacts, projectPeople, startBranches, teamHealth } from './projectFacts';

const company = exampleCompany(0);
const roster = exampleRoster;
const office = deriveOffice(roster, [], 0);
const grant = company.grants.find(({ projectId }) => projectId === TIDEBOOK)!;
/**
 * Merges the given fields into the agents that the office already has. An id that the office does
 * not know is silently ignored, so a misspelt name changes nothing.
 */
const withViews = (views: Record<string, object>): OfficeState => ({
  ...office,
  agents: Object.fromEntries(
    Object.entries(office.agents).map(([id, view]) => [id, { ...view, ...views[id] }]),
  ),
});

test('a project shows its work, its money of today and what still waits for the user', () => {
  // Arda is at the project but has failed, and Lena works elsewhere, so Kai alone counts as
  // working. With the day starting at 100, the entry at 90 is left out and the one at exactly 100
  // counts, which gives 1.5. Of the two questions "a" is decided, so one still waits.
  const state: OfficeState = {
    ...withViews({
      kai: { projectId: TIDEBOOK, runId: 'r1', phase: 'editing' },
      arda: { projectId: TIDEBOOK, runId: 'r2', phase: 'failed' },
      lena: { projectId: HARBOUR, runId: 'r3', phase: 'editing' },
    }),
    usage: [
      { ts: 90, projectId: TIDEBOOK, agentId: 'kai', usd: 4 },
      { ts: 100, projectId: TIDEBOOK, agentId: 'kai', usd: 1.5 },
      { ts: 110, projectId: HARBOUR, agentId: 'lena', usd: 2 },
    ],
    inbox: ['a', 'b'].map((id) => ({ id, kind: 'question', agentId: 'kai', title: id, body: '' })),
    decided: { a: 'applied' },
  };
  const { working, ...facts } = projectFacts(grant, state, 100);
  expect(working.map(({ id }) => id)).toEqual(['kai']);
  expect(facts).toEqual({ spentUsd: 1.5, inFlight: 0, waiting: 1 });
});

test('people of the lounge can be sent to a project until one of them is on a visit', () => {
  const names = (people: readonly { name: string }[]) => people.map(({ name }) => name).join(' ');
  expect(names(freeStaff(grant, company, roster, office))).toBe('Taro');
  // A visit moves Taro from the free people to the visitors, even when it is to this same project.
  const visited = withViews({ taro: { visiting: TIDEBOOK } });
  expect(names(freeStaff(grant, company, roster, visited))).toBe('');
  expect(names(projectPeople(grant, roster, visited).visitors)).toBe('Taro');

  // The project of Lena and Noor has left the company, and their own records do not know it yet.
  const without = company.grants.filter(({ projectId }) => projectId !== HARBOUR);
  // The roster is passed unchanged, so Lena and Noor become free because the company no longer has
  // their project.
  expect(names(freeStaff(grant, { ...company, grants: without }, roster, office))).toBe(
    'Lena Noor Taro',
  );
});

test('the record of a developer counts how often parts came back, also open ones', () => {
  // Makes a part, not a whole ticket, since it has a parent. The fields given by the case are
  // spread last and win over the defaults.
  const part = (id: string, more: Partial<OfficeTicket>): OfficeTicket => ({
    ...{ ref: { id, key: id, title: id, projectId: TIDEBOOK, parentId: 'whole' } },
    ...{ stage: 'in-progress', assignee: 'kai', reviewRounds: 0, qaRounds: 0 },
    ...{ history: [], updatedAt: 0, detail: {}, ...more },
  });
  // Kai has one finished part that came back once and an open one that came back twice: finished 1
  // of 2, back 3. First pass is 0 because the one finished part had come back. Arda has finished
  // nothing, so there is no share, and toEqual treats a missing field and an undefined one alike.
  const tickets = [
    part('a', { stage: 'done', reviewRounds: 1 }),
    part('b', { qaRounds: 2 }),
    part('c', { assignee: 'arda' }),
  ];
  const { members } = projectPeople(grant, roster, office);
  const records = teamHealth(grant, members, { ...office, tickets });
  expect(records.map(({ agent, ...record }) => [agent.id, record])).toEqual([
    ['arda', { finished: 0, assigned: 1, back: 0, stuck: 0, notes: 0 }],
    ['kai', { finished: 1, assigned: 2, firstPass: 0, back: 3, stuck: 0, notes: 0 }],
  ]);
});

// A lone "main" gives way to the repository's own first branch when that is known. Two branches
// stay as they are, and an empty list stays empty, for which ProjectPane shows "its main branch".
test.each([
  [['main'], 'master', 'master'],
  [['main'], undefined, 'main'],
  [['main', 'release'], 'master', 'main, release'],
  [[], 'master', ''],
])('work from %o in a repository that begins with %s starts from %s', (branches, first, shown) =>
  expect(startBranches({ branches }, first).join(', ')).toBe(shown),
);
