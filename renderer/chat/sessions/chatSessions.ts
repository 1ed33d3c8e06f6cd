import {
  type ChatSessionRecord,
  type ChatSessionsChange,
  createTurns,
} from '@brenvik/shared-types';
import { useCallback, useSyncExternalStore } from 'react';
import { bridge } from '../../app/bridge';
import { createStore } from '../../app/store';
import { onEvent } from '../../app/windowEvents';
import type { ChatMessageRecord } from '../chatMessage';
import { clearChatDraft } from '../runtime/chatDrafts';
import { joinRemoteChanges } from './remoteChanges';
import { saveActiveChat, saveNotice, sendSessions, sessionDiff } from './saveSessions';
import {
  branchOf,
  changeSession,
  cleanSessions,
  isArchived,
  latestSession,
  NEW_CHAT_TITLE,
  pinnedSince,
  renamed,
  type Sessions,
  withMessages,
} from './sessionList';

const SAVE_DELAY_MS = 400;
const FIRST_RETRY_MS = 2000;
const LONGEST_RETRY_MS = 30_000;

interface ChatSessionsState {
  /** Also the archived ones. New chats are first. */
  readonly sessions: Sessions;
  /** The chat that is shown. Null shows a new chat, which is not stored yet. */
  readonly activeId: string | null;
  /** The id of that new chat. It keeps it when it is stored. */
  readonly draftId: string;
  /** All new chats that are not stored. Several can be side by side. */
  readonly draftIds: readonly string[];
  readonly isLoading: boolean;
  /** What the user should know about saving. */
  readonly saveError: string | undefined;
}

/**
 * The chats of a project. Every change shows at once and is saved soon, only the chats that changed. Changes that come
 * before the first load wait for it.
 */
