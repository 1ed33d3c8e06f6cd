/*
 * Draws one stage of the board: a header with the count and a select button, then the cards in a
 * virtual list, cut to the column's cap until it is expanded. Selection and expansion belong to
 * the parent and change through callbacks. Left and right arrows on a row move the focus between
 * the lists of neighbouring columns.
 */
import type { KeyboardEvent, ReactNode } from 'react';
import { Button } from '../../app/controls/Button';
import { Dot } from '../../app/controls/Dot';
import { VirtualRows } from '../../app/controls/VirtualRows';
import type { BoardColumn as Column } from '../store/stages';
import type { BoardItem } from './boardItems';

interface BoardColumnProps {
  column: Column;
  items: readonly BoardItem[];
  selection: ReadonlySet<string>;
  isExpanded: boolean;
  onExpand: () => void;
  onSelect: (ids: readonly string[], isOn: boolean) => void;
  /** Stands above the cards. */
  head?: ReactNode;
  children: (item: BoardItem) => ReactNode;
}

const CARD_HEIGHT = 112;

const idOf = ({ ticket }: BoardItem) => ticket.ref.id;

export function BoardColumn({
  column,
  items,
  selection,
  isExpanded,
  onExpand,
  onSelect,
  head,
  children,
}: BoardColumnProps) {
  const { id, label, cap } = column;
  // The count and "Select all" work on the whole column, including cards that the cap hides.
  const ids = items.map(idOf);
  const isAllSelected = ids.every((ticket) => selection.has(ticket));
  const isCapped = cap !== undefined && ids.length > cap;
  // The cut keeps the front of the list, so a row's index still fits `items`. With a cap of 12 and
  // 30 tickets, rows 0 to 11 are drawn.
  const keys = isCapped && !isExpanded ? ids.slice(0, cap) : ids;
  return (
    <section
      className="board-column"
      aria-label={label}
      data-empty={(ids.length === 0 && id !== 'todo') || undefined}
    >
      <header>
        <Dot color={`var(--stage-${id})`} />
        <h3>{label}</h3>
        <span className="label">{ids.length}</span>
        {ids.length > 0 && (
          <Button small kind="quiet" onClick={() => onSelect(ids, !isAllSelected)}>
            {isAllSelected ? 'Deselect' : 'Select all'}
          </Button>
        )}
      </header>
      {head}
      {ids.length > 0 ? (
        <VirtualRows
          role="list"
          itemRole="listitem"
          aria-label={`${label} tickets`}
          className="list"
          keys={keys}
          rowHeight={CARD_HEIGHT}
          overscan={2}
          onRowKey={moveSideways}
        >
          {(index) => items[index] && children(items[index])}
        </VirtualRows>
      ) : (
        id !== 'todo' && <p className="label">Nothing here</p>
      )}
      {isCapped && (
        <Button small kind="quiet" onClick={onExpand}>
          {isExpanded ? 'Show fewer' : `Show all ${ids.length}`}
        </Button>
      )}
    </section>
  );
}

/** The arrows lead to the next column that has cards. */
function moveSideways(event: KeyboardEvent): void {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  const here = event.currentTarget;
  if (!step || !(here instanceof HTMLElement)) return;
  // Columns without cards render no list, so they are skipped here.
  const lists = [...(here.closest('.board-columns')?.querySelectorAll('[role="list"]') ?? [])];
  // Past either end the index finds nothing, and the key keeps its default.
  const next = lists[lists.indexOf(here) + step];
  if (!next) return;
  event.preventDefault();
  // Focus lands on the first tab stop inside that list.
  next.querySelector<HTMLElement>('[tabindex="0"]')?.focus();
}
