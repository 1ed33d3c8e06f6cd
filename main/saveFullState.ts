import {
  ensureDirectories,
  saveProjectState,
  saveSettings,
  updateGlobalState,
} from '@brenvik/host';
import { type FullState, messageOf } from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';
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
    ensureDirectories();
    const { openProjects, settings } = state;
    const sent = GLOBAL_KEYS.filter((key) => state[key] !== undefined);
    updateGlobalState((stored) => ({
      ...stored,
      ...Object.fromEntries(sent.map((key) => [key, state[key]])),
      ...(openProjects && { openProjectPaths: openProjects.map((open) => open.projectPath) }),
      ...(window && window.state !== 'minimized' && { windowBounds: boundsRecord(window) }),
    }));
    const lastAccessed = Date.now();
    for (const project of openProjects ?? []) {
      if (!saveProjectState(project.projectPath, { ...project, lastAccessed })) return false;
    }
    if (settings) saveSettings(settings);
    return true;
  } catch (error) {
    console.warn(`[state] the state could not be saved: ${messageOf(error)}`);
    return false;
  }
}
