import { useEffect, useLayoutEffect, useReducer, useState } from 'react';

/** Fast enough to look steady, and half the work of every frame. */
const SHORTEST_PAUSE_MS = 30;
/** Showing a text may take this share of the time, so that the rest of the page stays quick. */
const WORK_SHARE = 0.2;

function createPace() {
  let shown = '';
  let startedAt: number | undefined;
  let nextAt = 0;
  return {
    take(text: string): string {
      const now = performance.now();
      if (text !== shown && (now >= nextAt || !text.startsWith(shown))) {
        shown = text;
        startedAt = now;
      }
      return shown;
    },
    isDrawn(): void {
      if (startedAt === undefined) return;
      const tookMs = performance.now() - startedAt;
      nextAt = startedAt + Math.max(SHORTEST_PAUSE_MS, tookMs / WORK_SHARE);
      startedAt = undefined;
    },
    restMs: () => Math.max(nextAt - performance.now(), 0),
  };
}

/** Follows a text that grows many times a second, at a pace that leaves the page free for the user. */
export function usePacedText(text: string, isGrowing: boolean): string {
  const [pace] = useState(createPace);
  const [, lookAgain] = useReducer((count: number) => count + 1, 0);
  const shown = isGrowing ? pace.take(text) : text;

  useLayoutEffect(pace.isDrawn);
  useEffect(() => {
    if (shown === text) return;
    const timer = setTimeout(lookAgain, pace.restMs());
    return () => clearTimeout(timer);
  });
  return shown;
}
