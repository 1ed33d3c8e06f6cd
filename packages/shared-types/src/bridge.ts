import type { IPC } from './ipc-channels';
import type { Events, Messages, Requests, SyncMessages } from './requests';
import type { Stop } from './stop';

/** Resolves with the answer, or rejects with the error message of the handler. */
export type Call<C extends keyof Requests> = (
  ...args: Parameters<Requests[C]>
) => Promise<Awaited<ReturnType<Requests[C]>>>;
export type Send<C extends keyof Messages> = (...args: Parameters<Messages[C]>) => void;
/** Calls `callback` for each event from now on. The returned function ends this subscription. */
export type Subscribe<C extends keyof Events> = (callback: (...args: Events[C]) => void) => Stop;

type EventMethod<Key extends string> = Key extends `on${Capitalize<string>}`
  ? Key
  : `on${Capitalize<Key>}`;

/** One method for each channel of a group: `git.status` sends a request, `git.onProgress` subscribes to an event. */
export type Methods<Group> = {
  readonly [Key in keyof Group & string as Group[Key] extends keyof (Requests & Messages)
    ? Key
    : never]: Group[Key] extends keyof Requests
    ? Call<Group[Key]>
    : Group[Key] extends keyof Messages
      ? Send<Group[Key]>
      : never;
} & {
  readonly [Key in keyof Group & string as Group[Key] extends keyof Events
    ? EventMethod<Key>
    : never]: Group[Key] extends keyof Events ? Subscribe<Group[Key]> : never;
};
type Of<Namespace extends keyof typeof IPC> = Methods<(typeof IPC)[Namespace]>;

/**
 * Connects a window's page with the rest of the system. The same pages also run in an ordinary browser, where some
 * methods are missing, so a page checks that such a method exists before it calls it.
 */
