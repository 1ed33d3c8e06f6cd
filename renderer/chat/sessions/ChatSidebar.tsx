/*
 * Lists the chats of a project in the sidebar, by date, with the archived ones on a shelf that
 * opens at the end. ChatList reads the sessions from their store and flattens headings, chats and
 * the shelf into one list of items, which the list draws row by row. Renaming, pinning, archiving
 * and deleting go to the session store, and opening a chat goes to the panes. Only the rename in
 * progress and the state of the shelf are kept here.
 */
import type { ChatSessionRecord } from '@brenvik/shared-types';
import { type DragEvent, type KeyboardEvent, useMemo, useState } from 'react';
import { ContextMenu } from '../../app/controls/ContextMenu';
import { Dot } from '../../app/controls/Dot';
import { Empty } from '../../app/controls/Empty';
import { Group } from '../../app/controls/Group';
import { Icon } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import { List } from '../../app/controls/List';
import type { MenuEntries } from '../../app/controls/MenuRows';
import { RenameField } from '../../app/controls/RenameField';
import { Row } from '../../app/controls/Row';
import { Spinner } from '../../app/controls/Spinner';
import type { SurfaceProps } from '../../app/features/feature';
import { useStore } from '../../app/store';
import { ItemSidebar } from '../../workspace/sidebar/ItemSidebar';
import { setDragGhost } from '../../workspace/splits/dragGhost';
import { paneIds } from '../../workspace/splits/paneLayout';
import { useActiveChats, useFinishedChats } from './chatMarks';
import { CHAT_DRAG_MIME, chatPanesOf, useChatLayout } from './chatPanes';
import { chatSessionsOf } from './chatSessions';
import { groupSessionsByDate, isArchived, pinnedSince, sortSessions } from './sessionList';
import './ChatSidebar.css';

export function ChatSidebar({ projectPath }: SurfaceProps) {
  // Both are taken off the panes object and handed on as plain functions, so they must work
  // without being called on it.
  const { startNew, closePane } = chatPanesOf(projectPath);
  return (
    <ItemSidebar
      newLabel="New chat"
      searchLabel="Search chats"
      dragType={CHAT_DRAG_MIME}
      onNew={startNew}
      onTakeOut={closePane}
    >
      <ChatList projectPath={projectPath} />
    </ItemSidebar>
  );
}

/**
 * One entry of the flat list: a date heading, a chat, or the word that stands for the shelf's own
 * row. Keys of headings get a "- " in front, which sets them apart from chat ids.
 */
type Item = { readonly heading: string } | { readonly session: ChatSessionRecord } | 'archived';

