import { useEffect, useRef, useState } from 'react';

/** As long as the drawer takes to slide out. */
const LEAVING_MS = 200;

/** Lets an open drawer slide out before its owner removes it. */
export function useDrawer(onGone: () => void) {
  const [isLeaving, setLeaving] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  function stay() {
    clearTimeout(timer.current);
    timer.current = undefined;
    setLeaving(false);
  }
  function leave() {
    if (timer.current !== undefined) return;
    setLeaving(true);
    timer.current = setTimeout(() => {
      stay();
      onGone();
    }, LEAVING_MS);
  }
  return { isLeaving, leave, stay };
}
