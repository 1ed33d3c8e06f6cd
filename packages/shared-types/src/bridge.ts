import type { IPC } from './ipc-channels';
import type { Events, Messages, Requests, SyncMessages } from './requests';
import type { Stop } from './stop';

/** Answers once, or fails with the handler's sentence. */
export type Call<C extends keyof Requests> = (
  ...args: Parameters<Requests[C]>
) => Promise<Awaited<ReturnType<Requests[C]>>>;
export type Send<C extends keyof Messages> = (...args: Parameters<Messages[C]>) => void;
/** Hears what is sent from now on; the answer ends exactly this subscription. */
export type Subscribe<C extends keyof Events> = (callback: (...args: Events[C]) => void) => Stop;

type EventMethod<Key extends string> = Key extends `on${Capitalize<string>}`
  ? Key
  : `on${Capitalize<Key>}`;

/** One method for each channel of a group: `git.status` asks, `git.onProgress` subscribes. */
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
 * The only road from a window's page to the rest of the system. The same pages run in an ordinary browser, where
 * some methods are missing: a page looks whether such a method is there before it calls it.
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
  readonly fs: Of<'fs'> & {
    readonly saveClipboardImage: Call<'clipboard:saveImage'>;
    /** The path behind a dropped or picked file object; empty when there is none. */
    readonly getPathForFile: (file: object) => string;
  };
  readonly projectCache: Of<'projectCache'>;
  /** The synchronous saves are for the closing window alone: an answer would come too late. */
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
    /** Forced, the list is read afresh; else the held one will do. */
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
  /** The meter and the orb's commands go both ways: sent by one window, heard by all. */
  readonly assistant: Of<'assistant'>;
  readonly plugins: Of<'plugins'>;
  readonly browser: Of<'browser'>;
  readonly zoom: {
    /** 0 is 100 %, each step a fifth more. The level is kept for the next start. */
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
