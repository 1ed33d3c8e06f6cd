import {
  applyProjectChanges,
  type GitProfile,
  type ProjectList,
  type ProjectListChanges,
  type SavedProject,
} from '@brenvik/shared-types';
import { loadRecord, updateRecord } from './storedRecords';

/** What holds for all windows. Several processes write it, each its own fields. */
export interface GlobalState {
  readonly openProjectPaths: readonly string[];
  readonly activeProjectPath: string | null;
  readonly savedProjects: readonly SavedProject[];
  readonly sidebarWidth: number;
  readonly filePanelWidth: number;
  readonly sidebarCollapsed: boolean;
  readonly wallMode?: unknown;
  readonly windowBounds?: {
    readonly x?: number;
    readonly y?: number;
    readonly width: number;
    readonly height: number;
    readonly isMaximized: boolean;
  };
  readonly gitProfiles?: readonly GitProfile[];
  /** Where the assistant's orb floats, and how large. */
  readonly puckPoint?: { readonly x: number; readonly y: number };
  readonly puckSize?: number;
}

export const NEW_STATE: GlobalState = {
  openProjectPaths: [],
  activeProjectPath: null,
  savedProjects: [],
  sidebarWidth: 260,
  filePanelWidth: 250,
  sidebarCollapsed: false,
};

/** Null: nothing was stored yet. */
export function loadGlobalState(stateDir: string): GlobalState | null {
  return loadRecord<GlobalState>(stateDir, 'global');
}

/** Answers the list as it is stored from now on. */
export function changeSavedProjects(changes: ProjectListChanges, stateDir: string): ProjectList {
  let list: ProjectList = { projects: [], activePath: null };
  updateGlobalState((stored) => {
    const { savedProjects, activeProjectPath } = stored;
    list = applyProjectChanges({ projects: savedProjects, activePath: activeProjectPath }, changes);
    return { ...stored, savedProjects: list.projects, activeProjectPath: list.activePath };
  }, stateDir);
  return list;
}

export function updateGlobalState(
  change: (stored: GlobalState) => GlobalState,
  stateDir: string,
): void {
  updateRecord<GlobalState>(stateDir, 'global', (stored) => change({ ...NEW_STATE, ...stored }));
}
