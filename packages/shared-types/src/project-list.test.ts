/*
 * Checks how additions, updates, removals and the active folder combine into a new project list,
 * and when the old list object is handed back. All cases share one stored list, so they hold only
 * while the function leaves its input unmodified.
 */
import { expect, test } from 'vitest';
import { applyProjectChanges } from './project-list';

const garden = { path: '/garden', name: 'My garden', pinned: true };
const shed = { path: '/shed', name: 'shed', projectId: 's1' };
const pond = { path: '/pond', name: 'pond' };
const stored = { projects: [garden, shed], activePath: '/shed' };

// In the joining case the moved shed reaches /garden after garden itself. The first entry of a
// path wins, so shed is dropped while the active path still follows the move.
test.each([
  [
    'adds a folder and makes it the active one',
    { add: [pond], activePath: '/pond' },
    [garden, shed, pond],
    '/pond',
  ],
  [
    'keeps the entry of a folder that is known',
    { add: [{ path: '/garden', name: 'garden' }] },
    [garden, shed],
    '/shed',
  ],
  [
    'changes single fields',
    { update: { '/shed': { pinned: true } } },
    [garden, { ...shed, pinned: true }],
    '/shed',
  ],
  [
    'follows a moved folder',
    { update: { '/shed': { path: '/barn' } } },
    [garden, { ...shed, path: '/barn' }],
    '/barn',
  ],
  [
    'joins a moved folder with its new entry',
    { update: { '/shed': { path: '/garden' } } },
    [garden],
    '/garden',
  ],
  ['forgets a folder, also as the active one', { remove: ['/shed', '/unknown'] }, [garden], null],
  [
    'leaves out what names no folder',
    { add: [{ name: 'x' } as never, null as never] },
    [garden, shed],
    '/shed',
  ],
])('a change of the project list %s', (_, changes, projects, activePath) => {
  expect(applyProjectChanges(stored, changes)).toEqual({ projects, activePath });
});

test('a change that changes nothing answers the same list', () => {
  // toBe compares identity, which toEqual would not. The added garden is a duplicate, so the
  // stored entries keep their places and objects.
  expect(applyProjectChanges(stored, { add: [garden], activePath: '/shed' })).toBe(stored);
});