export interface Bridge {
  readonly scm: Of<'scm'>;
  readonly projects: Of<'projects'>;
  readonly terminal: Omit<Of<'terminal'>, 'onDataPrefix' | 'onExitPrefix'> & {
    readonly onData: (id: string, callback: (data: string) => void) => Stop;
    readonly onExit: (id: string, callback: (exitCode: number) => void) => Stop;
  };
  readonly clipboard: Omit<Of<'clipboard'>, 'saveImage'>;
  readonly window: Of<'window'>;
  readonly menu: Of<'menu'>;
  readonly app: Omit<Of<'app'>, 'onOpenPath'> & {
    readonly onOpenFromCLI: Subscribe<'app:openPath'>;
    /** "darwin", "linux", "win32". */
    readonly getPlatform: () => string;
  };
  readonly dialog: Of<'dialog'>;
  readonly fs: Omit<Of<'fs'>, 'getAllPaths'> & {
    readonly saveClipboardImage: Call<'clipboard:saveImage'>;
    /** The path behind a dropped or picked file object; empty when there is none. */
    readonly getPathForFile: (file: object) => string;
  };
  readonly projectCache: Of<'projectCache'>;
  /**
   * The synchronous saves are only for a window that closes, because the answer to a normal request would come too
   * late.
   */
  readonly state: Of<'state'> & {
    readonly saveSync: SyncMessages['state:saveSync'];
    readonly saveProjectSync: SyncMessages['state:saveProjectSync'];
    readonly saveChatSessions: Call<'chat:saveSessions'>;
    readonly saveChatSessionsSync: SyncMessages['chat:saveSessionsSync'];
    readonly onChatSessionsChanged: Subscribe<'chat:sessionsChanged'>;
  };
  readonly settings: Of<'settings'>;
  readonly secrets: Of<'secrets'>;
  readonly workspaces: Of<'workspaces'>;
  readonly auth: Of<'auth'>;
  readonly telemetry: Of<'telemetry'>;
  readonly models: Omit<Of<'models'>, 'getAll' | 'getCatalog' | 'refreshCatalog'> & {
    /** With `force` the list is read again. Otherwise a stored list may be returned. */
    readonly getAll: (force?: boolean) => ReturnType<Call<'models:get-all'>>;
    readonly getCatalog: (force?: boolean) => ReturnType<Call<'models:get-catalog'>>;
  };
  readonly claudeCode: Of<'claudeCode'>;
  readonly git: Of<'git'>;
  readonly agent: Of<'agent'>;
  readonly daemon: Of<'daemon'>;
  readonly search: Of<'search'>;
  readonly ai: Of<'ai'>;
  readonly providers: Of<'providers'> & {
    readonly onModelsChanged: Subscribe<'providers:modelsChanged'>;
    readonly chat: Call<'providers:chat'>;
    readonly cancelChat: Call<'providers:cancelChat'>;
    readonly onChatEvent: Subscribe<'providers:chatEvent'>;
    readonly chatSnapshot: Call<'providers:chatSnapshot'>;
    readonly answerChatPermission: Call<'providers:answerChatPermission'>;
    readonly applyChatPatch: Call<'providers:applyChatPatch'>;
    readonly undoChatPatch: Call<'providers:undoChatPatch'>;
    readonly restoreChatBaseline: Call<'providers:restoreChatBaseline'>;
    readonly restoreChatCheckpoint: Call<'providers:restoreChatCheckpoint'>;
    readonly resolveChatAction: Call<'providers:resolveChatAction'>;
    readonly activeChats: Call<'providers:activeChats'>;
    readonly onActiveChatsChanged: Subscribe<'providers:activeChatsChanged'>;
    readonly pendingChats: Call<'providers:chatPending'>;
    readonly onChatFinished: Subscribe<'providers:chatFinished'>;
    readonly chatJournal: Call<'providers:chatJournal'>;
    readonly claimChatJournal: Call<'providers:chatJournalClaim'>;
    readonly summarizeChat: Call<'providers:chatSummarize'>;
    readonly titleChat: Call<'providers:chatTitle'>;
    readonly reportVisibleChat: Send<'providers:chatVisible'>;
    readonly previewNotificationSound: Call<'chat:previewSound'>;
    readonly releaseChatWorktree: Call<'chat:releaseWorktree'>;
    readonly sweepChatStorage: Call<'chat:sweepStorage'>;
    readonly chatStorageReport: Call<'chat:storageReport'>;
  };
  readonly aiFeatures: Of<'aiFeatures'>;
  readonly watcher: Of<'watcher'>;
  readonly memory: Of<'memory'>;
  readonly hq: Of<'hq'>;
  /** The voice meter and the orb's commands are sent by one window and received by all. */
  readonly assistant: Of<'assistant'>;
  readonly plugins: Of<'plugins'>;
  readonly browser: Of<'browser'>;
  readonly zoom: {
    /** Level 0 is 100 %, and each step multiplies the size by 1.2. The level is saved for the next start. */
    readonly setLevel: (level: number) => void;
    readonly getLevel: () => number;
    /** 1 is 100 %. */
    readonly getFactor: () => number;
  };
  readonly lsp: Of<'lsp'> & {
    readonly onStatus: Subscribe<'lsp:status:onUpdate'>;
    readonly volar: Methods<(typeof IPC)['lsp']['volar']>;
    readonly ts: Methods<(typeof IPC)['lsp']['ts']>;
    readonly status: Methods<(typeof IPC)['lsp']['status']>;
  };
  readonly shell: Of<'shell'>;
  readonly update: Of<'update'>;
  readonly projectRunner: Of<'projectRunner'>;
  readonly remote: Omit<
    Of<'remote'>,
    | 'openProject'
    | 'closeProject'
    | 'addTerminal'
    | 'removeTerminal'
    | 'setActiveTerminal'
    | 'openFile'
    | 'setView'
  >;
  readonly place: Of<'place'>;
  readonly clients: Omit<Of<'clients'>, 'setPresence'>;
}
