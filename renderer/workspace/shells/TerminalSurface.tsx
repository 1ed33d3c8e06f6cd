/*
 * Turns a list of shells and a layout into panes that can be dragged and renamed, and reports what
 * the user does through callbacks. The sessions become items, `useSplitView` combines them with
 * the layout and the active shell, and the resulting view feeds the drops, the keys, the commands
 * and `SplitPanes`. Local state holds just the shell being renamed and the header under a drag. A
 * terminal dropped on a header either moves a pane or gives its context to that shell, depending
 * on the data types of the drag.
 */
import { type DragEvent, memo, useCallback, useMemo, useState } from 'react';
import { useCommandHandlers } from '../../app/commandBus';
import { Button } from '../../app/controls/Button';
import { Empty } from '../../app/controls/Empty';
import { RenameField } from '../../app/controls/RenameField';
import { useMenuContext } from '../../app/menuState';
import { PaneBoundary } from '../../app/PaneBoundary';
import { carriedTerminalId, carryTerminal, TERMINAL_REF_MIME } from '../../app/terminalRefs';
import type { PaneDirection, PaneLayout } from '../splits/paneLayout';
import { type SplitItem, SplitPanes, type SplitPanesProps } from '../splits/SplitPanes';
import { useSplitDrops } from '../splits/useSplitDrops';
import { useSplitKeys } from '../splits/useSplitKeys';
import { useSplitView } from '../splits/useSplitView';
import { giveTerminalContext } from '../terminal/giveTerminalContext';
import { LazyTerminalPane } from '../terminal/LazyTerminalPane';
import { NEW_ITEM_DRAG_ID, TERMINAL_DRAG_MIME } from '../terminal/shellDrags';
import type { TerminalSession } from '../terminal/shellList';
import { focusShell } from './focusShell';

interface ShellItem extends SplitItem {
  /**
   * Already resolved: the folder of the session, or that of the project when the session has none.
   */
  readonly cwd: string;
}
interface TerminalSurfaceProps
  extends Pick<SplitPanesProps<ShellItem>, 'onSelect' | 'onSplit' | 'onClosePane' | 'onResize'> {
  cwd: string;
  sessions: readonly TerminalSession[];
  activeId: string | null;
  layout: PaneLayout | undefined;
  /** A hidden surface stays in the page, so that its shells keep their screens. */
  visible: boolean;
  /**
   * Without an id, a new shell was dropped. Without a target, it was dropped outside the panes. Without a direction, it
   * was dropped in the middle of the target.
   */
  onDrop: (dragged?: string, target?: string, direction?: PaneDirection) => void;
  onOpen: (id: string, isRunning: boolean) => void;
  onExit: (id: string) => void;
  onRename: (id: string, title: string) => void;
  onCreate: () => void;
}

