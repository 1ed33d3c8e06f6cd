import type { StoredEditorTabState } from '../editor-tabs';
import type { ArgumentKinds } from './argumentKinds';
import type { ChatSessionRecord } from './chat';
import type { Settings } from './settings';

/** A project in a window's tab strip. */
export interface OpenProjectTab {
  readonly path: string;
  readonly name: string;
}
/** A folder in the user's project list. Each path is in the list only once. */
export interface SavedProject {
  readonly path: string;
  readonly name: string;
  readonly projectId?: string;
  readonly pinned?: boolean;
}
/** The project list, and the project that was used last. */
export interface ProjectList {
  readonly projects: readonly SavedProject[];
  readonly activePath: string | null;
}
/**
 * Changes to the project list. A window never sends the whole list, because that would undo what another window has
 * changed meanwhile.
 */
export interface ProjectListChanges {
  /** A folder that is already in the list keeps its name, its pin and its id. */
  readonly add?: readonly SavedProject[];
  /** New fields of projects. The keys are the current paths, and a new `path` means that the folder was moved. */
  readonly update?: Readonly<Record<string, Partial<SavedProject>>>;
  readonly remove?: readonly string[];
  readonly activePath?: string | null;
}
export interface TerminalPanes {
  readonly terminals: readonly { readonly id: string; readonly name?: string }[];
  readonly activeTerminalId: string | null;
}
/** The stored state of a project. Unknown fields are kept. */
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
/** What a window restores: its tabs, the known projects and its layout. */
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
  /** When it is missing, the settings file does not change. */
  readonly settings?: Settings;
}
/** The project list is saved only through "state:changeProjects". */
export type SavedState = Partial<Omit<FullState, 'savedProjects' | 'lastAccessed'>>;
/** A name and an e-mail address for commits. */
export interface GitProfile {
  readonly id: string;
  readonly name: string;
  readonly email: string;
}

/** The instructions and pinned files that all chats of a project share. */
export interface ProjectChatContext {
  readonly version: number;
  readonly instructions: string;
  readonly pins: readonly ProjectContextPin[];
  readonly summary?: string;
}
export interface ProjectContextPin {
  readonly path: string;
  /** False when the file is missing in the given working copy. */
  readonly isValid: boolean;
}

export interface StateRequests {
  'state:load': () => FullState;
  /** Missing fields keep their stored values. Answers false when the state could not be saved. */
  'state:save': (state: SavedState) => boolean;
  'state:saveProject': (projectPath: string, state: ProjectState) => boolean;
  'state:loadProject': (projectPath: string) => ProjectState | null;
  'state:setOpenProjects': (paths: readonly string[], activePath: string | null) => void;
  /** Applies the changes to the stored list and answers the result. */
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
  /** Another client has changed the project list. */
  'state:projectsChanged': [list: ProjectList];
}
/** A page waits for the answer to these while its window closes. */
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
