/*
 * Draws an office's tickets as cards in columns and holds the board's own state: project filter,
 * search text, expanded columns, selection and open ticket. Tickets pass through `boardItems`,
 * `findItems` and `itemsByColumn`, and the columns draw what comes out. Clicks and context menus
 * are heard once on the element around the columns and led back to an item through the card's
 * `data-ticket`. A press either opens the drawer or changes the selection, and the bulk bar and
 * the menu get their possible acts from `actsFor`.
 */
import type { HqCompany, OfficeState, StaffAgent } from '@brenvik/shared-types';
import { isSpaceRoom } from '@brenvik/shared-types';
import {
  type KeyboardEvent,
  type MouseEvent,
  useCallback,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from 'react';
import { Button } from '../../app/controls/Button';
import { Keys } from '../../app/controls/Keys';
import { SearchField } from '../../app/controls/SearchField';
import { Select } from '../../app/controls/Select';
import { isInLayer, useWindowKeys } from '../../app/pageKeys';
import { isModalOpen, isTypeToFocusKey } from '../controls/chatCommands';
import { blockerLine, type StatusLine } from '../status/agentStatus';
import { WorkingNowStrip } from '../status/WorkingNowStrip';
import { hqActions } from '../store/hqActions';
import { getHqState, type HqState } from '../store/hqState';
import { ageLabel, partsOf, SETTLED_BOARD_STAGES, stoppedNote } from '../store/stages';
import { TicketDrawer } from '../ticket/TicketDrawer';
import { useDrawer } from '../ticket/useDrawer';
import { BoardCard } from './BoardCard';
import { BoardColumn } from './BoardColumn';
import { BulkBar } from './BulkBar';
import { showBoardCardMenu } from './boardCardMenu';
import {
  actsFor,
  type BoardItem,
  boardItems,
  columnOf,
  findItems,
  itemsByColumn,
  shownColumns,
  toggleIds,
} from './boardItems';
import { QuickAddTicket } from './QuickAddTicket';
import './TicketBoard.css';

interface TicketBoardProps {
  company: HqCompany;
  roster: readonly StaffAgent[];
  office: OfficeState;
  /** In milliseconds after the company's start, like every time of a ticket. */
  now: number;
  ask: HqState['boardAsk'];
}

/**
 * Both the selection and the expanded columns start from this one set, so it has to stay empty:
 * changes go through `toggleIds` into a new state. Clearing a selection that already is this set
 * changes nothing for React.
 */
const NOTHING: ReadonlySet<string> = new Set();

/** The company's tickets, as cards in the column of their stage. */
export function TicketBoard({ company, roster, office, now, ask }: TicketBoardProps) {
  const { grants } = company;
  const search = useRef<HTMLInputElement>(null);
  const [filter, setFilter] = useState('');
  const [query, setQuery] = useState('');
  const [expanded, setExpanded] = useState(NOTHING);
  const [selection, setSelection] = useState(NOTHING);
  const [openId, setOpenId] = useState<string | null>(null);
  // `openId` is cleared only in this callback, not by `drawer.leave`, so the drawer stays rendered
  // with its ticket while it is leaving.
  const drawer = useDrawer(() => setOpenId(null));

  // The filter is looked up among the current grants instead of being used as it is. If its
  // project is no longer granted, `projectId` becomes '' and the board shows all projects.
  const project = grants.find(({ projectId }) => projectId === filter);
  const projectId = project?.projectId ?? '';
  // The filtered project wins, then the only granted one. With two grants and no filter this is
  // '', as there is no single project to choose.
  const newProject = projectId || (grants.length === 1 ? (grants[0]?.projectId ?? '') : '');

  const { tickets } = office;
  // Each step is memoized on just what it reads. A new `now` runs none of them again, and typing
  // in the search repeats only the search and the grouping.
  const all = useMemo(() => boardItems(tickets), [tickets]);
  const items = useMemo(() => findItems(all, projectId, query), [all, projectId, query]);
  const columns = useMemo(() => itemsByColumn(items), [items]);
  // Selected ids that the filter or search hides stay in `selection` but do not count here. With
  // three selected and one of them found, the bar shows 1 and its acts touch only that ticket.
  const selected = useMemo(
    () => (selection.size > 0 ? items.filter(({ ticket }) => selection.has(ticket.ref.id)) : []),
    [items, selection],
  );
  const byId = useCallback((id: string) => roster.find((agent) => agent.id === id), [roster]);

  function open(id: string) {
    drawer.stay();
    setOpenId(id);
  }
  // An effect event sees the latest `open` and `drawer` without making them dependencies, so an
  // ask is answered once when it arrives and not again on later renders. An ask may name a
  // project, a ticket or both; without a project the filter stays.
  const answerAsk = useEffectEvent(() => {
    if (ask?.project) setFilter(ask.project);
    if (ask?.ticket) open(ask.ticket);
  });
  useEffect(() => {
    if (ask) answerAsk();
  }, [ask]);
  // The store is told which ticket is open. The cleanup runs before each new id and on unmount, so
  // no ticket stays noted once the board is gone.
  useEffect(() => {
    hqActions.noteBoardTicket(openId);
    return () => hqActions.noteBoardTicket(null);
  }, [openId]);

  // Works on the state before it, so several calls in one event add up. Without `isOn` the ids are
  // toggled as a group; with it they are set that way.
  const toggle = (ids: readonly string[], isOn?: boolean) =>
    setSelection((before) => toggleIds(before, ids, isOn));
  /** These tickets leave the board, and the open one takes its drawer with it. */
  const onGone = (ids: readonly string[]) => {
    if (openId !== null && ids.includes(openId)) drawer.leave();
  };
  const openSheet = (title?: string) => {
    // The sheet can start from any project, so unlike `newProject` this falls back to the first
    // grant. Without grants nothing opens.
    const target = newProject || grants[0]?.projectId;
    if (target) hqActions.openTicket(target, title ? { title } : undefined);
  };

  useWindowKeys((event) => {
    // While a ticket is open, its drawer has the keys: neither Escape nor the shortcuts reach the
    // board behind it.
    if (event.defaultPrevented || openId !== null) return;
    if (event.key === 'Escape' && selected.length > 0 && !isModalOpen()) {
      event.preventDefault();
      setSelection(NOTHING);
      return;
    }
    // Letters are shortcuts only when nobody is writing. This has to stand after the Escape
    // branch, which applies even with a conversation in front.
    if (!isTypeToFocusKey(event) || isInLayer(event.target) || isChatInFront()) return;
    if (event.key.toLowerCase() === 'n') openSheet();
    else if (event.key === '/') search.current?.focus();
    else return;
    // Reached only for a key that was used. It also keeps the "/" from being typed into the search
    // field that has just got the focus.
    event.preventDefault();
  });

  function leaveSearch(event: KeyboardEvent<HTMLInputElement>) {
    // Escape leaves the field only when it is empty; with text in it the key passes on untouched.
    // Stopping it here keeps one press from also reaching listeners further up.
    if (event.key !== 'Escape' || query) return;
    event.stopPropagation();
    event.currentTarget.blur();
  }
  const itemAt = ({ target }: MouseEvent): BoardItem | undefined => {
    // The target can be anything inside a card, so the search goes upwards to the nearest marked
    // element. A press between cards finds none and gives undefined.
    const card = target instanceof Element && target.closest<HTMLElement>('[data-ticket]');
    return card ? items.find(({ ticket }) => ticket.ref.id === card.dataset.ticket) : undefined;
  };
  function press(event: MouseEvent) {
    const id = itemAt(event)?.ticket.ref.id;
    if (id === undefined) return;
    // The cast holds because `itemAt` finds an item only for a target that is an Element.
    const isBox = (event.target as Element).closest('[role="checkbox"]') !== null;
    const isExtending = event.metaKey || event.ctrlKey || event.shiftKey;
    // Once something is selected, a plain click selects too: with two cards selected, a click on a
    // third makes three instead of opening it.
    if (isBox || isExtending || selected.length > 0) toggle([id]);
    else open(id);
  }
  function openMenu(event: MouseEvent) {
    const item = itemAt(event);
    if (!item) return;
    event.preventDefault();
    const { id } = item.ticket.ref;
    const isSelected = selection.has(id);
    // A menu on a selected card works on the whole selection if that has more than one. On a card
    // outside the selection it works on that card alone, and the selection stays.
    const isWhole = isSelected && selected.length > 1;
    void showBoardCardMenu({
      acts: actsFor(isWhole ? selected : [item]),
      card: isWhole
        ? undefined
        : { isSelected, onOpen: () => open(id), onToggle: () => toggle([id]) },
      onGone,
    });
  }

  // With a single project the map is empty, so cards get no project name.
  const projectNames = new Map(
    grants.length > 1 ? grants.map((grant) => [grant.projectId, grant.name]) : [],
  );
  function card(item: BoardItem) {
    const { ticket } = item;
    const { id } = ticket.ref;
    const line = whyOf(item, office, roster);
    return (
      <BoardCard
        item={item}
        age={ageLabel(now - ticket.updatedAt)}
        why={line?.text ?? ''}
        whyKind={line?.kind ?? ''}
        project={projectNames.get(ticket.ref.projectId)}
        byId={byId}
        isOpen={id === openId}
        isSelected={selection.has(id)}
      />
    );
  }

  const openTicket = openId === null ? undefined : tickets.find(({ ref }) => ref.id === openId);
  // Compared by identity, as an item carries the ticket object itself. An open part has no card of
  // its own, so the drawer then takes its parts and stage from the tickets directly.
  const openItem = all.find(({ ticket }) => ticket === openTicket);
  return (
    <section className="board" aria-label="Board">
      <div className="board-content" inert={openTicket !== undefined}>
        <div className="board-bar">
          <h2 className="title">Board</h2>
          {grants.length > 1 && (
            <Select
              label="Project"
              labelHidden
              options={[
                { value: '', label: 'All projects' },
                ...grants.map((grant) => ({ value: grant.projectId, label: grant.name })),
              ]}
              value={projectId}
              onChange={setFilter}
            />
          )}
          <SearchField
            ref={search}
            label="Search tickets"
            placeholder="Search tickets"
            keys="/"
            value={query}
            onChange={setQuery}
            onKeyDown={leaveSearch}
          />
          <Button
            kind="primary"
            title="New ticket (N)"
            disabled={grants.length === 0}
            onClick={() => openSheet()}
          >
            New ticket <Keys>N</Keys>
          </Button>
        </div>
        <WorkingNowStrip roster={roster} office={office} now={now} projectId={projectId} />
        {/* biome-ignore lint/a11y/noStaticElementInteractions: it hears the presses of the cards' buttons */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: a key presses the button of a card */}
        <div
          className="board-columns"
          data-selecting={selected.length > 0 || undefined}
          onClick={press}
          onContextMenu={openMenu}
        >
          {shownColumns(isSpaceRoom(project)).map((column) => (
            <BoardColumn
              key={column.id}
              column={column}
              items={columns.get(column.id) ?? []}
              selection={selection}
              isExpanded={expanded.has(column.id)}
              onExpand={() => setExpanded((before) => toggleIds(before, [column.id]))}
              onSelect={toggle}
              head={
                column.id === 'todo' &&
                grants.length > 0 && (
                  <QuickAddTicket key={newProject} projectId={newProject} onSheet={openSheet} />
                )
              }
            >
              {card}
            </BoardColumn>
          ))}
        </div>
        {selected.length > 0 && (
          <BulkBar
            count={selected.length}
            acts={actsFor(selected)}
            onGone={onGone}
            onClear={() => setSelection(NOTHING)}
          />
        )}
      </div>
      {openTicket && (
        <TicketDrawer
          key={openTicket.ref.id}
          ticket={openTicket}
          parts={openItem?.parts ?? partsOf(tickets, openTicket.ref.id)}
          stage={openItem?.stage ?? openTicket.stage}
          {...{ company, roster, office, byId }}
          leaving={drawer.isLeaving}
          onClose={drawer.leave}
        />
      )}
    </section>
  );
}

/** An open conversation takes what is typed. */
function isChatInFront(): boolean {
  // Read at the moment of the key press, not subscribed to, so a change of panel does not render
  // the board again.
  const { panel } = getHqState();
  return panel === 'agent' || panel === 'channel';
}

/** Why a ticket waits, or what is being done for it. */
function whyOf(
  item: BoardItem,
  office: OfficeState,
  roster: readonly StaffAgent[],
): Pick<StatusLine, 'text' | 'kind'> | undefined {
  const { ticket, parts, stage } = item;
  if (stage === 'stopped') {
    // A stopped ticket in the "done" column was stopped by the user and needs no decision, so a
    // missing note stays empty there.
    const unexplained = columnOf(item) === 'done' ? '' : 'Stopped — needs your decision';
    const note = stoppedNote(ticket, parts) || unexplained;
    // What stood before the reason was cut off.
    return { text: note.charAt(0).toUpperCase() + note.slice(1), kind: 'blocked' };
  }
  // Whoever built a finished ticket is at work for another one.
  if (SETTLED_BOARD_STAGES.has(stage)) return undefined;
  // Settled parts have nothing left to wait for. If none is open, the ticket itself is asked for
  // its line.
  const open = parts.filter((part) => !SETTLED_BOARD_STAGES.has(part.stage));
  const lines = (open.length > 0 ? open : [ticket]).map((next) =>
    blockerLine(office, roster, { ticket: next }),
  );
  const [first] = lines;
  const asks = lines.find((line) => line?.kind === 'user');
  // One part often waits for another one of the same ticket.
  const goesOn = first?.kind === 'queued' && lines.find((line) => line && line.kind !== 'queued');
  // What needs the user comes first, wherever it stands. Otherwise, if the first line is queued
  // and the second is not, the second is shown; if all are queued, the first one stays.
  return asks ?? (goesOn || first);
}
