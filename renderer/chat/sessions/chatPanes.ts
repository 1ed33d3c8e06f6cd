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
    if (sessions.state.snapshot().draftIds.includes(id)) sessions.showDraft(id);
    else sessions.selectSession(id);
  }
  /** A new chat that is not on screen. */
  function freshDraft(): string {
    const isShown = (id: string) => id === focusedId(sessions) || hasPane(layout(), id);
    const { draftIds } = sessions.state.snapshot();
    return draftIds.find((id) => !isShown(id)) ?? sessions.addDraft();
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
    splitNew(anchor: string, direction: PaneDirection): void {
      split(anchor, direction, freshDraft());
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
    drop(dragged: string, target?: string, direction?: PaneDirection): void {
      const id = dragged === NEW_ITEM_DRAG_ID ? freshDraft() : dragged;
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
  const { sessions, activeId, draftId, draftIds } = useStore(state);
  const lastFocused = useRef<string>(undefined);
  const shown = activeId ?? draftId;
  useEffect(() => {
    if (!layout) return;
    const isThere = (id: string) =>
      id === shown ||
      draftIds.includes(id) ||
      sessions.some((session) => session.id === id && !isArchived(session));
    const kept = prunePanes(layout, isThere);
    const [first] = paneIds(kept);
    const focused = lastFocused.current ?? first;
    const isInPane = first === undefined || hasPane(kept, shown);
    if (isInPane) lastFocused.current = shown;
    else if (focused !== undefined && hasPane(kept, focused))
      return setLayout(projectPath, replacePane(kept, focused, shown));
    if (kept !== layout) setLayout(projectPath, kept);
    // The focused chat has left the list.
    if (!isInPane) chatPanesOf(projectPath).show(first);
  });
}

export const useDefaultPermission = () => defaultPermissionModeOf(useSettings().settings);
