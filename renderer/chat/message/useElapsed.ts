import { useState } from 'react';
import { useVisibleInterval } from '../../app/useVisibleInterval';

/** Milliseconds since the start. It is counted on every second while `isRunning`. */
export function useElapsed(startedAt: number | undefined, isRunning: boolean): number | undefined {
  const [, setTicks] = useState(0);
  useVisibleInterval(
    () => setTicks((ticks) => ticks + 1),
    1000,
    isRunning && startedAt !== undefined,
  );
  return startedAt === undefined ? undefined : Math.max(Date.now() - startedAt, 0);
}
