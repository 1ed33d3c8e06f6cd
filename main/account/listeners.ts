/*
 * Keeps a set of callbacks for one event and calls them in the order they were added.
 */
import type { Stop } from '@brenvik/shared-types';

/** The listeners of one event. */
export function createListeners<Args extends readonly unknown[]>() {
  const listeners = new Set<(...args: Args) => void>();
  return {
    add(listener: (...args: Args) => void): Stop {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    tell(...args: Args): void {
      // The copy keeps listeners added meanwhile out of this round.
      for (const listener of [...listeners]) listener(...args);
    },
  };
}
