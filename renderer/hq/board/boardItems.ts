import type { OfficeTicket, TicketStage } from '@brenvik/shared-types';
import {
  BOARD_COLUMNS,
  type BoardColumnId,
  boardStage,
  CODE_ONLY_COLUMNS,
  partsOf,
  ticketRunState,
} from '../store/stages';

/** A ticket with its parts, as one card of the board. */
export interface BoardItem {
  readonly ticket: OfficeTicket;
  /** In the order of their keys. */
  readonly parts: readonly OfficeTicket[];
  /** The stage that places the card. */
  readonly stage: TicketStage;
  /** The ids of all who work on it. */
  readonly people: readonly string[];
  /** How many parts are built. */
  readonly finished: number;
}

/** ".2" stands before ".10". */
const keyOrder = new Intl.Collator('en', { numeric: true });

export const isBuilt = ({ stage }: OfficeTicket) =>
  stage === 'awaiting-approval' || stage === 'done';

/** An event replaces one ticket, and all other cards stay as they are. */
const knownItems = new WeakMap<
  OfficeTicket,
  { readonly filed: readonly OfficeTicket[]; readonly item: BoardItem }
>();

function itemOf(ticket: OfficeTicket, filed: readonly OfficeTicket[]): BoardItem {
  const known = knownItems.get(ticket);
  const isSame =
    known?.filed.length === filed.length &&
    filed.every((part, index) => part === known.filed[index]);
  if (known && isSame) return known.item;

  const parts = filed.toSorted((one, other) => keyOrder.compare(one.ref.key, other.ref.key));
  const people = [
    ...parts.flatMap(({ assignee, reviewer, tester }) => [assignee, reviewer, tester]),
    ticket.assignee,
  ].filter((id): id is string => Boolean(id));
  const item: BoardItem = {
    ticket,
    parts,
    stage: boardStage(ticket, parts),
    people: [...new Set(people)],
    finished: parts.filter(isBuilt).length,
  };
  knownItems.set(ticket, { filed, item });
  return item;
}

/** All cards, the latest change first. A stopped ticket that was started again is represented by its successor. */
export function boardItems(tickets: readonly OfficeTicket[]): readonly BoardItem[] {
  return tickets
    .filter(({ ref, startedAgainAs }) => !ref.parentId && !startedAgainAs)
    .map((ticket) => itemOf(ticket, partsOf(tickets, ticket.ref.id)))
    .sort((one, other) => other.ticket.updatedAt - one.ticket.updatedAt);
}

export function findItems(
  items: readonly BoardItem[],
  projectId: string,
  search: string,
): readonly BoardItem[] {
  const wanted = search.trim().toLowerCase();
  if (!projectId && !wanted) return items;
  return items.filter(
    ({ ticket: { ref } }) =>
      (!projectId || ref.projectId === projectId) &&
      `${ref.key} ${ref.title}`.toLowerCase().includes(wanted),
  );
}

/** What the user has stopped needs no answer from the user. */
export function columnOf({ stage, ticket }: BoardItem): BoardColumnId {
  if (stage === 'stopped' && ticket.history.at(-1)?.actor === 'user') return 'done';
  return BOARD_COLUMNS.find(({ stages }) => stages.includes(stage))?.id ?? 'plan';
}

export function itemsByColumn(
  items: readonly BoardItem[],
): ReadonlyMap<BoardColumnId, readonly BoardItem[]> {
  const columns = new Map<BoardColumnId, BoardItem[]>(BOARD_COLUMNS.map(({ id }) => [id, []]));
  for (const item of items) columns.get(columnOf(item))?.push(item);
  return columns;
}

/** A room has no steps for code. */
export const shownColumns = (isRoom: boolean) =>
  isRoom ? BOARD_COLUMNS.filter(({ id }) => !CODE_ONLY_COLUMNS.has(id)) : BOARD_COLUMNS;

/** What can be done with some tickets, each with the ids it is possible for. */
export interface TicketActs {
  readonly stop: readonly string[];
  readonly again: readonly string[];
  /** Archive or delete. */
  readonly gone: readonly string[];
}

export function actsFor(items: readonly BoardItem[]): TicketActs {
  const states = items.map(({ ticket, parts }) => ({
    id: ticket.ref.id,
    ...ticketRunState(ticket, parts),
  }));
  const idsOf = (state: 'running' | 'again' | 'over') =>
    states.filter((one) => one[state]).map(({ id }) => id);
  return { stop: idsOf('running'), again: idsOf('again'), gone: idsOf('over') };
}

/** The selection after some ids were toggled together, or set to `isOn`. */
export function toggleIds(
  selection: ReadonlySet<string>,
  ids: readonly string[],
  isOn = ids.some((id) => !selection.has(id)),
): ReadonlySet<string> {
  const next = new Set(selection);
  for (const id of ids) {
    if (isOn) next.add(id);
    else next.delete(id);
  }
  return next;
}
