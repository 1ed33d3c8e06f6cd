import { useEffect, useSyncExternalStore } from 'react';
import { ensureHqConnected } from './connection';
import { getHqState, setHq, subscribeHq } from './hqState';
import { type HqReading, readHq } from './timeline';

/** The whole company. It renders again with each change, so single fields are read with `useHqField`. */
export function useHq(): HqReading {
  useEffect(ensureHqConnected, []);
  return useSyncExternalStore(subscribeHq, readHq);
}

/** Renders again only when the selected part changes. Select parts of the company, or plain values made from them. */
export function useHqField<Part>(select: (hq: HqReading) => Part): Part {
  useEffect(ensureHqConnected, []);
  return useSyncExternalStore(subscribeHq, () => select(readHq()));
}

/** For the layout of the window, which does not need the company itself. */
export const useHqSidePanel = () => useSyncExternalStore(subscribeHq, () => getHqState().sidePanel);

const TICK_MS = 100;
const SECOND_MS = 1000;

/** Moves the cursor while the company's screen is shown and nobody has paused it. */
export function useReplayClock(isVisible: boolean): void {
  const isRunning = useHqField((hq) => hq.playing && !hq.pausedAll) && isVisible;
  useEffect(() => {
    if (!isRunning) return;
    const clock = setInterval(tick, TICK_MS);
    return () => clearInterval(clock);
  }, [isRunning]);
}

function tick(): void {
  if (document.hidden) return;
  const { origin, following, cursor, speed } = getHqState();
  const now = Date.now() - origin;
  const next = cursor + TICK_MS * speed;
  if (following) {
    // What counts along with the live time shows seconds. Drawing it more often would only cost power.
    if (Math.floor(now / SECOND_MS) !== Math.floor(cursor / SECOND_MS)) setHq({ cursor: now });
  } else if (next >= now) {
    setHq({ cursor: now, following: true });
  } else {
    setHq({ cursor: next });
  }
}
