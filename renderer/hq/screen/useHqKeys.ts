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
function press({ key, metaKey, ctrlKey, shiftKey, altKey, target }: KeyboardEvent): boolean {
  const isCommand = (metaKey || ctrlKey) && !altKey;
  const letter = key.toLowerCase();
  if (isCommand && shiftKey && letter === 'b') hqActions.toggleSidePanel();
  else if (isDialogOpen() || isAbove(target)) return false;
  else if (isCommand && !shiftKey && letter === 'j')
    hqActions.setStage(getHqState().stage === 'board' ? 'floor' : 'board');
  else if (key === 'Escape' && hqActions.closeTopWidget()) {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  } else return false;
  return true;
}

/** The keys of the company's screen. */
export function useHqKeys(enabled: boolean): void {
  useWindowKeys((event) => !event.defaultPrevented && press(event) && event.preventDefault(), {
    enabled,
  });
}
