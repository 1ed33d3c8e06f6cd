import { useEffect, useEffectEvent } from 'react';
import { useIsCovered } from '../app/coveredScreen';
import { isInTerminal, onPageKey } from '../app/pageKeys';
import { isMac } from '../app/shortcuts';

/**
 * Control and a key belong to the shell while a terminal has the focus: Control+W takes a word there, Control+D ends
 * the input. The app's own chords need Command then, or more than Control where there is no Command.
 */
function isOurs(event: KeyboardEvent): boolean {
  if (event.metaKey) return true;
  if (!event.ctrlKey) return false;
  return !isInTerminal(event.target) || (!isMac() && (event.shiftKey || event.altKey));
}

/** Chords with Command or Control, anywhere in the window while the screen is in front. `handle` tells whether it took the key. */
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
