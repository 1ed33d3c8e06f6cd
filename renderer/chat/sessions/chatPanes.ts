import type { ChatPermissionMode } from '@brenvik/shared-types';
import { useEffect, useRef, useSyncExternalStore } from 'react';
import { dispatchAppCommand } from '../../app/commandBus';
import { isCompactLayout } from '../../app/compactLayout';
import { defaultPermissionModeOf, useSettings } from '../../app/settings';
import { createStore, useStore } from '../../app/store';
import {
  hasPane,
  type PaneDirection,
  type PaneLayout,
  paneIds,
  paneLeaf,
  prunePanes,
  removePane,
  replacePane,
  resizeSplit,
  splitPane,
  swapPanes,
} from '../../workspace/splits/paneLayout';
import { NEW_ITEM_DRAG_ID } from '../../workspace/terminal/shellDrags';
import { type ChatSessions, chatSessionsOf } from './chatSessions';
import { isArchived } from './sessionList';

/** The data type of a drag. Its value is the id of a chat, or `NEW_ITEM_DRAG_ID`. */
export const CHAT_DRAG_MIME = 'application/x-brenvik-chat';

/** The layout of several chats side by side, by project. A single chat has none. */
const layouts = createStore<ReadonlyMap<string, PaneLayout>>(new Map());
export const useChatLayout = (projectPath: string) =>
  useSyncExternalStore(layouts.subscribe, () => layouts.snapshot().get(projectPath));

function setLayout(projectPath: string, layout: PaneLayout | undefined): void {
  const next = new Map(layouts.snapshot());
  if (paneIds(layout).length > 1 && layout) next.set(projectPath, layout);
  else next.delete(projectPath);
  layouts.set(next);
}

/** The chat whose pane has the focus. A new chat has its id before it is stored. */
const focusedId = ({ state }: ChatSessions) =>
  state.snapshot().activeId ?? state.snapshot().draftId;

/** Brings the chats to the front and lets the user write, after the current event is handled. */
function openChat(): void {
  dispatchAppCommand('view.chat');
  // The keyboard of a phone would cover what the user wants to read.
  if (isCompactLayout()) return;
  setTimeout(() =>
    document
      .querySelector<HTMLElement>('.split-pane[data-active]:not([hidden]) .composer textarea')
      ?.focus(),
  );
}

/** What the user can do with the panes of a project's chats. */
export function chatPanesOf(projectPath: string) {
  const sessions = chatSessionsOf(projectPath);
  const layout = () => layouts.snapshot().get(projectPath);

  function select(id: string): void {
    if (id === sessions.state.snapshot().draftId) sessions.startDraft();
    else sessions.selectSession(id);
  }
  /** The chat takes the place of the focused one. */
  function show(id: string): void {
    const now = layout();
    if (now && !hasPane(now, id)) setLayout(projectPath, replacePane(now, focusedId(sessions), id));
    select(id);
  }
  function split(anchor: string, direction: PaneDirection, id: string): void {
    const now = layout() ?? paneLeaf(anchor);
    const target = hasPane(now, anchor) ? anchor : paneIds(now)[0];
    if (target === undefined || target === id) return;
    setLayout(projectPath, splitPane(removePane(now, id) ?? now, target, id, direction));
    select(id);
  }
  return {
    show,
    /** Shows the chat and puts the caret into its message box. */
    goTo(id: string): void {
      show(id);
      openChat();
    },
    /** Puts a new chat beside that one. */
    splitNew(anchor: string, direction: PaneDirection, permissionMode: ChatPermissionMode): void {
      split(anchor, direction, sessions.createSession({ permissionMode }));
      openChat();
    },
    startNew(): void {
      show(sessions.state.snapshot().draftId);
      openChat();
    },
    /** Removes the pane. The chat stays in the list. */
    closePane(id: string): void {
      const rest = removePane(layout(), id);
      const next = paneIds(rest)[0];
      setLayout(projectPath, rest);
      if (next !== undefined && (id === focusedId(sessions) || paneIds(rest).length === 1))
        select(next);
    },
    resize: (path: readonly number[], index: number, delta: number) =>
      setLayout(projectPath, resizeSplit(layout(), path, index, delta)),
    /** Without a target, the chat is shown in the focused pane. Without a direction, it replaces the target. */
    drop(
      dragged: string,
      permissionMode: ChatPermissionMode,
      target?: string,
      direction?: PaneDirection,
    ): void {
      const id =
        dragged === NEW_ITEM_DRAG_ID ? sessions.createSession({ permissionMode }) : dragged;
      const now = layout();
      if (target === undefined || (!direction && !now)) select(id);
      else if (direction) split(target, direction, id);
      else {
        setLayout(
          projectPath,
          hasPane(now, id) ? swapPanes(now, target, id) : replacePane(now, target, id),
        );
        select(id);
      }
    },
  };
}

/** Removes panes of chats that were archived or deleted, and gives the focused chat one. */
export function useFollowChats(projectPath: string): void {
  const { state } = chatSessionsOf(projectPath);
  const layout = useChatLayout(projectPath);
  const { sessions, activeId, draftId } = useStore(state);
  const lastFocused = useRef<string>(undefined);
  const shown = activeId ?? draftId;
  useEffect(() => {
    if (!layout) return;
    const isThere = (id: string) =>
      id === shown || sessions.some((session) => session.id === id && !isArchived(session));
    const kept = prunePanes(layout, isThere);
    const [first] = paneIds(kept);
    if (hasPane(kept, shown)) lastFocused.current = shown;
    else if (first !== undefined) {
      const target = hasPane(kept, lastFocused.current ?? '') ? lastFocused.current : first;
      setLayout(projectPath, replacePane(kept, target ?? first, shown));
      return;
    }
    if (kept !== layout) setLayout(projectPath, kept);
  });
}

export const useDefaultPermission = () => defaultPermissionModeOf(useSettings().settings);
