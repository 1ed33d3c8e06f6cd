/*
 * Turns the channel table `IPC` into the nested object that a page calls, with each message going
 * through the given shell. Most namespaces are made directly from their channel group by
 * `methods`; the others rename or hold back entries, fill in left-out arguments or join several
 * groups. File lists are the one thing remembered here, per folder and under the host's version.
 * The finished object is frozen as the last step, so later additions have to go in before that.
 */
import {
  type Bridge,
  type Call,
  IPC,
  type ProjectFile,
  type SyncMessages,
} from '@brenvik/shared-types';
import type { PageShell } from '@brenvik/shell/contract';
import { zoomFactor, zoomLevel } from '../zoom';
import { createPatterns, type Patterns } from './patterns';

/** Builds the frozen object through which a page reaches the rest of the system. */
export function createBridge(shell: PageShell): Bridge {
  const patterns = createPatterns(shell);
  const { call, subscribe, methods } = patterns;
  // The refresh calls are taken out by name so that `getAll` and `getCatalog` can choose between
  // held and fresh data below. `refreshCatalog` is not passed on, so a page reaches it only
  // through `getCatalog(true)`.
  const { getAll, refreshAll, refreshProvider, getCatalog, refreshCatalog, ...rateLimits } =
    methods(IPC.models);
  // `saveImage` leaves the clipboard group here and appears as `fs.saveClipboardImage`.
  const { saveImage, ...clipboard } = methods(IPC.clipboard);
  const { onOpenPath, ...app } = methods(IPC.app);
  // Taken out so that the rest, which the page gets, does not contain it.
  const { setPresence: _reportedByTheDesktop, ...clients } = methods(IPC.clients);
  const git = methods(IPC.git);
  const hq = methods(IPC.hq);
  const search = methods(IPC.search);
  // The raw request answers with a version and packed paths, so it is held back and pages get the
  // unpacked lists instead.
  const { getAllPaths, ...fs } = methods(IPC.fs);
  // Created once and used for both `fs.getAllFiles` and `projectCache.getFileTree`, so the two
  // share one memory and return the same arrays.
  const getAllFiles = createFileLists(getAllPaths);

  const bridge: Bridge = {
    scm: scmMethods(shell),
    projects: methods(IPC.projects),
    terminal: terminalMethods(shell, patterns),
    clipboard,
    window: methods(IPC.window),
    menu: methods(IPC.menu),
    app: { ...app, onOpenFromCLI: onOpenPath, getPlatform: () => shell.platform },
    dialog: methods(IPC.dialog),
    fs: {
      ...fs,
      getAllFiles,
      saveClipboardImage: saveImage,
      getPathForFile: (file) => pathOf(shell, file),
    },
    projectCache: { ...methods(IPC.projectCache), getFileTree: getAllFiles },
    state: stateMethods(shell, patterns),
    settings: methods(IPC.settings),
    secrets: methods(IPC.secrets),
    workspaces: methods(IPC.workspaces),
    auth: methods(IPC.auth),
    telemetry: methods(IPC.telemetry),
    models: {
      ...rateLimits,
      refreshAll,
      refreshProvider,
      // The flag only picks the channel and is not sent along.
      getAll: (force) => (force ? refreshAll() : getAll()),
      getCatalog: (force) => (force ? refreshCatalog() : getCatalog()),
    },
    claudeCode: methods(IPC.claudeCode),
    git: {
      ...git,
      // The host gets an object even if the options are left out or null.
      searchCommits: (dirPath, query, options) => git.searchCommits(dirPath, query, options || {}),
    },
    agent: methods(IPC.agent),
    daemon: methods(IPC.daemon),
    search: {
      searchInProject: (dirPath, query, options) =>
        search.searchInProject(dirPath, query, options || {}),
      // Line and column follow the options, so the empty object also keeps them in their places.
      replaceInFile: (filePath, query, text, options, line, column) =>
        search.replaceInFile(filePath, query, text, options || {}, line, column),
      replaceAll: (dirPath, query, text, options) =>
        search.replaceAll(dirPath, query, text, options || {}),
    },
    ai: methods(IPC.ai),
    providers: providerMethods(patterns),
    aiFeatures: methods(IPC.aiFeatures),
    watcher: methods(IPC.watcher),
    memory: methods(IPC.memory),
    hq: { ...hq, clearChat: (agentId) => hq.clearChat(agentId ?? null) },
    assistant: methods(IPC.assistant),
    plugins: methods(IPC.plugins),
    browser: methods(IPC.browser),
    zoom: {
      setLevel: (level) => {
        shell.setZoom(zoomFactor(level));
        // The page keeps the level even if it cannot be saved.
        call(IPC.settings.updatePreferences)({ zoomLevel: level }).catch(() => undefined);
      },
      // Computed from the shell's current factor and not remembered, so the two cannot drift
      // apart.
      getLevel: () => zoomLevel(shell.getZoom()),
      getFactor: () => shell.getZoom(),
    },
    lsp: {
      ...methods(IPC.lsp),
      onStatus: subscribe(IPC.lsp.status.onUpdate),
      volar: methods(IPC.lsp.volar),
      ts: methods(IPC.lsp.ts),
      status: methods(IPC.lsp.status),
    },
    shell: methods(IPC.shell),
    update: methods(IPC.update),
    projectRunner: methods(IPC.projectRunner),
    remote: remoteMethods(patterns),
    place: methods(IPC.place),
    clients,
  };
  // Must stay last: nothing can be added to the bridge or its namespaces afterwards.
  return freeze(bridge);
}

