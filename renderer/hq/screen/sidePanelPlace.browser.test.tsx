/*
 * Checks in a browser, with real `localStorage`, how the side panel's width is limited and how its
 * pinned place and the rail's grouping are read back. Storage is emptied after each test, so no
 * stored value reaches the next.
 */
import { afterEach, expect, test } from 'vitest';
import { loadRailGrouping } from './railGroups';
import {
  clampHqSidePanelWidth,
  loadHqSidePanelPlace,
  saveHqSidePanelPlace,
} from './sidePanelPlace';

afterEach(() => localStorage.clear());

// In a window of 1000 the widest panel leaves 420 beside it. At 700 the minimum of 340 wins, and
// fractions are rounded.
test.each([
  [900, 1000, 580],
  [100, 1000, 340],
  [480, 700, 340],
  [480.6, 1440, 481],
])('a side panel of %d pixels in a window of %d is %d wide', (width, room, expected) =>
  expect(clampHqSidePanelWidth(width, room)).toBe(expected),
);

// A worktree that is not a string is dropped and the project kept. Without a project, or with
// broken JSON, there is no place.
test.each([
  ['{"project":"/garden","worktree":"/trees/1"}', { project: '/garden', worktree: '/trees/1' }],
  ['{"project":"/garden","worktree":3}', { project: '/garden' }],
  ['{"worktree":"/trees/1"}', null],
  ['{"project', null],
])('%s is the pinned place %o', (stored, place) => {
  localStorage.setItem('brenvik-hq-side-panel-place', stored);
  expect(loadHqSidePanelPlace()).toEqual(place);
  saveHqSidePanelPlace(null);
  expect(loadHqSidePanelPlace()).toBeNull();
});

test('the rail is grouped by department unless it was left grouped by project', () => {
  expect(loadRailGrouping()).toBe('department');
  localStorage.setItem('brenvik.hq.railGrouping', 'Project');
  expect(loadRailGrouping()).toBe('department');
  localStorage.setItem('brenvik.hq.railGrouping', 'project');
  expect(loadRailGrouping()).toBe('project');
});
