/*
 * Turns the vertical drag of a single finger into scrolled rows of the terminal. A touch resets
 * the shared state, its moves first have to qualify as a drag and then scroll, and its end forgets
 * the finger. The returned function removes the listeners.
 */
import type { Stop } from '@brenvik/shared-types/stop';
import type { Terminal } from '@xterm/xterm';

const DRAG_THRESHOLD_PX = 8;
const FALLBACK_ROW_PX = 16;

/** Lets a finger scroll the history. */
export function scrollByTouch(container: HTMLElement, term: Terminal): Stop {
  let start: Touch | undefined;
  let isDrag = false;
  let lastY = 0;
  let distance = 0;

  const rowHeight = () => {
    const screen = container.querySelector<HTMLElement>('.xterm-screen');
    // A screen that is missing or has no height gives 0, which would break the division in
    // `moved`, so the fallback applies.
    return (screen?.clientHeight ?? 0) / term.rows || FALLBACK_ROW_PX;
  };

  function started({ touches }: TouchEvent): void {
    start = touches.length === 1 ? touches[0] : undefined;
    isDrag = false;
    distance = 0;
    lastY = start?.clientY ?? 0;
  }

  function moved(event: TouchEvent): void {
    const [touch] = event.touches;
    if (!start || !touch || event.touches.length > 1) return;
    // A program that fills the screen has no history.
    if (term.buffer.active.type === 'alternate') return;
    if (!isDrag) {
      const down = Math.abs(touch.clientY - start.clientY);
      const across = Math.abs(touch.clientX - start.clientX);
      if (down <= DRAG_THRESHOLD_PX || down <= across) return;
      isDrag = true;
    }
    event.preventDefault();
    // Moving up 20 px with rows of 16 px scrolls one row down and keeps 4 px for the next move, so
    // slow drags lose nothing.
    distance -= touch.clientY - lastY;
    lastY = touch.clientY;
    const rows = Math.round(distance / rowHeight());
    if (rows === 0) return;
    term.scrollLines(rows);
    distance -= rows * rowHeight();
  }

  const ended = () => {
    start = undefined;
  };
  const listening = new AbortController();
  const { signal } = listening;
  container.addEventListener('touchstart', started, { signal, passive: true });
  // `preventDefault` has no effect in a passive listener, so this one must not be passive.
  container.addEventListener('touchmove', moved, { signal, passive: false });
  container.addEventListener('touchend', ended, { signal });
  container.addEventListener('touchcancel', ended, { signal });
  return () => listening.abort();
}
