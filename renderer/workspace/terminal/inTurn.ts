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
 * Each in a task of its own. An emulator takes most of a frame to open, and a project brings a dozen at once: in between
 * the page draws and hears the keys.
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
