/*
 * Offers to archive a ticket or delete it for good, then starts the clearing and calls onClose
 * without waiting for the clearing to end.
 */
import type { OfficeTicket } from '@brenvik/shared-types';
import { askToConfirm } from '../../app/dialogs/askToConfirm';
import { showContextMenu } from '../../app/menu/showContextMenu';
import { hqActions } from '../store/hqActions';

/** What can be done with a ticket that is over. */
export async function showTicketMoreMenu(
  { ref: { id, key } }: OfficeTicket,
  onClose: () => void,
): Promise<void> {
  const choice = await showContextMenu([
    { id: 'archive', label: 'Archive' },
    { id: 'forget', label: 'Delete for good…' },
  ]);
  if (choice !== 'archive' && choice !== 'forget') return;
  const forget = choice === 'forget';
  const question = {
    title: `Delete ${key} for good?`,
    message: 'It leaves the history too, and cannot be brought back.',
    action: 'Delete',
  };
  // Archiving goes ahead at once. A deletion that is not confirmed ends here, with nothing cleared
  // and onClose not called.
  if (forget && !(await askToConfirm(question))) return;
  void hqActions.clearRecords('tickets', [id], forget);
  onClose();
}
