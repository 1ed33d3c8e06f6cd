import { useEffect } from 'react';

/** A little later than in browsers that open the menu themselves. */
const HOLD_MS = 650;
const STILL_PX = 10;

/** Safari on a phone has no event for the menu at the pointer. A finger that stays opens it there, too. */
export function useLongPress(enabled: boolean): void {
  useEffect(() => {
    if (!enabled) return;
    const listening = new AbortController();
    const options = { signal: listening.signal, passive: true, capture: true };
    let timer: ReturnType<typeof setTimeout> | undefined;
    let start: Touch | undefined;
    let hasOpened = false;
    const stop = () => clearTimeout(timer);

    const begin = ({ touches, target }: TouchEvent) => {
      stop();
      hasOpened = false;
      start = touches.length === 1 ? touches[0] : undefined;
      if (!start || !(target instanceof Element) || target.closest('input, textarea')) return;
      const { clientX, clientY } = start;
      timer = setTimeout(() => {
        const place = { clientX, clientY, button: 2, bubbles: true, cancelable: true };
        // Nobody has a menu here when the event is not claimed.
        hasOpened = !target.dispatchEvent(new MouseEvent('contextmenu', place));
      }, HOLD_MS);
    };
    const move = ({ touches: [touch] }: TouchEvent) => {
      if (!start || !touch) return;
      const { clientX, clientY } = touch;
      if (Math.hypot(clientX - start.clientX, clientY - start.clientY) > STILL_PX) stop();
    };
    window.addEventListener('touchstart', begin, options);
    window.addEventListener('touchmove', move, options);
    window.addEventListener('touchcancel', stop, options);
    window.addEventListener('contextmenu', stop, options);
    window.addEventListener(
      'touchend',
      (event) => {
        stop();
        // The finger that has opened the menu presses nothing below it.
        if (hasOpened) event.preventDefault();
        hasOpened = false;
      },
      { signal: listening.signal, capture: true, passive: false },
    );
    return () => {
      listening.abort();
      stop();
    };
  }, [enabled]);
}
