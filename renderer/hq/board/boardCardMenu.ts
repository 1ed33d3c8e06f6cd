/*
 * Builds the context menu of a card or of a selection and carries out what was picked.
 * `cardMenuItems` turns the possible acts into entries, `showBoardCardMenu` waits for the choice,
 * and the exported functions below do the work for a list of ids, whoever calls them.
 */
import type { ContextMenuItem } from '@brenvik/shared-types';
import { askToConfirm } from '../../app/dialogs/askToConfirm';
import { showContextMenu } from '../../app/menu/showContextMenu';
import { hqActions } from '../store/hqActions';
import type { TicketActs } from './boardItems';

interface CardMenu {
  readonly acts: TicketActs;
  /** Missing for a menu that works on the whole selection. */
  readonly card?: {
    readonly isSelected: boolean;
    readonly onOpen: () => void;
    readonly onToggle: () => void;
  };
  /** These tickets leave the board. */
  readonly onGone: (ids: readonly string[]) => void;
}

export function cardMenuItems({ acts, card }: Omit<CardMenu, 'onGone'>): ContextMenuItem[] {
  // An act without tickets gives an empty list and vanishes when spread. Without a card the count
  // is added: "Delete 2 for good…" for a selection, "Delete for good…" for one card.
  const act = (id: string, label: string, ids: readonly string[], end = '') =>
    ids.length > 0 ? [{ id, label: `${label}${card ? '' : ` ${ids.length}`}${end}` }] : [];
  const changes = [
    ...act('stop', 'Stop', acts.stop),
    ...act('again', 'Start again', acts.again),
    ...act('archive', 'Archive', acts.gone),
    ...act('forget', 'Delete', acts.gone, ' for good…'),
  ];
  const own = card
    ? [
        { id: 'open', label: 'Open' },
        { id: 'pick', label: card.isSelected ? 'Deselect' : 'Select' },
      ]
    : [];
  // The separator stands only between two groups that both have entries.
  return changes.length > 0 && own.length > 0
    ? [...own, { type: 'separator' }, ...changes]
    : [...own, ...changes];
}

/** The menu of a card at the pointer, or of the whole selection. */
export async function showBoardCardMenu({ acts, card, onGone }: CardMenu): Promise<void> {
  const items = cardMenuItems({ acts, card });
  // A selection that allows no act gets no menu at all.
  if (items.length === 0) return;
  // The cases have to match the ids given in `cardMenuItems`. Any other answer does nothing.
  switch (await showContextMenu(items)) {
    case 'open':
      return card?.onOpen();
    case 'pick':
      return card?.onToggle();
    case 'stop':
      return stopTickets(acts.stop);
    case 'again':
      return startAgain(acts.again);
    case 'archive':
      return clearTickets(acts.gone, false, onGone);
    case 'forget':
      // Only deleting asks first; archiving goes ahead at once with the same ids.
      if (await confirmForget(acts.gone.length)) clearTickets(acts.gone, true, onGone);
  }
}

/** All at once: a slow answer for one ticket must not hold up the others. */
export function stopTickets(ids: readonly string[]): void {
  for (const id of ids) void hqActions.cancelTicket(id);
}
export function startAgain(ids: readonly string[]): void {
  for (const id of ids) hqActions.retryTicket(id);
}
export function clearTickets(
  ids: readonly string[],
  forget: boolean,
  onGone: (ids: readonly string[]) => void,
): void {
  // Does not wait for the answer, so `onGone` can close the drawer of such a ticket right away.
  void hqActions.clearRecords('tickets', ids, forget);
  onGone(ids);
}

const confirmForget = (count: number) =>
  askToConfirm({
    title: count === 1 ? 'Delete this ticket for good?' : `Delete ${count} tickets for good?`,
    message: 'They leave the history too, and cannot be brought back.',
    action: 'Delete',
  });
