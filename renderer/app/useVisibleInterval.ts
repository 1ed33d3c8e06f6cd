import { useEffect, useEffectEvent } from 'react';

/**
 * Does it again and again, but not at once, while the component is on screen and `isEnabled`. A hidden window does
 * nothing, and catches up once when it is shown.
 */
export function useVisibleInterval(work: () => void, everyMs: number, isEnabled = true): void {
  const latest = useEffectEvent(work);
  useEffect(() => {
    if (!isEnabled) return;
    let isLate = false;
    function tick() {
      isLate = document.hidden;
      if (!isLate) latest();
    }
    const timer = setInterval(tick, everyMs);
    const catchUp = () => isLate && tick();
    document.addEventListener('visibilitychange', catchUp);
    return () => {
      clearInterval(timer);
      document.removeEventListener('visibilitychange', catchUp);
    };
  }, [everyMs, isEnabled]);
}
