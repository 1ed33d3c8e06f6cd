import { isInLayer, useWindowKeys } from '../../app/pageKeys';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';

function isDialogOpen(): boolean {
  const { wizardOpen, grantDialog, ticketDialog, studioFor, paletteOpen, roster } = getHqState();
  const hasStudio = roster.some(({ id }) => id === studioFor);
  return wizardOpen || grantDialog !== null || ticketDialog !== null || hasStudio || paletteOpen;
}

/** A menu or a dialog above the screen. The floating windows belong to the screen itself. */
const isAbove = (target: EventTarget | null) =>
  isInLayer(target) && target instanceof Element && !target.closest('.hq-screen');

/** Answers whether the key was for the screen. */
function press(event: KeyboardEvent, isTicketInFront: boolean): boolean {
  const { key, metaKey, ctrlKey, shiftKey, altKey, target } = event;
  const isCommand = (metaKey || ctrlKey) && !altKey;
  const letter = key.toLowerCase();
  if (isCommand && shiftKey && letter === 'b') hqActions.toggleSidePanel();
  else if (isCommand && !shiftKey && letter === 'k') hqActions.openPalette();
  else if (isDialogOpen() || isAbove(target)) return false;
  else if (isCommand && !shiftKey && letter === 'j')
    hqActions.setStage(getHqState().stage === 'board' ? 'floor' : 'board');
  else if (key === 'Escape' && !isTicketInFront && hqActions.closeTopWidget()) {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  } else return false;
  return true;
}

/** The keys of the company's screen. An open ticket closes itself while it is in front. */
export function useHqKeys({
  enabled,
  isTicketInFront,
}: Record<'enabled' | 'isTicketInFront', boolean>) {
  useWindowKeys(
    (event) => {
      if (!event.defaultPrevented && press(event, isTicketInFront)) event.preventDefault();
    },
    { enabled },
  );
}
