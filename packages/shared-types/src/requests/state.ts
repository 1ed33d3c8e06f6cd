import type { StoredEditorTabState } from '../editor-tabs';
import type { ArgumentKinds } from './argumentKinds';
import type { ChatSessionRecord } from './chat';
import type { Settings } from './settings';

/** A project in a window's tab strip. */
export interface OpenProjectTab {
  readonly path: string;
  readonly name: string;
}
/** One entry of the user's list of known folders; no two share a path. */
export interface SavedProject {
  readonly path: string;
  readonly name: string;
  readonly projectId?: string;
  readonly pinned?: boolean;
}
/** The folders that the user knows, and which of them was used last. */
export interface ProjectList {
  readonly projects: readonly SavedProject[];
  readonly activePath: string | null;
}
/**
 * What a window changes in the project list. It never sends the whole list: that would undo what another window has
 * changed since this one read it.
 */
export interface ProjectListChanges {
  /** A folder that is on the list already keeps its name, its pin and its id. */
  readonly add?: readonly SavedProject[];
  /** New fields, by the path that the project has so far. A new `path` says where its folder is now. */
  readonly update?: Readonly<Record<string, Partial<SavedProject>>>;
  readonly remove?: readonly string[];
  readonly activePath?: string | null;
}
export interface TerminalPanes {
  readonly terminals: readonly { readonly id: string; readonly name?: string }[];
  readonly activeTerminalId: string | null;
}
/** A project's stored state. Fields that a client does not know pass through it unchanged. */
export interface ProjectState extends StoredEditorTabState {
  readonly projectPath: string;
  readonly projectName?: string;
  readonly lastAccessed?: number;
  readonly terminalPanes?: TerminalPanes;
  readonly currentView?: string;
  readonly chats?: readonly ChatSessionRecord[];
  readonly activeChatId?: string | null;
  readonly [field: string]: unknown;
}
/** What a window saves and reads back: its tabs, the known projects, its measures. */
export interface FullState {
  readonly openProjects: readonly ProjectState[];
  readonly activeProjectPath: string | null;
  readonly savedProjects: readonly SavedProject[];
  /** When each folder was last open, in milliseconds since the epoch. */
  readonly lastAccessed?: Readonly<Record<string, number>>;
  readonly sidebarWidth: number;
  readonly filePanelWidth: number;
  readonly sidebarCollapsed: boolean;
  readonly wallMode?: unknown;
  /** Left out of a save, the settings file stays as it is. */
  readonly settings?: Settings;
}
/** The project list is changed through `state:changeProjects` alone. */
export type SavedState = Partial<Omit<FullState, 'savedProjects' | 'lastAccessed'>>;
/** An author that the user can commit as. */
export interface GitProfile {
  readonly id: string;
  readonly name: string;
  readonly email: string;
}

/** A project's chat memory. */
export interface ProjectChatContext {
  readonly version: number;
  readonly instructions: string;
  readonly pins: readonly ProjectContextPin[];
  readonly summary?: string;
}
export interface ProjectContextPin {
  readonly path: string;
  /** False: the file is not in the working copy that was asked about. */
  readonly isValid: boolean;
}

export interface StateRequests {
  'state:load': () => FullState;
  /** What is left out stays as it is stored. False: not saved. */
  'state:save': (state: SavedState) => boolean;
  'state:saveProject': (projectPath: string, state: ProjectState) => boolean;
  'state:loadProject': (projectPath: string) => ProjectState | null;
  'state:setOpenProjects': (paths: readonly string[], activePath: string | null) => void;
  /** Applied to the list as it is stored now; answers the result. */
  'state:changeProjects': (changes: ProjectListChanges) => ProjectList;
  'state:getGitProfiles': () => readonly GitProfile[];
  'state:saveGitProfiles': (profiles: readonly GitProfile[]) => boolean;
  'state:loadProjectContext': (projectPath: string, worktreePath?: string) => ProjectChatContext;
  'state:saveProjectContext': (
    projectPath: string,
    patch: Partial<Omit<ProjectChatContext, 'version'>>,
    worktreePath?: string,
  ) => ProjectChatContext;
}
export interface StateEvents {
  /** Another client has changed the list. */
  'state:projectsChanged': [list: ProjectList];
}
/** The page waits for these while its window closes. */
export interface StateSyncMessages {
  'state:saveSync': (state: SavedState) => boolean;
  'state:saveProjectSync': (projectPath: string, state: ProjectState) => boolean;
}

export const stateArguments: ArgumentKinds<StateRequests & StateSyncMessages> = {
  'state:load': [],
  'state:save': ['record'],
  'state:saveProject': ['text', 'record'],
  'state:loadProject': ['text'],
  'state:setOpenProjects': ['list', 'text|null'],
  'state:changeProjects': ['record'],
  'state:getGitProfiles': [],
  'state:saveGitProfiles': ['list'],
  'state:loadProjectContext': ['text', 'text?'],
  'state:saveProjectContext': ['text', 'record', 'text?'],
  'state:saveSync': ['record'],
  'state:saveProjectSync': ['any', 'any'],
};
