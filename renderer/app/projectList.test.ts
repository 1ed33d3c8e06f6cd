/*
 * Drives the project list against a fake host that keeps its own stored list, and reads the result
 * from the recent projects of the menu. The list lives in module state that outlasts a test, so
 * each test begins with start(), whose read puts that test's projects in place.
 */
import type { ProjectListChanges, SavedProject } from '@brenvik/shared-types';
import { applyProjectChanges } from '@brenvik/shared-types/project-list';
import { afterEach, expect, test, vi } from 'vitest';
import { menuState } from './menuState';
import { addProject, changeProjects, openFolderAsProject, readProjects } from './projectList';
import { installFakeBridge } from './testing/fakeBridge';

/** The next frame comes at once. */
vi.stubGlobal('requestAnimationFrame', (draw: () => void) => draw());

afterEach(() => {
  globalThis.bridge = undefined;
  globalThis.platform = undefined;
});

const at = (path: string): SavedProject => ({ path, name: path.slice(1) });
/** The menu offers what the page knows, the newest first. */
const shown = () => menuState().recent;

async function start(savedProjects: readonly SavedProject[]) {
  let stored = savedProjects;
  const host = installFakeBridge({
    'state.load': () => ({ savedProjects: stored, openProjects: [] }),
    'state.changeProjects': (changes: ProjectListChanges) => {
      // Rejects before `stored` is touched, so the host's list never holds /full.
      if (changes.add?.some(({ path }) => path === '/full'))
        return Promise.reject(new Error('disk full'));
      const list = applyProjectChanges({ projects: stored, activePath: null }, changes);
      stored = list.projects;
      return list;
    },
  });
  await readProjects();
  return { ...host, stored: () => stored };
}

test('a known folder is opened without a word to the host, under its own name', async () => {
  const mine = { path: '/tidebook', name: 'My tides', pinned: true };
  const { answer, callsOf } = await start([mine]);
  answer('dialog.openFolder', '/tidebook');

  // The chosen path alone would give the name "tidebook"; getting "My tides" and the pin back
  // shows that the known entry was used.
  expect(await openFolderAsProject()).toEqual(mine);
  expect([callsOf('state.load').length, callsOf('state.changeProjects')]).toEqual([1, []]);
});

test('changes show at once and are all kept; one that fails goes back', async () => {
  const { stored } = await start([at('/a')]);

  // Not awaited yet: all three changes are laid over the stored /a in the order of the calls,
  // which leaves /b and /full before the host's answers are taken in.
  const added = Promise.allSettled([
    addProject(at('/b')),
    addProject(at('/full')),
    changeProjects({ remove: ['/a'] }),
  ]);
  expect(shown()).toEqual(['/full', '/b']);

  expect((await added).map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
  expect([shown(), stored()]).toEqual([['/b'], [at('/b')]]);
});

test('what another window changes is there, also when an older answer comes after it', async () => {
  const { answer, emit } = await start([at('/a')]);
  // Stands in until load is called, which swaps in the resolver of the pending answer.
  let answerLate = (_state: object) => {};
  answer('state.load', () => new Promise((resolve) => (answerLate = resolve)));
  const reading = readProjects();
  // Has to come after the read has begun. The read remembers the list it started from, finds
  // another one when its answer arrives, and so drops the older projects in that answer.
  emit('state.onProjectsChanged', { projects: [at('/a'), at('/b')], activePath: null });
  answerLate({ savedProjects: [at('/a')], openProjects: [] });
  await reading;
  expect(shown()).toEqual(['/b', '/a']);
});
