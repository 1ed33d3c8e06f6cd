import { useEffect, useEffectEvent, useRef } from 'react';

/** The longer an arrow is held, the quicker it moves: every 240 ms at first, every 70 ms after 2.2 s. */
export const menuRepeatDelay = (heldMs: number) =>
  Math.round(240 - 170 * Math.min(1, Math.max(0, heldMs) / 2200));

interface HeldArrow {
  readonly key: string;
  readonly since: number;
  timer?: ReturnType<typeof setTimeout>;
}

/** Moves through a menu while an arrow is held, at a pace that does not depend on the system. */
export function useHeldArrows(isShown: boolean, onMove: (step: number) => void) {
  const held = useRef<HeldArrow>(undefined);
  const move = useRef(onMove);
  useEffect(() => {
    move.current = onMove;
  });

  function stop() {
    clearTimeout(held.current?.timer);
    held.current = undefined;
  }
  function press(key: string) {
    stop();
    const arrow: HeldArrow = { key, since: performance.now() };
    held.current = arrow;
    const step = key === 'ArrowDown' ? 1 : -1;
    function next() {
      move.current(step);
      arrow.timer = setTimeout(next, menuRepeatDelay(performance.now() - arrow.since));
    }
    next();
  }

  const stopNow = useEffectEvent(stop);
  useEffect(() => {
    if (!isShown) return;
    const listening = new AbortController();
    const { signal } = listening;
    const release = ({ key }: KeyboardEvent) => key === held.current?.key && stopNow();
    window.addEventListener('keyup', release, { signal });
    window.addEventListener('blur', () => stopNow(), { signal });
    return () => {
      listening.abort();
      stopNow();
    };
  }, [isShown]);
  return press;
}
