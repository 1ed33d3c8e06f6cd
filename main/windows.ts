import { messageOf } from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';
import { loadGlobalState, loadSettings, updateGlobalState } from '@brenvik/state';
import { currentShell } from './currentShell';
import { logError } from './errorLog';
import { chromeColors, effectiveAppearance } from './frameColors';
import { closePuckWindow } from './orb/puckWindow';
import { STATE_DIR } from './stateDir';
import { isDev } from './version';
import { newWindowBounds } from './windowBounds';
import { getAllWindows, getTrackedWindows, trackWindow } from './windowManager';
import { zoomFactor } from './zoom';

const MINIMUM_SIZE = { width: 1000, height: 600 };
const BOUNDS_DEBOUNCE_MS = 500;

const opened = { empty: new Set<number>(), projects: new Map<number, string>() };

/** The page of this window restores no projects. */
export const markWindowEmpty = (window: ShellWindow) => opened.empty.add(window.id);
export const setInitialProject = (window: ShellWindow, path: string) =>
  opened.projects.set(window.id, path);

/** True once. After a reload the page restores what it showed before. */
export const takeEmptyFlag = (window: ShellWindow) => opened.empty.delete(window.id);
export function takeInitialProject(window: ShellWindow): string | null {
  const path = opened.projects.get(window.id) ?? null;
  opened.projects.delete(window.id);
  return path;
}

function savedBounds() {
  try {
    return loadGlobalState(STATE_DIR)?.windowBounds;
  } catch {
    // The app also starts without its stored state, and tells the user.
    return undefined;
  }
}

let openingCount = 0;
export const isWindowOpening = () => openingCount > 0;

export async function createWindow(): Promise<ShellWindow> {
  openingCount += 1;
  try {
    return await openWindow();
  } finally {
    openingCount -= 1;
  }
}

async function openWindow(): Promise<ShellWindow> {
  const shell = currentShell();
  const saved = savedBounds();
  const others = getAllWindows().length;
  const areas = await shell.system.workAreas();
  const { x, y, width, height } = newWindowBounds(saved, areas, others);
  const window = await shell.open({
    page: { path: `/index.html?theme=${effectiveAppearance()}` },
    position: { x, y },
    size: { width, height },
    // The window must also fit on a small screen.
    minimum: {
      width: Math.min(MINIMUM_SIZE.width, width),
      height: Math.min(MINIMUM_SIZE.height, height),
    },
    colors: chromeColors(),
    maximized: !!saved?.isMaximized && others === 0,
  });
  watchWindow(window);
  trackWindow(window);
  // Test tools cannot work with a window that has the tools open.
  if (isDev() && !process.env.BRENVIK_NO_DEVTOOLS) window.toggleTools().catch(() => {});
  return window;
}

function watchWindow(window: ShellWindow): void {
  window.on('loaded', () => {
    const { zoomLevel } = loadSettings(STATE_DIR);
    if (typeof zoomLevel === 'number' && zoomLevel !== 0) void window.zoom(zoomFactor(zoomLevel));
  });
  window.on('console', (level, text, source, line) => {
    if (level === 'warn') logError('renderer:warn', `${text} (${source}:${line})`);
    if (level === 'error') logError('renderer:error', `${text} (${source}:${line})`);
  });
  window.on('loadFailed', (code, description, address) =>
    logError('did-fail-load', `${code} ${description} url=${address}`),
  );
  window.on('moved', () => saveWindowBounds(window));
  window.on('resized', () => saveWindowBounds(window));
  window.on('closeRequested', () => void closeWindow(window));
  window.on('closed', () => {
    forgetTimer(window);
    // Without an editor window the buttons of the orb have no effect.
    if (getTrackedWindows().every((other) => other === window)) closePuckWindow();
  });
}

const timers = new Map<number, NodeJS.Timeout>();

function forgetTimer(window: ShellWindow): void {
  clearTimeout(timers.get(window.id));
  timers.delete(window.id);
}

function saveWindowBounds(window: ShellWindow): void {
  forgetTimer(window);
  const save = () => {
    timers.delete(window.id);
    persistWindowBounds(window);
  };
  timers.set(window.id, setTimeout(save, BOUNDS_DEBOUNCE_MS));
}

export function saveWindowBoundsSync(window: ShellWindow): void {
  forgetTimer(window);
  persistWindowBounds(window);
}

/** The next window opens where this one was. */
export function closeWindow(window: ShellWindow): Promise<void> {
  saveWindowBoundsSync(window);
  return window.close();
}

export function boundsRecord({ bounds, state }: ShellWindow) {
  const { x, y, width, height } = bounds;
  return { x, y, width, height, isMaximized: state === 'maximized' };
}

function persistWindowBounds(window: ShellWindow): void {
  // A minimized or full-screen window keeps the bounds that it will return to.
  if (!window.isOpen || ['minimized', 'fullscreen'].includes(window.state)) return;
  const windowBounds = boundsRecord(window);
  try {
    updateGlobalState((state) => ({ ...state, windowBounds }), STATE_DIR);
  } catch (error) {
    // A full disk must not keep a window from closing.
    console.warn(`[windows] the window's bounds were not saved: ${messageOf(error)}`);
  }
}
