/*
 * Shows the project's shells as rows that can be chosen, renamed, reordered, dragged and ended.
 * The shells belong to the caller; the only state held here is which row is being renamed and
 * where a dragged row would land. The facts about a shell decide its sign, its tip and whether
 * ending it asks first. The menu and the button on the row end a shell through the same function,
 * which also looks after the focus.
 */
import { type DragEvent, type KeyboardEvent, type MouseEvent, useRef, useState } from 'react';
import { bridge } from '../../app/bridge';
import { ArmedButton } from '../../app/controls/ArmedButton';
import { Button } from '../../app/controls/Button';
import { ContextMenu } from '../../app/controls/ContextMenu';
import { Empty } from '../../app/controls/Empty';
import { IconButton } from '../../app/controls/IconButton';
import { List } from '../../app/controls/List';
import type { MenuEntries } from '../../app/controls/MenuRows';
import { RenameField } from '../../app/controls/RenameField';
import { Row } from '../../app/controls/Row';
import { shellFacts, shellRowState, shellRowTip } from '../shells/shellRowState';
import type { ShellActions, Shells } from '../shells/useShellSurface';
import { setDragGhost } from '../splits/dragGhost';
import { PANE_MIME } from '../splits/paneLayout';
import { NEW_ITEM_DRAG_ID, TERMINAL_DRAG_MIME } from '../terminal/shellDrags';
import type { TerminalSession } from '../terminal/shellList';
import { ShellGlyph } from './ShellGlyph';
import './ShellList.css';

interface ShellListProps {
  shells: Shells;
  actions: ShellActions;
  questions: ReadonlyMap<string, string>;
  finishedUnseen: ReadonlySet<string>;
}

