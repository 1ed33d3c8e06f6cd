import { EncodedAnswer, messageOf, type Stop } from '@brenvik/shared-types';
import type { PageCalls, ShellWindow } from '@brenvik/shell/contract';

type RequestHandler = (window: ShellWindow, args: unknown[]) => unknown;
type Listener = (window: ShellWindow, args: unknown[]) => void;

/**
 * The channels of this process's pages. A request has one handler, which can be replaced while the app runs; a one-way
 * message can have several listeners. The shell lets only a window's own document speak here, never a frame inside it.
 */
const requests = new Map<string, RequestHandler>();
const listeners = new Map<string, Set<Listener>>();
const syncs = new Map<string, RequestHandler>();

/** The latest handler answers. */
export function handle(channel: string, handler: RequestHandler): void {
  requests.set(channel, handler);
}
export const isHandled = (channel: string) => requests.has(channel);
export const removeHandler = (channel: string) => requests.delete(channel);

export function listen(channel: string, listener: Listener): Stop {
  const known = listeners.get(channel) ?? new Set();
  listeners.set(channel, known.add(listener));
  return () => known.delete(listener);
}
export const isListenedOn = (channel: string) => (listeners.get(channel)?.size ?? 0) > 0;

/** For the last saves of a page that unloads: it waits for the answer. */
export function handleSync(channel: string, handler: RequestHandler): void {
  syncs.set(channel, handler);
}

export const pageCalls: PageCalls = {
  async request(window, channel, args) {
    const handler = requests.get(channel);
    if (!handler) throw new Error(`Nothing answers "${channel}" here.`);
    return await handler(window, args);
  },
  jsonOf: (answer) => (answer instanceof EncodedAnswer ? answer.parts : undefined),
  message(window, channel, args) {
    for (const listener of listeners.get(channel) ?? []) {
      try {
        listener(window, args);
      } catch (error) {
        // The other listeners must still get the message.
        console.warn(`[pages] a message on "${channel}" failed: ${messageOf(error)}`);
      }
    }
  },
  sync(window, channel, args) {
    const handler = syncs.get(channel);
    if (!handler) throw new Error(`Nothing answers "${channel}" here.`);
    return handler(window, args);
  },
};
