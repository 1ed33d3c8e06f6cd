/*
 * Splits the requests of a page between handlers in the page and the computer, and passes events
 * back. A request looks in `own` first, while `send` goes straight to the computer. Events take
 * the opposite way: the caller of `createWebShell` feeds `emit`, which runs the listeners that
 * `on` has stored by channel.
 */
import type { Events } from '@brenvik/shared-types';
import type { PageShell } from '@brenvik/shell/contract';

type Answer = (...args: readonly never[]) => unknown;

/** The transport of a page in an ordinary browser. What `own` has is answered here, and the rest by the computer. */
export function createWebShell(
  own: Readonly<Record<string, Answer>>,
  computer: {
    readonly request: (channel: string, args: readonly unknown[]) => Promise<unknown>;
    readonly send: (channel: string, args: readonly unknown[]) => void;
    readonly offers: (channel: string) => boolean;
  },
) {
  const listeners = new Map<string, Set<(...args: unknown[]) => void>>();
  const shell: PageShell = {
    platform: 'web',
    isDesktop: false,
    request: async (channel, args) =>
      Object.hasOwn(own, channel)
        ? await own[channel]?.(...(args as never[]))
        : await computer.request(channel, args),
    send: computer.send,
    offers: computer.offers,
    sendSync() {
      throw new Error('A page in a browser saves as it goes.');
    },
    on(channel, listener) {
      const known = listeners.get(channel) ?? new Set();
      listeners.set(channel, known.add(listener));
      return () => known.delete(listener);
    },
    pathOf: () => '',
    getZoom: () => 1,
    setZoom: () => undefined,
  };
  return {
    shell,
    emit(channel: keyof Events | string, ...args: unknown[]): void {
      // Runs over a copy, so a listener that removes itself or adds another does not change who
      // hears this event.
      for (const listener of [...(listeners.get(channel) ?? [])]) listener(...args);
    },
  };
}
