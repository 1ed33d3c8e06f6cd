import { useEffect, useEffectEvent } from 'react';

/** Does it at once, and with an interval again and again while the component is on the screen. */
export function useRepeated(work: () => unknown, everyMs: number | undefined): void {
  const latest = useEffectEvent(() => {
    work();
  });
  useEffect(() => {
    latest();
    if (everyMs === undefined) return;
    const timer = setInterval(() => latest(), everyMs);
    return () => clearInterval(timer);
  }, [everyMs]);
}
