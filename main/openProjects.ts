import type { ShellWindow } from '@brenvik/shell/contract';
import { type GlobalState, updateGlobalState } from '@brenvik/state';
import { isQuitting } from './quit';
import { STATE_DIR } from './stateDir';

/** When a user signs out, the windows close one after the other before the app ends. */
const ENDING_MS = 5_000;

/** The projects of each window. The next start opens them all, in one window. */
const shown = new Map<ShellWindow, readonly string[]>();

/** Notes what a window shows; answers what is to be stored of all windows together. */
export function noteOpenProjects(
  window: ShellWindow,
  paths: readonly string[],
): Pick<GlobalState, 'openProjectPaths'> {
  if (!shown.has(window)) window.on('closed', () => forget(window));
  shown.set(window, paths);
  return openInAllWindows();
}

const openInAllWindows = () => ({ openProjectPaths: [...new Set([...shown.values()].flat())] });

/** The last window keeps its projects: that is how most users quit. */
function forget(window: ShellWindow): void {
  shown.delete(window);
  setTimeout(() => {
    if (shown.size === 0 || isQuitting()) return;
    updateGlobalState((state) => ({ ...state, ...openInAllWindows() }), STATE_DIR);
  }, ENDING_MS).unref();
}
