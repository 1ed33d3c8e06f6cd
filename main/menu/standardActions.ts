import type { StandardAction } from '@brenvik/shared-types';
import type { ShellWindow, WindowState } from '@brenvik/shell/contract';
import { listen } from '../pageChannels';
import { requestQuit } from '../quit';
import { getTrackedWindows } from '../windowManager';

/** A channel between the bridge and this process. */
const RUN = 'menu:standard';

const toggle = (state: WindowState) => (window: ShellWindow) =>
  window.setState(window.state === state ? 'normal' : state);

/** What the menu's standard items do, as far as a page cannot do it itself. */
const ACTIONS: Readonly<Partial<Record<StandardAction, (window: ShellWindow) => unknown>>> = {
  undo: (window) => window.edit('undo'),
  redo: (window) => window.edit('redo'),
  cut: (window) => window.edit('cut'),
  paste: (window) => window.edit('paste'),
  minimize: (window) => window.setState('minimized'),
  zoomWindow: toggle('maximized'),
  toggleFullScreen: toggle('fullscreen'),
  bringAllToFront: () => Promise.all(getTrackedWindows().map((window) => window.focus())),
  toggleDeveloperTools: (window) => window.toggleTools(),
  quit: () => requestQuit(),
};

export function registerStandardActions(): void {
  listen(RUN, (window, [action]) => {
    const run = Object.hasOwn(ACTIONS, String(action)) && ACTIONS[action as StandardAction];
    if (!run) return;
    void Promise.resolve(run(window)).catch(() => {
      // A shell without real windows cannot minimise one; the user sees that it stays.
    });
  });
}
