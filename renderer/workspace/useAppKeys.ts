import { useEffect, useEffectEvent } from 'react';
import { useIsCovered } from '../app/coveredScreen';
import { isInTerminal, onPageKey } from '../app/pageKeys';
import { isMac } from '../app/shortcuts';

/**
 * While a terminal has the focus, Control with a key belongs to the shell: Control+W deletes a word, Control+D ends the
 * input. The app's shortcuts then need Command, or Control with Shift or Alt on systems without Command.
 */
function isOurs(event: KeyboardEvent): boolean {
  if (event.metaKey) return true;
  if (!event.ctrlKey) return false;
  return !isInTerminal(event.target) || (!isMac() && (event.shiftKey || event.altKey));
}

/** Handles shortcuts with Command or Control while this screen is in front. `handle` answers whether it used the key. */
export function useAppKeys(handle: (event: KeyboardEvent) => boolean, enabled = true): void {
  const take = useEffectEvent(handle);
  const isOn = !useIsCovered() && enabled;
  useEffect(() => {
    if (!isOn) return;
    return onPageKey((event) => {
      if (event.defaultPrevented || !isOurs(event) || !take(event)) return;
      event.preventDefault();
      event.stopPropagation();
    });
  }, [isOn]);
}