/** The shells of a project, tiled. The owner keeps the list and the layout, and gets every action of the user. */
export function TerminalSurface(props: TerminalSurfaceProps) {
  const { cwd, sessions, layout, visible, onSelect, onSplit, onClosePane, onDrop, onCreate } =
    props;
  const activeId = props.activeId ?? undefined;
  const [renamingId, setRenamingId] = useState<string>();
  const [headerUnderDrag, setHeaderUnderDrag] = useState<string>();

  // Memoized so that `items` and `itemIds` keep their identity until the sessions or the project's
  // folder change. The fallback for an empty folder applies to the pane and to its hint alike.
  const items = useMemo(
    () =>
      sessions.map(({ id, title, cwd: folder }) => ({
        id,
        title,
        cwd: folder || cwd,
        hint: `${folder || cwd}\nDouble-click to rename`,
      })),
    [sessions, cwd],
  );
  const itemIds = useMemo(() => items.map(({ id }) => id), [items]);
  const view = useSplitView({ layout, activeId, itemIds, onSelect });
  const drops = useSplitDrops({
    shown: view.shown,
    dragType: TERMINAL_DRAG_MIME,
    // The placeholder id of a new shell must become undefined here, because the owner recognizes a
    // new shell by the missing id.
    onDrop: (id, target, direction) =>
      onDrop(id === NEW_ITEM_DRAG_ID ? undefined : id, target, direction),
  });
  useSplitKeys({ view, visible, activeId, onSplit, onClosePane, onCreate });
  useMenuContext({ hasActiveTerminal: visible && activeId !== undefined });
  // A hidden surface stays mounted, so it must register no handlers, or it would answer commands
  // meant for what is on screen.
  useCommandHandlers(
    visible
      ? commandsFor(activeId, {
          // Without an active shell there is nothing to split, so the command creates a shell and
          // ignores the direction.
          split: (direction) =>
            activeId === undefined ? onCreate() : onSplit(activeId, direction),
          close: onClosePane,
          zoom: view.toggleFill,
          move: view.move,
        })
      : {},
  );

  /** A terminal that is dropped on a header is pasted into the shell below: what it shows, for an agent to read. */
  function headerDrags({ id }: ShellItem) {
    // During a drag the browser reveals the types but not the data, so both checks go by types
    // alone. A drag with both types is a pane to move; one with a single type is a terminal whose
    // context is given.
    const isPaneDrag = ({ dataTransfer: { types } }: DragEvent) =>
      types.includes(TERMINAL_DRAG_MIME) && types.includes(TERMINAL_REF_MIME);
    const isTerminal = ({ dataTransfer: { types } }: DragEvent) =>
      types.includes(TERMINAL_DRAG_MIME) || types.includes(TERMINAL_REF_MIME);
    return {
      'data-drop': headerUnderDrag === id || undefined,
      onDragOver(event: DragEvent) {
        if (!isTerminal(event) || drops.draggedId === id) return;
        // The browser refuses a drop unless this event is cancelled. Stopping it keeps handlers
        // further up from treating the same drag as one over the pane.
        event.preventDefault();
        event.stopPropagation();
        const isPane = isPaneDrag(event);
        event.dataTransfer.dropEffect = isPane ? 'move' : 'copy';
        // The two kinds of feedback exclude each other: a pane to move previews the whole target,
        // while any other terminal marks the header.
        drops.previewWhole(isPane ? id : undefined);
        setHeaderUnderDrag(isPane ? undefined : id);
      },
      onDragLeave: () => setHeaderUnderDrag(undefined),
      onDrop(event: DragEvent) {
        setHeaderUnderDrag(undefined);
        if (!isTerminal(event) || drops.draggedId === id) return;
        // The data is readable at the drop. `getData` answers an empty string for a type that is
        // absent, so a drag that carries only a reference falls through to `carriedTerminalId`.
        const dragged =
          event.dataTransfer.getData(TERMINAL_DRAG_MIME) || carriedTerminalId(event.dataTransfer);
        // Returning before the event is stopped lets the drop of a new shell travel on to the
        // handlers further up.
        if (!dragged || dragged === id || dragged === NEW_ITEM_DRAG_ID) return;
        event.preventDefault();
        event.stopPropagation();
        const isPane = isPaneDrag(event);
        // The stopped event does not reach handlers further up, so the drag is ended here by hand.
        drops.end();
        // For example, pane `a` dropped on the header of `b` calls `onDrop('a', 'b')` and changes
        // the layout. If `a` came as a reference only, `b` is given its context and selected, and
        // the layout callback is not called.
        if (isPane) return onDrop(dragged, id);
        giveTerminalContext(dragged, id);
        onSelect(id);
      },
    };
  }

  // A header is not draggable while its title is edited, since a drag would get in the way of
  // selecting text with the mouse. The children depend on whether any shells exist: with some, the
  // text points to the sidebar; with none, a button creates one.
  return (
    <SplitPanes
      {...{ view, drops, items, activeId, onSelect, onSplit, onClosePane }}
      onResize={props.onResize}
      closeHint="Take out of the split, leave the shell running"
      headerProps={(item) => ({
        ...headerDrags(item),
        draggable: renamingId !== item.id,
        // After a click on the header or its tools the shell has the focus again. After a key, the button keeps it.
        onClick: ({ detail }) => detail > 0 && focusShell(),
        onDragStart: ({ dataTransfer }) => carryTerminal(dataTransfer, item),
      })}
      renderTitle={({ id, title, hint }) =>
        renamingId === id ? (
          <RenameField
            label={`Rename ${title}`}
            value={title}
            onSave={(text) => props.onRename(id, text)}
            onEnd={() => setRenamingId(undefined)}
          />
        ) : (
          // biome-ignore lint/a11y/noStaticElementInteractions: the row of the list renames from the keyboard
          <span
            className="split-pane-title cut"
            title={hint}
            onDoubleClick={() => setRenamingId(id)}
          >
            {title}
          </span>
        )
      }
      renderPane={({ id, title, cwd: folder }, { active, shown }) => (
        <ShellPane
          {...{ id, title }}
          cwd={folder}
          active={visible && shown}
          focused={active}
          onOpen={props.onOpen}
          onExit={props.onExit}
        />
      )}
    >
      {sessions.length > 0 ? (
        <Empty>Nothing on screen. Pick a shell from the sidebar.</Empty>
      ) : (
        <Empty
          action={
            <Button kind="primary" icon="plus" onClick={onCreate}>
              New shell
            </Button>
          }
        >
          No shells open in this project.
        </Empty>
      )}
    </SplitPanes>
  );
}

interface ShellPaneProps {
  id: string;
  title: string;
  cwd: string;
  /**
   * True while the surface is visible and this pane is shown, so several panes can be active at
   * once.
   */
  active: boolean;
  /**
   * Follows the `active` flag that `SplitPanes` gives to `renderPane`, not the field above.
   */
  focused: boolean;
  onOpen: (id: string, isRunning: boolean) => void;
  onExit: (id: string) => void;
}

/** Memoized: while a divider moves, the surface is drawn again with each frame. */
const ShellPane = memo(function ShellPane(props: ShellPaneProps) {
  const { id, title, onOpen, onExit, ...rest } = props;
  // The id is bound here and not in `renderPane`, where a new function on each draw would defeat
  // the `memo`. This helps only as long as the owner passes stable callbacks.
  const open = useCallback((isRunning: boolean) => onOpen(id, isRunning), [id, onOpen]);
  const exit = useCallback(() => onExit(id), [id, onExit]);
  return (
    <PaneBoundary label={title}>
      <LazyTerminalPane {...rest} {...{ id, title }} keepAlive onOpen={open} onExit={exit} />
    </PaneBoundary>
  );
});

interface SurfaceActions {
  split: (direction: 'right' | 'down') => void;
  close: (id: string) => void;
  zoom: () => void;
  move: (direction: PaneDirection) => void;
}

/**
 * Close, zoom and the moves need a pane to act on, so they are left out without an active shell.
 * The splits remain, because they can then still create a shell.
 */
function commandsFor(activeId: string | undefined, { split, close, zoom, move }: SurfaceActions) {
  const splits = {
    'terminal.splitRight': () => split('right'),
    'terminal.splitDown': () => split('down'),
  };
  if (activeId === undefined) return splits;
  return {
    ...splits,
    'terminal.closePane': () => close(activeId),
    'terminal.zoomPane': zoom,
    'terminal.navigateLeft': () => move('left'),
    'terminal.navigateRight': () => move('right'),
    'terminal.navigateUp': () => move('up'),
    'terminal.navigateDown': () => move('down'),
  };
}
