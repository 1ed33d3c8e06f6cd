/*
 * Splits the state that a page sent over three stores: the global state, one record for each open
 * project, and the settings. They are written in this order, and the boolean tells the caller
 * whether all of it succeeded.
 */
import { type FullState, messageOf } from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';
import {
  ensureDirectories,
  saveProjectState,
  saveSettings,
  updateGlobalState,
} from '@brenvik/state';
import { STATE_DIR } from './stateDir';
import { boundsRecord } from './windows';

const GLOBAL_KEYS = [
  'activeProjectPath',
  'savedProjects',
  'sidebarWidth',
  'filePanelWidth',
  'sidebarCollapsed',
  'wallMode',
] as const;

/** Writes what a page sent; what it left out stays, and so does every key that others wrote meanwhile. */
export function saveFullState(state: Partial<FullState>, window: ShellWindow | undefined): boolean {
  try {
    ensureDirectories(STATE_DIR);
    const { openProjects, settings } = state;
    // A key counts as sent unless it is undefined, so null, 0 and false are written too.
    const sent = GLOBAL_KEYS.filter((key) => state[key] !== undefined);
    updateGlobalState(
      (stored) => ({
        ...stored,
        ...Object.fromEntries(sent.map((key) => [key, state[key]])),
        ...(openProjects && { openProjectPaths: openProjects.map((open) => open.projectPath) }),
        ...(window && window.state !== 'minimized' && { windowBounds: boundsRecord(window) }),
      }),
      STATE_DIR,
    );
    const lastAccessed = Date.now();
    // The first project that fails ends the save with false. The global state and the projects
    // before it stay written, and the settings are not reached.
    for (const project of openProjects ?? []) {
      if (!saveProjectState(project.projectPath, { ...project, lastAccessed }, STATE_DIR))
        return false;
    }
    if (settings) saveSettings(settings, STATE_DIR);
    return true;
  } catch (error) {
    console.warn(`[state] the state could not be saved: ${messageOf(error)}`);
    return false;
  }
}
