/*
 * Shows the chats of a project in panes, side by side when there is a split layout and otherwise
 * one alone. Sessions say which chat is active, the layout says which are on screen, and the
 * actions of the user go back to the panes object.
 */
import type { SurfaceProps } from '../../app/features/feature';
import { PaneBoundary } from '../../app/PaneBoundary';
import { useStore } from '../../app/store';
import { useWindowEvent } from '../../app/windowEvents';
import { paneIds, paneLeaf } from '../../workspace/splits/paneLayout';
import { SplitSurface } from '../../workspace/splits/SplitSurface';
import { ChatThread } from '../thread/ChatThread';
import { useShownChats } from './chatMarks';
import {
  CHAT_DRAG_MIME,
  chatPanesOf,
  useChatLayout,
  useDefaultPermission,
  useFollowChats,
} from './chatPanes';
import { chatSessionsOf } from './chatSessions';
import { NEW_CHAT_TITLE } from './sessionList';

/** The chats of a project, one or several side by side. */
export function ChatSurface({ projectPath, visible }: SurfaceProps) {
  const sessions = chatSessionsOf(projectPath);
  const { sessions: listed, activeId, draftId, isLoading } = useStore(sessions.state);
  const layout = useChatLayout(projectPath);
  const permissionMode = useDefaultPermission();
  const panes = chatPanesOf(projectPath);
  // Before a chat is stored there is no active id, and the draft's id takes its place.
  const shownId = activeId ?? draftId;
  useFollowChats(projectPath);
  useShownChats(activeId ?? undefined, paneIds(layout ?? paneLeaf(shownId)));
  useWindowEvent('brenvik:pane-close', (_none, take) => {
    // Without a split there is no pane to close, so the event is left untaken for others.
    if (!layout) return;
    panes.closePane(shownId);
    take();
  });

  if (isLoading) return null;
  // A listed chat with an empty title is called "Chat". An id that is not listed, such as a
  // draft's, gets the title of a new chat below.
  const titles = new Map(listed.map(({ id, title }) => [id, title || 'Chat']));
  const items = paneIds(layout ?? paneLeaf(shownId)).map((id) => ({
    id,
    title: titles.get(id) ?? NEW_CHAT_TITLE,
  }));
  // The key on the thread gives each chat its own instance, so local state does not pass from one
  // chat to the next in the same pane.
  return (
    <SplitSurface
      forgets
      layout={layout ?? paneLeaf(shownId)}
      items={items}
      activeId={shownId}
      visible={visible}
      dragType={CHAT_DRAG_MIME}
      emptyHint={null}
      onSelect={panes.show}
      onSplit={panes.splitNew}
      onClosePane={panes.closePane}
      onResize={panes.resize}
      onDrop={panes.drop}
      renderPane={(id, { active }) => (
        <PaneBoundary label="The chat">
          <ChatThread key={id} {...{ projectPath, permissionMode }} chatId={id} active={active} />
        </PaneBoundary>
      )}
    />
  );
}
