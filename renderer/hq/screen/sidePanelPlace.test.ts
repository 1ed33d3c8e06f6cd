/*
 * Checks which projects the side panel offers, which place it follows and which folder it ends up
 * showing. All tests share one set of grants and four tickets of the project `tides`, and the
 * tables vary just the focus or the place.
 */
import type { OfficeTicket, ProjectGrant, TicketStage } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { panelProjects, placeInFocus, shownPlace } from './sidePanelPlace';

const grant = (name: string, more: Partial<ProjectGrant> = {}): ProjectGrant => ({
  ...{ projectId: name, name, path: `/${name}`, scope: 'run', team: [], branches: [] },
  ...{ budgetUsdPerDay: 0, grantedAt: 0 },
  ...more,
});
const ticket = (id: string, stage: TicketStage, updatedAt: number): OfficeTicket => ({
  ...{ ref: { id, key: id, title: id, projectId: 'tides' }, stage, updatedAt, history: [] },
  ...{ reviewRounds: 0, qaRounds: 0, detail: { worktree: `/trees/${id}` } },
});
/**
 * `film` is a room without code, so the panel must not offer it.
 */
const grants = [grant('garden'), grant('tides'), grant('film', { kind: 'space' })];
/**
 * `/tides` is both granted and open in the editor. It must appear once, under the name from the
 * grant.
 */
const projects = panelProjects({ grants }, [
  { path: '/tides', name: 'Tides' },
  { path: '/notes', name: 'Notes' },
]);
const partOf = (parentId: string, part: OfficeTicket) => ({
  ...part,
  ref: { ...part.ref, parentId },
});
/**
 * `d` has no worktree of its own, but `c` is a part of it and has one, so following `d` leads to
 * `/trees/c`.
 */
const tickets = [
  ticket('a', 'in-progress', 1),
  ticket('b', 'done', 2),
  partOf('d', ticket('c', 'in-qa', 3)),
  { ...ticket('d', 'in-progress', 0), detail: {} },
];

test('the side panel offers the projects of the company, then the other open ones', () =>
  expect(projects.map(({ name }) => name)).toEqual(['garden', 'tides', 'Notes']));

// In the first row a ticket and a project are both given, and the ticket wins. `b` is done, so its
// project is followed and not its tree.
test.each([
  ['the ticket that is open', 'a', 'garden', { project: '/tides', worktree: '/trees/a' }],
  [
    'the part that is built of an open ticket',
    'd',
    null,
    { project: '/tides', worktree: '/trees/c' },
  ],
  ['the project of a finished ticket', 'b', null, { project: '/tides' }],
  ['the chosen project', null, 'garden', { project: '/garden' }],
  ['nothing for a room without code', null, 'film', undefined],
])('it follows %s', (_what, ticketId, projectId, place) =>
  expect(placeInFocus(projects, tickets, { ticketId, projectId })).toEqual(place),
);

// The trees read `ca`: `c` was updated at 3 and `a` at 1, while the finished `b` and the treeless
// `d` are left out. An unknown project falls back to the first one offered.
test.each([
  [{ project: '/tides', worktree: '/trees/a' }, '/trees/a', 'ca'],
  [{ project: '/tides', worktree: '/trees/b' }, '/tides', 'ca'],
  [{ project: '/gone', worktree: '/trees/a' }, '/garden', ''],
  [undefined, '/garden', ''],
])('the place %o shows the folder %s', (place, folder, trees) => {
  const shown = shownPlace(projects, tickets, place);
  expect(shown.folder).toBe(folder);
  expect(shown.trees.map(({ ref }) => ref.id).join('')).toBe(trees);
});
