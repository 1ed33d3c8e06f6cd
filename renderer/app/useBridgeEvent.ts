import type { Stop } from '@brenvik/shared-types/stop';
import { useEffect, useEffectEvent } from 'react';

type Subscribe<Args extends unknown[]> = (callback: (...args: Args) => void) => Stop;

/** Hears an event of the bridge while the component is on screen; a missing one is never heard. */
export function useBridgeEvent<Args extends unknown[]>(
  subscribe: Subscribe<Args> | undefined,
  callback: (...args: Args) => void,
): void {
  const hear = useEffectEvent(callback);
  const start = useEffectEvent(() => subscribe?.((...args) => hear(...args)));
  useEffect(() => start(), []);
}
