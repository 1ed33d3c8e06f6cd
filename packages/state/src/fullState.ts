import { basename } from 'node:path';
import {
  type FullState,
  messageOf,
  normalizeEditorTabState,
  type SavedState,
} from '@brenvik/shared-types';
import { readDatabase } from './database';
import { type GlobalState, loadGlobalState, NEW_STATE, updateGlobalState } from './globalState';
import { loadProjectFields, saveProjectState } from './projectState';
import { loadSettings, saveSettings } from './settings';
import { ensureDirectories } from './stateDir';

/** Only the times: the list may contain hundreds of projects. */
function loadLastAccessed(stateDir: string): Record<string, number> {
  const query = "SELECT path, state ->> '$.lastAccessed' FROM projects";
  const rows = readDatabase(stateDir, (database) => database.prepare(query).raw().all()) ?? [];
  const times = rows as [path: string, time: number | null][];
  return Object.fromEntries(times.flatMap(([path, time]) => (time ? [[path, time]] : [])));
}

/** What a window restores: its tabs, the known projects and its layout. Chats are loaded with their project. */
export function loadFullState(stateDir: string): FullState {
  const global = { ...NEW_STATE, ...loadGlobalState(stateDir) };
  const names = new Map(global.savedProjects.map(({ path, name }) => [path, name]));
  return {
    openProjects: global.openProjectPaths.map((projectPath) => {
      const fields = loadProjectFields(stateDir, projectPath);
      const projectName = names.get(projectPath) || basename(projectPath) || projectPath;
      return { ...fields, ...normalizeEditorTabState(fields), projectPath, projectName };
    }),
    activeProjectPath: global.activeProjectPath,
    savedProjects: global.savedProjects,
    lastAccessed: loadLastAccessed(stateDir),
    settings: loadSettings(stateDir),
    sidebarWidth: global.sidebarWidth,
    filePanelWidth: global.filePanelWidth,
    sidebarCollapsed: global.sidebarCollapsed,
    wallMode: global.wallMode,
  };
}

const SAVED_AS_SENT = [
  'activeProjectPath',
  'sidebarWidth',
  'filePanelWidth',
  'sidebarCollapsed',
  'wallMode',
] as const;

/**
 * Saves what a page sent. Missing fields keep their stored values, and so do fields that other processes have changed.
 * The desktop process adds in `more` what it knows about the window. False when not everything was saved.
 */
export function saveFullState(
  state: SavedState,
  stateDir: string,
  more: Partial<GlobalState> = {},
): boolean {
  try {
    ensureDirectories(stateDir);
    const sent = SAVED_AS_SENT.filter((key) => state[key] !== undefined);
    const fields = Object.fromEntries(sent.map((key) => [key, state[key]]));
    updateGlobalState((stored) => ({ ...stored, ...fields, ...more }), stateDir);
    const lastAccessed = Date.now();
    for (const project of state.openProjects ?? []) {
      if (!saveProjectState(project.projectPath, { ...project, lastAccessed }, stateDir)) {
        return false;
      }
    }
    if (state.settings) saveSettings(state.settings, stateDir);
    return true;
  } catch (error) {
    console.warn(`[state] the state could not be saved: ${messageOf(error)}`);
    return false;
  }
}
