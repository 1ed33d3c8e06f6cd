import { useEffect, useEffectEvent } from 'react';
import { isMac } from '../app/shortcuts';

const isInTerminal = ({ target }: KeyboardEvent) =>
  target instanceof Element && target.closest('.xterm') !== null;

/**
 * Control and a key belong to the shell while a terminal has the focus: Control+W takes a word there, Control+D ends
 * the input. The app's own chords need Command then, or more than Control where there is no Command.
 */
function isOurs(event: KeyboardEvent): boolean {
  if (event.metaKey) return true;
  if (!event.ctrlKey) return false;
  return !isInTerminal(event) || (!isMac() && (event.shiftKey || event.altKey));
}

/** Chords with Command or Control, anywhere in the window. `handle` tells whether it took the key. */
export function useAppKeys(handle: (event: KeyboardEvent) => boolean, enabled = true): void {
  const take = useEffectEvent(handle);
  useEffect(() => {
    if (!enabled) return;
    const listening = new AbortController();
    const { signal } = listening;
    // A terminal would type the key before it comes up to the window; an editor has the first word on its own keys.
    window.addEventListener(
      'keydown',
      (event) => {
        if (!isInTerminal(event) || !isOurs(event) || !take(event)) return;
        event.preventDefault();
        event.stopPropagation();
      },
      { capture: true, signal },
    );
    window.addEventListener(
      'keydown',
      (event) => {
        if (isInTerminal(event) || event.defaultPrevented || !isOurs(event)) return;
        if (take(event)) event.preventDefault();
      },
      { signal },
    );
    return () => listening.abort();
  }, [enabled]);
}
