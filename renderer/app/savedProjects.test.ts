/*
 * Runs the saved-project functions against a fake bridge whose load and save share one local
 * variable, so the assertions read what a host would have stored.
 */
import type { FullState } from '@brenvik/shared-types';
import { afterEach, expect, test, vi } from 'vitest';
import { addSavedProject, openFolderAsProject } from './savedProjects';
import { installFakeBridge } from './testing/fakeBridge';

/** The next frame comes at once. */
vi.stubGlobal('requestAnimationFrame', (draw: () => void) => draw());

afterEach(() => {
  globalThis.bridge = undefined;
  globalThis.platform = undefined;
});

test('a known folder stays one entry with its own name, and is the active project once it is opened', async () => {
  const mine = { path: '/code/tidebook', name: 'My tides', pinned: true };
  let stored: Partial<FullState> = { savedProjects: [mine], activeProjectPath: '/other' };
  installFakeBridge({
    'dialog.openFolder': '/code/tidebook',
    'state.load': () => stored,
    'state.save': (state: Partial<FullState>) => {
      stored = state;
      return true;
    },
  });

  await addSavedProject({ path: '/code/tidebook', name: 'tidebook' });
  // The folder was known, so the change gave back the same list and nothing was saved; the active
  // path stays.
  expect(stored.activeProjectPath).toBe('/other');

  expect(await openFolderAsProject()).toEqual({ path: '/code/tidebook', name: 'tidebook' });
  // The stored entry keeps "My tides" and its pin, though the answer above carries the name made
  // from the path.
  expect(stored).toEqual({ savedProjects: [mine], activeProjectPath: '/code/tidebook' });
});

test('changes made at the same time are all kept, and a failed one stops none', async () => {
  let stored: Partial<FullState> = {};
  // The first save answers false, which the code under test turns into an error.
  let refusals = 1;
  const { callsOf } = installFakeBridge({
    'state.load': () => stored,
    'state.save': (state: Partial<FullState>) => {
      if (refusals-- > 0) return false;
      stored = state;
      return true;
    },
  });

  // All three start at once, but each loads only after the one before has settled.
  const added = await Promise.allSettled(
    ['/a', '/b', '/c'].map((path) => addSavedProject({ path, name: path })),
  );

  expect(added.map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled']);
  // "/b" loads a list without "/a", whose save was refused.
  expect(stored.savedProjects?.map(({ path }) => path)).toEqual(['/b', '/c']);
  expect(callsOf('menu.setState').at(-1)).toMatchObject([{ recent: ['/c', '/b'] }]);
});
