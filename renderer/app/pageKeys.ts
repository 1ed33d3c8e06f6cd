import type { Stop } from '@brenvik/shared-types/stop';
import { useEffect, useEffectEvent } from 'react';
import { useIsCovered } from './coveredScreen';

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

/**
 * Each key that comes up to the window while the component is on screen and not covered; with `first`, before anybody
 * else has it.
 */
export function useWindowKeys(
  hear: (event: KeyboardEvent) => void,
  { first = false, enabled = true } = {},
): void {
  const latest = useEffectEvent(hear);
  const isOn = !useIsCovered() && enabled;
  useEffect(() => {
    if (!isOn) return;
    const listen = (event: KeyboardEvent) => latest(event);
    window.addEventListener('keydown', listen, first);
    return () => window.removeEventListener('keydown', listen, first);
  }, [first, isOn]);
}

/** What lies above a screen, and wants its keys for itself: Escape closes it before the screen. */
export const isInLayer = (target: EventTarget | null) =>
  target instanceof Element &&
  target.closest('[role="menu"], [role="menubar"], [role="dialog"], [role="alertdialog"]') !== null;