function createChatSessions(projectPath: string) {
  const draftId = crypto.randomUUID();
  const state = createStore<ChatSessionsState>(
    {
      ...{ sessions: [], activeId: null, draftId, draftIds: [draftId] },
      ...{ isLoading: true, saveError: undefined },
    },
    load,
  );
  let booked = {
    saved: new Map<string, ChatSessionRecord>(),
    refused: new Map<string, ChatSessionRecord>(),
  };
  let savedActiveId: string | null = null;
  let waiting: (() => void)[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let retryMs = FIRST_RETRY_MS;
  let failures = 0;
  const inTurn = createTurns();

  const set = (patch: Partial<ChatSessionsState>) => state.set({ ...state.snapshot(), ...patch });
  const byId = (sessions: Sessions) => new Map(sessions.map((session) => [session.id, session]));
  const find = (id: string) => state.snapshot().sessions.find((session) => session.id === id);

  async function load(): Promise<void> {
    const stored = await bridge.state?.loadProject?.(projectPath).catch(() => null);
    const chats = stored?.chats ?? [];
    booked = { ...booked, saved: byId(chats) };
    const sessions = cleanSessions(chats);
    savedActiveId = stored?.activeChatId ?? null;
    // Another window may have deleted the chat that was shown here.
    const active =
      sessions.find(({ id }) => id === savedActiveId) ??
      sessions.find((session) => !isArchived(session));
    set({ sessions, activeId: active?.id ?? null, isLoading: false });
    const operations = waiting;
    waiting = [];
    for (const operation of operations) operation();
    bridge.state?.onChatSessionsChanged?.((change) => {
      if (change.projectPath === projectPath) void takeRemote(change);
    });
    onEvent('brenvik:host-back', () => void takeMissed());
    addEventListener('pagehide', saveSync);
  }

  function whenLoaded(operation: () => void): void {
    if (state.snapshot().isLoading) waiting.push(operation);
    else operation();
  }
  type NextActive =
    string | null | ((sessions: Sessions, activeId: string | null) => string | null);
  function update(change: (sessions: Sessions) => Sessions, active?: NextActive): void {
    whenLoaded(() => {
      const { sessions: before, activeId } = state.snapshot();
      const sessions = change(before);
      const next = typeof active === 'function' ? active(sessions, activeId) : active;
      set({ sessions, activeId: next === undefined ? activeId : next });
      saveIn(SAVE_DELAY_MS);
    });
  }
  const edit = (id: string, change: (session: ChatSessionRecord) => ChatSessionRecord) =>
    update((sessions) => changeSession(sessions, id, change));

  function saveIn(delay: number): void {
    clearTimeout(timer);
    timer = setTimeout(() => void flushNow(), delay);
  }
  /** True when everything is saved. */
  function flushNow(): Promise<boolean> {
    clearTimeout(timer);
    timer = undefined;
    return inTurn(flush);
  }
  async function flush(): Promise<boolean> {
    const { sessions, activeId, isLoading } = state.snapshot();
    if (isLoading) return true;
    const report = await sendSessions(projectPath, sessions, booked);
    booked = report;
    const { fault, deleted } = report;
    failures = fault && !fault.permanent ? failures + 1 : 0;
    const isQuietFailure = failures === 1 || failures === 2;
    if (!isQuietFailure) set({ saveError: saveNotice(report, failures) });
    if (deleted.length > 0) join({ upserted: [], removed: deleted }, new Map());

    const isActiveSaved =
      activeId === savedActiveId || (await saveActiveChat(projectPath, activeId));
    if (isActiveSaved) savedActiveId = activeId;
    const isDone = failures === 0 && isActiveSaved;
    if (isDone) retryMs = FIRST_RETRY_MS;
    else if (timer === undefined) {
      saveIn(retryMs);
      retryMs = Math.min(2 * retryMs, LONGEST_RETRY_MS);
    }
    return isDone && !fault;
  }
  function saveSync(): void {
    const { sessions, activeId } = state.snapshot();
    const changes = sessionDiff(booked.saved, sessions, booked.refused);
    if (changes.upsert.length + changes.remove.length > 0)
      bridge.state?.saveChatSessionsSync?.(projectPath, changes);
    if (activeId !== savedActiveId)
      bridge.state?.saveProjectSync?.(projectPath, { projectPath, activeChatId: activeId });
  }

  async function takeRemote(change: ChatSessionsChange): Promise<void> {
    const stored = await bridge.state?.loadProject?.(projectPath).catch(() => null);
    if (stored) join(change, byId(cleanSessions(stored.chats ?? [])));
  }
  /** What others have changed while this page had no connection. */
  async function takeMissed(): Promise<void> {
    const stored = await bridge.state?.loadProject?.(projectPath).catch(() => null);
    if (!stored) return;
    const loaded = byId(cleanSessions(stored.chats ?? []));
    const removed = [...booked.saved.keys()].filter((id) => !loaded.has(id));
    join({ upserted: [...loaded.keys()], removed }, loaded);
  }
  function join(
    change: Pick<ChatSessionsChange, 'upserted' | 'removed'>,
    loaded: Map<string, ChatSessionRecord>,
  ): void {
    const { sessions: before, activeId } = state.snapshot();
    const { sessions, saved } = joinRemoteChanges(before, booked.saved, loaded, change);
    booked = { ...booked, saved: new Map(saved) };
    if (sessions === before) return;
    const isGone = activeId !== null && !sessions.some(({ id }) => id === activeId);
    set({ sessions, activeId: isGone ? latestSession(sessions) : activeId });
  }

  /** Adds a chat, shows it and returns its id. */
  function createSession(fields: Partial<ChatSessionRecord> = {}): string {
    const now = Date.now();
    const session: ChatSessionRecord = {
      id: crypto.randomUUID(),
      title: NEW_CHAT_TITLE,
      providerId: '',
      modelId: '',
      worktreePath: projectPath,
      permissionMode: 'ask-before-change',
      messages: [],
      createdAt: now,
      updatedAt: now,
      ...fields,
    };
    update((sessions) => [session, ...sessions], session.id);
    return session.id;
  }

  /** The chat to show when that one leaves the list. */
  const activeWithout = (id: string) => (sessions: Sessions, activeId: string | null) =>
    activeId === id ? latestSession(sessions) : activeId;

  return {
    projectPath,
    state,
    flushNow,
    createSession,
    /** One more new chat. */
    addDraft(): string {
      const id = crypto.randomUUID();
      set({ draftIds: [...state.snapshot().draftIds, id] });
      return id;
    },
    /** Shows a new chat, which is stored when the first text is typed. */
    showDraft(draftId: string): void {
      set({ draftId });
      update((sessions) => sessions, null);
    },
    /** Stores a new chat, when its first text is written. */
    storeDraft(id: string, permissionMode: string): void {
      createSession({ id, permissionMode });
      const left = state.snapshot().draftIds.filter((draftId) => draftId !== id);
      const draftId = left[0] ?? crypto.randomUUID();
      set({ draftId, draftIds: left.length > 0 ? left : [draftId] });
    },
    selectSession: (id: string) => update((sessions) => sessions, id),
    /** A new chat with everything up to that message. */
    branchSession(id: string, messageId: string): string | undefined {
      const source = find(id);
      const branch = source && branchOf(source, messageId, crypto.randomUUID(), Date.now());
      if (branch) update((sessions) => [branch, ...sessions], branch.id);
      return branch?.id;
    },
    renameSession: (id: string, title: string) => edit(id, (session) => renamed(session, title)),
    togglePin: (id: string) =>
      edit(id, (session) => {
        const { pinnedAt: _, ...unpinned } = session;
        return pinnedSince(session) ? unpinned : { ...session, pinnedAt: Date.now() };
      }),
    archiveSession: (id: string) =>
      update(
        (sessions) =>
          changeSession(sessions, id, (session) => ({ ...session, archivedAt: Date.now() })),
        activeWithout(id),
      ),
    restoreSession: (id: string) => edit(id, ({ archivedAt: _, ...session }) => session),
    deleteSession(id: string): void {
      whenLoaded(() => {
        const folder = find(id)?.worktreePath;
        update((sessions) => sessions.filter((session) => session.id !== id), activeWithout(id));
        clearChatDraft(id);
        // The host keeps the folder while another chat uses it, or while it has unsaved work.
        const release = () => bridge.providers?.releaseChatWorktree?.(folder ?? projectPath);
        if (folder)
          void flushNow()
            .then(release)
            .catch(() => undefined);
      });
    },
    updateSession: (id: string, patch: Partial<ChatSessionRecord>) =>
      edit(id, (session) => ({ ...session, ...patch })),
    saveMessages(id: string, messages: readonly ChatMessageRecord[]): void {
      const before = find(id);
      const next = before && withMessages(before, messages);
      if (next !== before) edit(id, (session) => withMessages(session, messages));
    },
  };
}
export type ChatSessions = ReturnType<typeof createChatSessions>;

/** By project. They stay while the page lives, so a project that comes to the front again shows its chats at once. */
const known = new Map<string, ChatSessions>();
export function chatSessionsOf(projectPath: string): ChatSessions {
  const sessions = known.get(projectPath) ?? createChatSessions(projectPath);
  known.set(projectPath, sessions);
  return sessions;
}

/** Renders again only when the selected part changes. */
export function useChatSessions<T>(
  projectPath: string,
  select: (state: ChatSessionsState) => T,
): T {
  const { state } = chatSessionsOf(projectPath);
  return useSyncExternalStore(state.subscribe, () => select(state.snapshot()));
}

/** The folder in which the shown chat works: the project's own, or a copy of it. Without a chat on screen, the project's. */
export function useChatFolder(projectPath: string, isShown: boolean): string {
  const { state } = chatSessionsOf(projectPath);
  const subscribe = useCallback(
    (listener: () => void) => (isShown ? state.subscribe(listener) : () => undefined),
    [state, isShown],
  );
  return useSyncExternalStore(subscribe, () => {
    const { sessions, activeId } = state.snapshot();
    const active = isShown ? sessions.find(({ id }) => id === activeId) : undefined;
    return active?.worktreePath || projectPath;
  });
}
