import type { Stop } from '@brenvik/shared-types/stop';

const waiting = new Set<() => void>();

function startNext(): void {
  const [start] = waiting;
  if (!start) return;
  waiting.delete(start);
  start();
  if (waiting.size > 0) setTimeout(startNext);
}

/**
 * Runs each start in a task of its own. An emulator takes most of a frame to open, and a project opens a dozen at once:
 * between them the page can draw and handle keys.
 */
export function inTurn(start: () => Stop): Stop {
  let stop: Stop | undefined;
  const run = () => {
    stop = start();
  };
  if (waiting.size === 0) setTimeout(startNext);
  waiting.add(run);
  return () => {
    waiting.delete(run);
    stop?.();
  };
}
