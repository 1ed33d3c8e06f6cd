import type { ShellWindow } from '@brenvik/shell/contract';

let lastId = 0;

/** A window without a screen: it keeps what its page would have heard. */
export function fakeWindow() {
  const listeners = new Map<string, (() => void)[]>();
  const heard: [channel: string, ...args: unknown[]][] = [];
  lastId += 1;
  const window = {
    id: lastId,
    isOpen: true,
    isFocused: true,
    isVisible: true,
    hasHandled: async () => true,
    send: (...event: [channel: string, ...args: unknown[]]) => heard.push(event),
    on: (event: string, listener: () => void) => {
      listeners.set(event, [...(listeners.get(event) ?? []), listener]);
      return () => {};
    },
  };
  const happen = (event: string) => {
    for (const listener of listeners.get(event) ?? []) listener();
  };
  return { window: window as unknown as ShellWindow, heard, happen };
}