function ChatList({ projectPath }: { projectPath: string }) {
  const sessions = chatSessionsOf(projectPath);
  const { sessions: all, activeId, isLoading, saveError } = useStore(sessions.state);
  const { goTo } = chatPanesOf(projectPath);
  const layout = useChatLayout(projectPath);
  const active = useActiveChats();
  const finished = useFinishedChats();
  // Holds one id, so at most one row shows the rename field.
  const [renamingId, setRenamingId] = useState<string>();

  const groups = useMemo(() => groupSessionsByDate(all), [all]);
  const archived = useMemo(() => sortSessions(all.filter(isArchived)), [all]);
  // True when the chat in the focused pane is on the shelf, where a closed shelf would hide it.
  const isArchivedShown = archived.some(({ id }) => id === activeId);
  const [isShelfOpen, setShelfOpen] = useState(false);
  const [openedFor, setOpenedFor] = useState<string | null>(null);
  // Opens the shelf when an archived chat becomes the active one. State is set during render here,
  // so the check against openedFor is what ends the repeat. It also lets the user close the shelf
  // again: with chat "a" active and openedFor "a", the shelf stays closed until another archived
  // chat becomes active.
  if (isArchivedShown && openedFor !== activeId) {
    setOpenedFor(activeId);
    setShelfOpen(true);
  }

  // A group of two chats gives three items: its heading, then the chats in the order of the group.
  const items: Item[] = groups.flatMap(({ label, sessions: group }) => [
    { heading: label },
    ...group.map((session) => ({ session })),
  ]);
  // The shelf's row is there whenever something is archived, open or not. Its chats have to follow
  // it directly, since the flat list has no nesting.
  if (archived.length > 0) items.push('archived');
  if (isShelfOpen) items.push(...archived.map((session) => ({ session })));

  function itemsFor(target: Element): MenuEntries {
    // The menu belongs to the whole list, so the chat is found from the element that was hit, by
    // way of the data-chat attribute on its row. A heading or empty space has none and gets no
    // entries.
    const id = target.closest<HTMLElement>('[data-chat]')?.dataset.chat;
    const session = all.find((listed) => listed.id === id);
    if (!session) return [];
    // Entries can be false, as with Pin for an archived chat. Likewise Delete carries a question
    // only while the chat is working on a reply.
    return [
      { label: 'Open', onSelect: () => goTo(session.id) },
      // The menu gives the focus back when it closes, and would take it from the field.
      { label: 'Rename…', onSelect: () => setTimeout(() => setRenamingId(session.id)) },
      !isArchived(session) && {
        label: pinnedSince(session) ? 'Unpin' : 'Pin',
        onSelect: () => sessions.togglePin(session.id),
      },
      isArchived(session)
        ? { label: 'Restore', onSelect: () => sessions.restoreSession(session.id) }
        : { label: 'Archive', onSelect: () => sessions.archiveSession(session.id) },
      'line',
      {
        label: 'Delete',
        danger: true,
        question: active.has(session.id) && 'It is working on a reply. Delete it?',
        onSelect: () => sessions.deleteSession(session.id),
      },
    ];
  }

  // Draws one chat. While its title is being edited, a click does not open the chat and the row
  // cannot be dragged, so the mouse stays free for the field. A reply in progress hides the mark
  // for a finished one, and the pin is not shown on archived chats.
  function row(session: ChatSessionRecord) {
    const { id, title } = session;
    // Several chats can be on screen in a split, but only one is active. The tip names the focused
    // pane for that one.
    const isInLayout = paneIds(layout).includes(id);
    const onScreen = id === activeId ? 'On screen — focused pane' : 'On screen';
    const isRenaming = renamingId === id;
    const isStored = isArchived(session);
    return (
      <Row
        data-chat={id}
        data-on-screen={isInLayout || undefined}
        className="chat-row"
        title={
          isRenaming ? (
            <RenameField
              label={`Rename ${title}`}
              value={title}
              onSave={(text) => sessions.renameSession(id, text)}
              onEnd={() => setRenamingId(undefined)}
            />
          ) : (
            <span className="chat-title cut" dir="auto">
              {title}
            </span>
          )
        }
        tip={isInLayout ? `${title}\n${onScreen}` : title}
        end={
          <>
            {pinnedSince(session) && !isStored && <Icon name="pin" label="Pinned" />}
            {active.has(id) ? (
              <Spinner label="Working on a reply" />
            ) : (
              finished.has(id) && <Dot tone="accent" label="Finished while you were away" />
            )}
          </>
        }
        current={id === activeId}
        draggable={!isRenaming}
        onDragStart={(event: DragEvent) => {
          // The type has to be the one given to ItemSidebar and the split surface as their
          // dragType. The data is just the chat's id.
          event.dataTransfer.setData(CHAT_DRAG_MIME, id);
          // Lets the drop target choose between copying and moving.
          event.dataTransfer.effectAllowed = 'copyMove';
          setDragGhost(event, title);
        }}
        onDoubleClick={() => setRenamingId(id)}
        onKeyDown={(event: KeyboardEvent) => {
          // F2 does the same as a double click or the menu's Rename.
          if (event.key === 'F2') setRenamingId(id);
        }}
        onClick={isRenaming ? undefined : () => goTo(id)}
        tools={
          isStored ? (
            <IconButton
              small
              icon="undo"
              label={`Restore ${title}`}
              tip="Restore — back to the main list"
              onClick={() => sessions.restoreSession(id)}
            />
          ) : (
            <IconButton
              small
              icon="archive"
              label={`Archive ${title}`}
              tip="Archive — restorable from the shelf below"
              onClick={() => sessions.archiveSession(id)}
            />
          )
        }
      />
    );
  }

  // Stands after the hooks, because React needs them to run in the same order on each render.
  if (isLoading) return null;
  return (
    <ContextMenu items={itemsFor}>
      <div className="chat-list">
        {saveError && (
          <p className="chat-save-error" role="status">
            {saveError}
          </p>
        )}
        {groups.length === 0 && <Empty>No chats yet.</Empty>}
        <List
          label="Chats"
          items={items}
          keyOf={(item) =>
            item === 'archived' ? item : 'heading' in item ? `- ${item.heading}` : item.session.id
          }
          isHeading={(item) => typeof item === 'object' && 'heading' in item}
          selected={activeId ?? undefined}
          row={(item) => {
            // The string has to be handled first: the "in" test below throws on anything but an
            // object.
            if (item === 'archived')
              return (
                <Group
                  title="Archived"
                  end={archived.length}
                  expanded={isShelfOpen}
                  onToggle={() => setShelfOpen(!isShelfOpen)}
                />
              );
            return 'heading' in item ? <Group title={item.heading} /> : row(item.session);
          }}
        />
      </div>
    </ContextMenu>
  );
}
