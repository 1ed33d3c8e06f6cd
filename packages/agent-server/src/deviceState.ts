import type { HostRouter } from '@brenvik/host-core';
import { IPC, type Stop, stopAll } from '@brenvik/shared-types';
import { loadFullState, noteProjectUse, saveFullState } from '@brenvik/state';

/**
 * The desktop process answers these requests for its own windows, even while no service runs. Paired devices are
 * connected to the service, so it answers theirs.
 */
export function startDeviceState(router: HostRouter, stateDir: string): Stop {
  return stopAll([
    router.register(IPC.state.load, () => loadFullState(stateDir)),
    // Settings have a channel of their own, which checks them. The open tabs are those of the desktop's windows.
    router.register(IPC.state.save, (_, { settings, openProjects, ...state }) =>
      saveFullState(state, stateDir),
    ),
    router.register(IPC.state.setOpenProjects, (_, _paths, activePath) => {
      if (activePath) noteProjectUse(activePath, stateDir);
    }),
  ]);
}
