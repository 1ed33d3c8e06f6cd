/*
 * Reads and changes the shared state, which is kept as one record under the name "global". Writers
 * pass a function from the stored state to the next one, so fields they merely spread through keep
 * their stored values. Changes to the project list take the same path, which writes the list and
 * the active project together.
 */
import {
  applyProjectChanges,
  type GitProfile,
  type ProjectList,
  type ProjectListChanges,
  type SavedProject,
} from '@brenvik/shared-types';
import { loadRecord, updateRecord } from './storedRecords';

/** State that all windows share. Several processes write it, and each changes only its own fields. */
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
  /** The position and size of the assistant's orb. */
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

/** Null when nothing has been stored yet. */
export function loadGlobalState(stateDir: string): GlobalState | null {
  // Defaults are not filled in here, so a caller that needs every field spreads this over
  // `NEW_STATE`.
  return loadRecord<GlobalState>(stateDir, 'global');
}

/** Answers the changed list. */
export function changeSavedProjects(changes: ProjectListChanges, stateDir: string): ProjectList {
  // Set inside the callback, since the new list depends on what is stored at that moment.
  let list: ProjectList = { projects: [], activePath: null };
  updateGlobalState((stored) => {
    const { savedProjects, activeProjectPath } = stored;
    list = applyProjectChanges({ projects: savedProjects, activePath: activeProjectPath }, changes);
    return { ...stored, savedProjects: list.projects, activeProjectPath: list.activePath };
  }, stateDir);
  return list;
}

/**
 * `change` must return the whole state, because its result is not merged with the stored one.
 */
export function updateGlobalState(
  change: (stored: GlobalState) => GlobalState,
  stateDir: string,
): void {
  // Stored fields win over defaults: a stored `sidebarWidth` of 300 stays 300, while a missing
  // `filePanelWidth` becomes 250.
  updateRecord<GlobalState>(stateDir, 'global', (stored) => change({ ...NEW_STATE, ...stored }));
}
