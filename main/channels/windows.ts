/*
 * Serves what a page asks about its own window, new windows, the clipboard and the move of a
 * project to another window. For a move, windowAt picks the target from the tracked windows, the
 * target is told to add the project, and the source is told to remove it only after the target has
 * handled that. A move that fails on the way leaves the project in its source window.
 */
import type { ShellWindow } from '@brenvik/shell/contract';
import { currentShell } from '../currentShell';
import { hostHandle } from '../host';
import { getTrackedWindows, sendToPage } from '../windowManager';
import { closeWindow, createWindow, markWindowEmpty, setInitialProject } from '../windows';

/** The first other window at this point of the screen. Which window is on top is not known. */
export function windowAt(
  x: number,
  y: number,
  windows: readonly ShellWindow[],
  source: ShellWindow | undefined,
): ShellWindow | undefined {
  // All four edges count as inside: a window at x 900 with width 1000 still contains x 1900. Where
  // windows overlap, the order of the list decides. Without a source, no window is left out.
  return windows.find(
    ({ id, bounds }) =>
      id !== source?.id &&
      x >= bounds.x &&
      x <= bounds.x + bounds.width &&
      y >= bounds.y &&
      y <= bounds.y + bounds.height,
  );
}

export function registerWindowChannels(): void {
  hostHandle('window:reload', async ({ window }) => window?.reload());
  hostHandle('window:close', async ({ window }) => window && closeWindow(window));
  hostHandle('window:copy', async ({ window }) => window?.edit('copy'));
  hostHandle('window:selectAll', async ({ window }) => window?.edit('selectAll'));
  hostHandle('window:new', async () => {
    markWindowEmpty(await createWindow());
  });
  hostHandle('window:newWithProject', async (_event, path) => {
    setInitialProject(await createWindow(), path);
  });
  hostHandle('window:transferProjectToWindow', async ({ window }, x, y, path) => {
    const target = windowAt(x, y, getTrackedWindows(), window);
    if (!target) return { transferred: false };
    sendToPage(target, 'window:projectAdded', path);
    // A page that is being reloaded misses the event, and the project would be in no window.
    if (!(await target.hasHandled())) return { transferred: false };
    // The order matters: if the source were told first and the target then failed, neither window
    // would show the project.
    if (window) sendToPage(window, 'window:projectRemoved', path);
    return { transferred: true };
  });
  hostHandle('clipboard:readText', () => currentShell().system.readText());
  hostHandle('clipboard:writeText', (_event, text) =>
    currentShell().system.writeText(typeof text === 'string' ? text : ''),
  );
}
