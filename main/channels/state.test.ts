/*
 * Checks which projects are stored while fake windows show projects and close, with a temporary
 * state folder and a fake clock.
 */
import type { FullState } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test, vi } from 'vitest';
import { fakeWindow } from '../daemon/test/fakeWindow';

test('the next start opens the projects of all windows that were open, also when they closed one by one', async () => {
  // The folder and the clock are set before the dynamic imports, so that the modules already find
  // them when they load.
  vi.stubEnv('BRENVIK_STATE_DIR', temporaryFolder());
  vi.useFakeTimers();
  const { installHostBridge } = await import('../host');
  const { pageCalls } = await import('../pageChannels');
  const { registerStateChannels } = await import('./state');
  installHostBridge();
  registerStateChannels();
  const [one, two, three] = [fakeWindow(), fakeWindow(), fakeWindow()];
  const show = ({ window }: typeof one, paths: string[], active: string | null) =>
    pageCalls.request(window, 'state:setOpenProjects', [paths, active]);
  const stored = async () => {
    const state = (await pageCalls.request(one.window, 'state:load', [])) as FullState;
    return [state.openProjects.map(({ projectPath }) => projectPath), state.activeProjectPath];
  };

  await show(one, ['/a', '/b'], '/a');
  await show(two, ['/b', '/c'], '/c');
  await show(three, [], null);
  // "/b" is open in two windows but listed once, and the empty third window leaves the active path
  // alone.
  expect(await stored()).toEqual([['/a', '/b', '/c'], '/c']);

  two.happen('closed');
  await vi.advanceTimersByTimeAsync(60_000);
  // Other windows stayed open for a minute after this one closed, so "/c" is dropped from the
  // list. It remains the active path until another is shown.
  expect(await stored()).toEqual([['/a', '/b'], '/c']);

  await show(three, ['/d'], '/d');
  one.happen('closed');
  three.happen('closed');
  await vi.advanceTimersByTimeAsync(60_000);
  // The last two windows closed with no time between them, so the projects of both are kept.
  expect(await stored()).toEqual([['/a', '/b', '/d'], '/d']);
  vi.useRealTimers();
});
