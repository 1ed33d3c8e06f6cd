import {
  ensureDirectories,
  loadGlobalState,
  saveProjectState,
  saveSettings,
  updateGlobalState,
} from '@brenvik/host';
import { type FullState, messageOf } from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';
import { boundsRecord } from './windows';

/** Writes what a page owns; every key that others wrote meanwhile stays. */
export function saveFullState(state: FullState, window: ShellWindow | undefined): boolean {
  try {
    ensureDirectories();
    const windowBounds = window ? boundsRecord(window) : loadGlobalState()?.windowBounds;
    updateGlobalState((stored) => ({
      ...stored,
      openProjectPaths: state.openProjects.map((project) => project.projectPath),
      activeProjectPath: state.activeProjectPath,
      savedProjects: state.savedProjects,
      sidebarWidth: state.sidebarWidth,
      filePanelWidth: state.filePanelWidth,
      sidebarCollapsed: state.sidebarCollapsed,
      wallMode: state.wallMode,
      ...(windowBounds && { windowBounds }),
    }));
    const lastAccessed = Date.now();
    for (const project of state.openProjects) {
      if (!saveProjectState(project.projectPath, { ...project, lastAccessed })) return false;
    }
    if (state.settings) saveSettings(state.settings);
    return true;
  } catch (error) {
    console.warn(`[state] the state could not be saved: ${messageOf(error)}`);
    return false;
  }
}