/** Lists of files, each the same object as before while nothing has come or gone. */
function createFileLists(ask: Call<'fs:getAllPaths'>): Bridge['fs']['getAllFiles'] {
  // Keyed by the folder text exactly as given. Entries stay as long as the bridge does.
  const known = new Map<string, { version: string; files: ProjectFile[] }>();
  return async (folder) => {
    // Sends the version held for this folder, or undefined on the first call. The host leaves out
    // `paths` when that version is still current.
    const { version, paths } = await ask(folder, known.get(folder)?.version);
    if (paths) known.set(folder, { version, files: filesIn(folder, await decompress(paths)) });
    // Hands out the held array itself, not a copy, so a caller that changes it changes what later
    // callers get. The empty list covers a first answer without paths.
    return known.get(folder)?.files ?? [];
  };
}

function decompress(base64: string): Promise<string> {
  // `atob` gives a string with one character per byte, so the character codes are the bytes of the
  // gzip data.
  const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
  return new Response(
    new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip')),
  ).text();
}

/**
 * A double slash separates the paths, since a single one occurs inside them:
 * `notes.md//beds/peas.md` gives two files. Splitting an empty text would give one file without a
 * name, hence the check. For a file at the top, `lastIndexOf` gives -1 and the name starts at 0,
 * the whole path.
 */
const filesIn = (folder: string, paths: string): ProjectFile[] =>
  (paths ? paths.split('//') : []).map((relativePath) => ({
    path: `${folder}/${relativePath}`,
    name: relativePath.slice(relativePath.lastIndexOf('/') + 1),
    relativePath,
  }));

/** The host passes each call on to the project's provider, which may take more arguments than our types have. */
function scmMethods(shell: PageShell): Bridge['scm'] {
  // Built without `methods`, so that no argument is cut off: `getStatus(1, 2, 3)` sends all three.
  // Every entry of the group becomes a request, so a channel for events does not belong in it.
  return Object.fromEntries(
    Object.entries(IPC.scm).map(([key, channel]) => [
      key,
      (...args: unknown[]) => shell.request(channel, args),
    ]),
  ) as unknown as Bridge['scm'];
}

function terminalMethods(shell: PageShell, { methods }: Patterns): Bridge['terminal'] {
  // The two prefixes are only beginnings of channel names, completed by a terminal's id as in
  // `terminal:data:t1`, so they must not reach `methods` as channels.
  const { dataPrefix, exitPrefix, ...group } = IPC.terminal;
  const terminal = methods(group);
  return {
    ...terminal,
    // Without a cursor, output is read from the start.
    readOutput: (id, sinceCursor = 0) => terminal.readOutput(id, sinceCursor),
    // Passes on the first argument alone and returns the function that ends the subscription.
    onData: (id, callback) => shell.on(dataPrefix + id, (data) => callback(data as string)),
    onExit: (id, callback) => shell.on(exitPrefix + id, (exitCode) => callback(exitCode as number)),
  };
}