/** The shells of the project, and what each of them does. */
export function ShellList({ shells, actions, questions, finishedUnseen }: ShellListProps) {
  const { sessions, activeId } = shells;
  const list = useRef<HTMLDivElement>(null);
  // One id for the whole list, so no two rows are renamed at the same time.
  const [renamingId, setRenamingId] = useState<string>();
  // The row under a dragged shell and the edge it would go to; undefined while no place is marked.
  const [dropTarget, setDropTarget] = useState<{ id: string; isBefore: boolean }>();

  // This return stays below the hooks, because React needs them to run in the same order on each
  // render.
  if (sessions.length === 0)
    return (
      <Empty action={<Button onClick={() => actions.create()}>Start a shell</Button>}>
        <b>No shells yet</b>
        <br />
        Each row shows what its shell is running.
      </Empty>
    );

  // Finds the row through the closest element that carries a shell id. Outside the rows, or for a
  // shell that is no longer listed, the menu has no entries.
  function itemsFor(target: Element): MenuEntries {
    const id = target.closest<HTMLElement>('[data-shell]')?.dataset.shell;
    const shell = sessions.find((listed) => listed.id === id);
    if (!shell) return [];
    // False when nothing runs, and then the entry for ending has no question. With the command vim
    // it asks "vim is running. End it?"
    const running = runningIn(shellFacts(shells, questions, shell.id));
    return [
      // The menu gives the focus back when it closes, and would take it from the field.
      { label: 'Rename…', onSelect: () => setTimeout(() => setRenamingId(shell.id)) },
      { label: 'New Shell in This Folder', onSelect: () => actions.create(shell.cwd) },
      !!bridge.dialog?.openFolder && {
        label: 'New Shell in Folder…',
        onSelect: () => void createInFolder(actions),
      },
      'line',
      {
        label: 'End Shell',
        danger: true,
        question: running !== false && `${running} is running. End it?`,
        onSelect: () => end(shell.id),
      },
    ];
  }

  /** Ends a shell. When its row had the focus, the row that is selected next gets it. */
  function end(id: string) {
    shells.close(id);
    setTimeout(() => {
      // The browser leaves the focus on the body when the focused element is removed. If it is
      // anywhere else by now, the user has moved on and it stays there.
      if (document.activeElement === document.body)
        list.current?.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
    }, 50);
  }

  function onKeyDown(event: KeyboardEvent, { id }: TerminalSession) {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    // Before the first row and after the last the index finds nothing, so the key is left alone.
    // With shells A, B and C, Alt+ArrowDown on B finds C, and B is put after it.
    const neighbour =
      step && event.altKey && sessions[sessions.findIndex((shell) => shell.id === id) + step];
    if (event.key === 'F2') setRenamingId(id);
    else if (neighbour) shells.reorder(id, neighbour.id, step < 0);
    else return;
    // Reached only for keys that were used here; the others keep their normal effect.
    event.preventDefault();
  }

  /** Shows between which rows a dragged shell would go. */
  const reorderProps = ({ id }: TerminalSession) => ({
    onDragOver(event: DragEvent) {
      const { types } = event.dataTransfer;
      // A pane drag carries the shell type as well. It is left to the sidebar around the list,
      // where a drop takes the pane off the surface.
      if (!types.includes(TERMINAL_DRAG_MIME) || types.includes(PANE_MIME)) return;
      // Without this the browser would refuse the drop.
      event.preventDefault();
      const { top, height } = event.currentTarget.getBoundingClientRect();
      // A row at 100 with a height of 30 is split at 115: a pointer at 110 means before, one at
      // 115 means after.
      const isBefore = event.clientY < top + height / 2;
      // The event repeats while the pointer rests, so the state is set only when the place
      // changes.
      if (dropTarget?.id !== id || dropTarget.isBefore !== isBefore)
        setDropTarget({ id, isBefore });
    },
    onDragLeave: () => setDropTarget(undefined),
    onDrop(event: DragEvent) {
      const dragged = event.dataTransfer.getData(TERMINAL_DRAG_MIME);
      setDropTarget(undefined);
      // Clearing the state above does not change dropTarget in this call, so it still holds the
      // place that was last rendered.
      if (event.dataTransfer.types.includes(PANE_MIME) || !dropTarget) return;
      event.preventDefault();
      // A drag from the button for a new shell carries a marker instead of a shell's id, so there
      // is no row to move.
      if (dragged && dragged !== NEW_ITEM_DRAG_ID) shells.reorder(dragged, id, dropTarget.isBefore);
    },
  });

  function row(shell: TerminalSession) {
    const { id, title, cwd } = shell;
    const facts = shellFacts(shells, questions, id);
    const state = shellRowState(facts);
    const isRenaming = renamingId === id;
    // False unless this row is the target, and then the attribute is left out.
    const insertAt = dropTarget?.id === id && (dropTarget.isBefore ? 'before' : 'after');
    return (
      <Row
        {...{ 'data-shell': id, 'data-insert': insertAt || undefined }}
        {...reorderProps(shell)}
        className="shell-row"
        lead={
          <span className="shell-glyph">
            <ShellGlyph
              state={state}
              program={shells.programs.get(id)}
              isFinished={finishedUnseen.has(id)}
            />
          </span>
        }
        title={
          isRenaming ? (
            <RenameField
              label={`Rename ${title}`}
              value={title}
              onSave={(text) => shells.rename(id, text)}
              onEnd={() => setRenamingId(undefined)}
            />
          ) : (
            <span className={state === 'off' ? 'faint' : undefined}>{title}</span>
          )
        }
        end={state === 'asking' && 'asks'}
        tip={shellRowTip(facts, cwd)}
        current={id === activeId}
        draggable={!isRenaming}
        onDragStart={(event: DragEvent) => {
          event.dataTransfer.setData(TERMINAL_DRAG_MIME, id);
          event.dataTransfer.effectAllowed = 'copyMove';
          setDragGhost(event, title);
        }}
        onDragEnd={() => setDropTarget(undefined)}
        onDoubleClick={() => setRenamingId(id)}
        onKeyDown={(event: KeyboardEvent) => onKeyDown(event, shell)}
        onClick={isRenaming ? undefined : () => actions.show(id)}
        tools={<EndButton title={title} running={runningIn(facts)} onEnd={() => end(id)} />}
      />
    );
  }

  return (
    <ContextMenu items={itemsFor}>
      <div className="shell-list" ref={list}>
        <List
          label="Shells"
          items={sessions}
          keyOf={({ id }) => id}
          selected={activeId ?? undefined}
          row={row}
        />
      </div>
    </ContextMenu>
  );
}

/** What would be lost with the shell, perhaps with unsaved work. */
const runningIn = ({ isBusy, command }: ReturnType<typeof shellFacts>) =>
  isBusy && (command ?? 'A program');

interface EndButtonProps {
  title: string;
  /**
   * The command, or "A program" when it is not known; false when nothing runs.
   */
  running: string | false;
  onEnd: () => void;
}

/**
 * An idle shell ends with one click, while one with a running program goes through a button that
 * has a question.
 */
function EndButton({ title, running, onEnd }: EndButtonProps) {
  const look = { icon: 'close', label: `End ${title}`, small: true } as const;
  // A double click on the row renames.
  const onDoubleClick = (event: MouseEvent) => event.stopPropagation();
  return running === false ? (
    <IconButton {...look} {...{ onDoubleClick }} tip="End this shell" onClick={onEnd} />
  ) : (
    <ArmedButton
      {...look}
      {...{ onDoubleClick }}
      detail={[`${running} is running`]}
      question="End it?"
      onConfirm={onEnd}
    />
  );
}

async function createInFolder({ create }: ShellActions): Promise<void> {
  // Without a folder dialog the whole chain gives undefined, and a dialog that fails gives null.
  // No shell is created in either case.
  const folder = await bridge.dialog?.openFolder?.().catch(() => null);
  if (folder) create(folder);
}
