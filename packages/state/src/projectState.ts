import { basename, resolve } from 'node:path';
import {
  type FullState,
  messageOf,
  normalizeEditorTabState,
  type ProjectState,
  type TerminalPanes,
} from '@brenvik/shared-types';
import { loadChatSessions } from './chatSessions';
import { changeDatabase, readDatabase } from './database';
import { loadGlobalState, NEW_STATE } from './globalState';
import { loadSettings } from './settings';

export const DEFAULT_TERMINAL_PANES: TerminalPanes = { terminals: [], activeTerminalId: null };

type StoredState = Partial<ProjectState>;

const READ = 'SELECT state FROM projects WHERE path = ?';
const WRITE =
  'INSERT INTO projects VALUES (?, ?) ON CONFLICT (path) DO UPDATE SET state = excluded.state';

/** The project's own fields, without its chats. */
function loadFields(stateDir: string, projectPath: string): StoredState | null {
  const key = resolve(projectPath);
  const state = readDatabase(stateDir, (database) => database.prepare(READ).pluck().get(key));
  return typeof state === 'string' ? (JSON.parse(state) as StoredState) : null;
}

/** Null: nothing was stored for that folder yet. */
export function loadProjectState(projectPath: string, stateDir: string): ProjectState | null {
  const fields = loadFields(stateDir, projectPath);
  const chats = loadChatSessions(projectPath, stateDir);
  if (!fields && chats.length === 0) return null;
  return { ...fields, ...normalizeEditorTabState(fields), projectPath, chats };
}

/**
 * Fields that a writer leaves out stay: a page whose load failed must not empty the record. The chats are stored by
 * id, through `saveChatSessions` alone, or the whole list of one window would undo what another wrote.
 */
export function updateProjectState(
  projectPath: string,
  change: (stored: StoredState) => StoredState,
  stateDir: string,
): void {
  const key = resolve(projectPath);
  changeDatabase(stateDir, (database) => {
    const state = database.prepare(READ).pluck().get(key);
    const stored: StoredState = typeof state === 'string' ? JSON.parse(state) : {};
    const { chats: _, ...sent } = change(stored);
    const lastAccessed = Math.max(stored.lastAccessed ?? 0, sent.lastAccessed ?? 0) || undefined;
    database.prepare(WRITE).run(key, JSON.stringify({ ...stored, ...sent, lastAccessed }));
  });
}

/** False: not saved. */
export function saveProjectState(
  projectPath: string,
  state: StoredState,
  stateDir: string,
): boolean {
  try {
    updateProjectState(projectPath, () => state, stateDir);
    return true;
  } catch (error) {
    console.error(`[state] ${messageOf(error)}`);
    return false;
  }
}

/** The times alone, for a list of hundreds of projects. */
function loadLastAccessed(stateDir: string): Record<string, number> {
  const query = "SELECT path, state ->> '$.lastAccessed' FROM projects";
  const rows = readDatabase(stateDir, (database) => database.prepare(query).raw().all()) ?? [];
  const times = rows as [path: string, time: number | null][];
  return Object.fromEntries(times.flatMap(([path, time]) => (time ? [[path, time]] : [])));
}

/** What a window restores: its tabs in order, the known projects, its measures. Chats load with their project. */
export function loadFullState(stateDir: string): FullState {
  const global = { ...NEW_STATE, ...loadGlobalState(stateDir) };
  const names = new Map(global.savedProjects.map(({ path, name }) => [path, name]));
  return {
    openProjects: global.openProjectPaths.map((projectPath) => {
      const fields = loadFields(stateDir, projectPath);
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