function stateMethods(shell: PageShell, { call, subscribe, methods }: Patterns): Bridge['state'] {
  // True only if the host answered exactly `true`. Another answer, such as 1, and a failing call
  // both count as not saved, so the caller never has to catch.
  function isSaved(channel: keyof SyncMessages, ...args: unknown[]): boolean {
    try {
      return shell.sendSync(channel, args) === true;
    } catch {
      return false;
    }
  }
  // The general methods come first, so that the entries after them replace those of the same name,
  // such as `saveSync`.
  return {
    ...methods(IPC.state),
    // Unlike `isSaved`, this returns the host's answer unchanged, as the cast has no effect at run
    // time, and it logs a failure before returning false.
    saveSync: (state) => {
      try {
        return shell.sendSync(IPC.state.saveSync, [state]) as boolean;
      } catch (error) {
        console.error('State saveSync failed:', error);
        return false;
      }
    },
    saveProjectSync: (path, state) => isSaved(IPC.state.saveProjectSync, path, state),
    saveChatSessions: call(IPC.chat.saveSessions),
    saveChatSessionsSync: (path, changes) => isSaved(IPC.chat.saveSessionsSync, path, changes),
    onChatSessionsChanged: subscribe(IPC.chat.sessionsChanged),
  };
}

/**
 * Joins five channel groups into one namespace for the page. Only `reportVisibleChat` is listed
 * here with `send`, which goes one way and brings no answer.
 */
function providerMethods({ call, send, subscribe, methods }: Patterns): Bridge['providers'] {
  const { chat, chatRuntime, chatTurn, providerModels, providers } = IPC;
  return {
    ...methods(providers),
    onModelsChanged: subscribe(providerModels.changed),
    chat: call(chatTurn.run),
    cancelChat: call(chatTurn.cancel),
    onChatEvent: subscribe(chatTurn.event),
    chatSnapshot: call(chatTurn.snapshot),
    answerChatPermission: call(chatTurn.answerPermission),
    applyChatPatch: call(chatTurn.applyPatch),
    undoChatPatch: call(chatTurn.undoPatch),
    restoreChatBaseline: call(chatTurn.restoreBaseline),
    restoreChatCheckpoint: call(chatTurn.restoreCheckpoint),
    resolveChatAction: call(chatTurn.resolveAction),
    activeChats: call(chatRuntime.activeChats),
    onActiveChatsChanged: subscribe(chatRuntime.changed),
    pendingChats: call(chatRuntime.pending),
    onChatFinished: subscribe(chatRuntime.finished),
    chatJournal: call(chatRuntime.journal),
    claimChatJournal: call(chatRuntime.journalClaim),
    summarizeChat: call(chatRuntime.summarize),
    titleChat: call(chatRuntime.title),
    reportVisibleChat: send(chatRuntime.visible),
    previewNotificationSound: call(chat.previewSound),
    releaseChatWorktree: call(chat.releaseWorktree),
    sweepChatStorage: call(chat.sweepStorage),
    chatStorageReport: call(chat.storageReport),
  };
}

/** Without the requests of paired clients, which reach a page as events. */
function remoteMethods({ methods }: Patterns): Bridge['remote'] {
  // What is not named here becomes a method of the page, so a new request from paired clients has
  // to join this list.
  const {
    openProject: _openProject,
    closeProject: _closeProject,
    addTerminal: _addTerminal,
    removeTerminal: _removeTerminal,
    setActiveTerminal: _setActiveTerminal,
    openFile: _openFile,
    setView: _setView,
    ...own
  } = IPC.remote;
  return methods(own);
}

/**
 * Asks the shell first, then looks for a `path` on the object itself. An empty answer from the
 * shell and an exception both lead to the second step, and the result is an empty string if
 * neither knows a path.
 */
function pathOf(shell: PageShell, file: object): string {
  try {
    const path = shell.pathOf(file as Parameters<PageShell['pathOf']>[0]);
    if (path) return path;
  } catch {
    // The shell does not know this file, but it may have a path of its own.
  }
  const own = (file as { path?: unknown } | null)?.path;
  return typeof own === 'string' ? own : '';
}

/**
 * Freezes the inner objects first, then the record itself. Functions are passed over, so a method
 * cannot be replaced in its group although the function object is not frozen. The record must not
 * contain itself, or the recursion would not end.
 */
function freeze<T extends object>(record: T): T {
  for (const part of Object.values(record)) {
    if (typeof part === 'object' && part !== null) freeze(part);
  }
  return Object.freeze(record);
}
