import { askToConfirm } from '../../app/dialogs/askToConfirm';
import { hqActions } from '../store/hqActions';

/** The commands that the company's chats offer after a slash. */
export const CHAT_COMMANDS = [
  { name: 'clear', detail: 'Delete this conversation for good' },
] as const;

/** Without an agent, the command is for the chat of the whole team. */
export async function runChatCommand(name: string, agentId?: string): Promise<void> {
  if (name !== 'clear') return;
  const isSure = await askToConfirm(
    agentId
      ? {
          title: 'Delete this conversation for good?',
          message: 'Its messages leave the history too, and cannot be brought back.',
          action: 'Delete',
        }
      : {
          title: 'Delete the whole team chat for good?',
          message: 'Every message in it leaves the history too, and cannot be brought back.',
          action: 'Delete',
        },
  );
  if (isSure) await hqActions.clearChat(agentId);
}

const EDITABLE = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';
const MODAL = '.dialog-scrim, [aria-modal="true"]';

export const isModalOpen = () => document.querySelector(MODAL) !== null;

/** Whether a key that was pressed anywhere on the screen is the beginning of a message. */
export function isTypeToFocusKey(event: KeyboardEvent): boolean {
  if (event.metaKey || event.ctrlKey || event.altKey || event.isComposing) return false;
  // A character outside the basic plane has a length of 2.
  if ([...event.key].length !== 1) return false;
  return !document.activeElement?.closest(EDITABLE) && !isModalOpen();
}
