import type { Stop } from '@brenvik/shared-types';
import { useSyncExternalStore } from 'react';

/** `connect` runs once, for the first subscriber, and stays connected while the page lives. */
export function createStore<T>(initial: T, connect?: () => Promise<void>) {
  let value = initial;
  const listeners = new Set<() => void>();
  return {
    snapshot: () => value,
    set: (next: T) => {
      value = next;
      for (const listener of listeners) listener();
    },
    subscribe: (listener: () => void): Stop => {
      listeners.add(listener);
      const firstLook = connect;
      connect = undefined;
      void firstLook?.();
      return () => {
        listeners.delete(listener);
      };
    },
  };
}

export type Store<T> = ReturnType<typeof createStore<T>>;

export const useStore = <T>(store: Store<T>) =>
  useSyncExternalStore(store.subscribe, store.snapshot);

/** Renders again only when the selected part changes. Select parts of the value, or plain values made from it. */
export const useStorePart = <T, Part>(store: Store<T>, select: (value: T) => Part) =>
  useSyncExternalStore(store.subscribe, () => select(store.snapshot()));
