import type { Stop } from '@brenvik/shared-types';

/** Those who want to hear of one thing. */
export function createListeners<Args extends readonly unknown[]>() {
  const listeners = new Set<(...args: Args) => void>();
  return {
    add(listener: (...args: Args) => void): Stop {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    tell(...args: Args): void {
      for (const listener of [...listeners]) listener(...args);
    },
  };
}
