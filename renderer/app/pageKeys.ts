import type { Stop } from '@brenvik/shared-types/stop';

export const isInTerminal = (target: EventTarget | null) =>
  target instanceof Element && target.closest('.xterm') !== null;

/**
 * Each key that is pressed in the window: in a terminal before it can type the key, elsewhere after the focused part
 * has had the first word.
 */
export function onPageKey(hear: (event: KeyboardEvent) => void): Stop {
  const listening = new AbortController();
  for (const inTerminal of [true, false])
    window.addEventListener(
      'keydown',
      (event) => {
        if (isInTerminal(event.target) === inTerminal) hear(event);
      },
      { capture: inTerminal, signal: listening.signal },
    );
  return () => listening.abort();
}
