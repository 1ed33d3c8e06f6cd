/*
 * Keeps one set of listeners per event and calls them synchronously, in the order they were added.
 */
import type { Off } from './contract';

type Listeners<E> = { [K in keyof E]?: Set<E[K]> };
type Arguments<F> = F extends (...args: infer A) => void ? A : never;

export class Emitter<E> {
  readonly #listeners: Listeners<E> = {};

  on<K extends keyof E>(event: K, listener: E[K]): Off {
    const set = this.#listeners[event] ?? new Set<E[K]>();
    this.#listeners[event] = set;
    set.add(listener);
    return () => set.delete(listener);
  }

  /** Tells whether anyone listened. */
  emit<K extends keyof E>(event: K, ...args: Arguments<E[K]>): boolean {
    const set = this.#listeners[event];
    if (!set?.size) return false;
    // Runs over a copy, so a listener added during the call waits for the next event, and one
    // removed meanwhile still gets this one.
    for (const listener of [...set]) (listener as (...values: unknown[]) => void)(...args);
    return true;
  }
}
