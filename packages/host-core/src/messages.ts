import { checkArguments, givenArguments, type Messages, type Stop } from '@brenvik/shared-types';
import { type RequestContext, refusalOf } from './callers';

type Listener = (clientId: string, ...args: unknown[]) => void;

/** One-way messages from clients. There is no answer, so a message that is refused or malformed is dropped. */
export class HostMessages {
  private readonly listeners = new Map<string, Listener>();
  private readonly listenListeners = new Set<(channel: string) => void>();

  listen<C extends keyof Messages>(
    channel: C,
    listener: (clientId: string, ...args: Parameters<Messages[C]>) => void,
  ): Stop {
    this.listeners.set(channel, listener as unknown as Listener);
    for (const heard of this.listenListeners) heard(channel);
    return () => this.listeners.delete(channel);
  }

  /** Calls `heard` for each channel with a listener, including those that exist already. */
  onListen(heard: (channel: string) => void): Stop {
    for (const channel of this.listeners.keys()) heard(channel);
    this.listenListeners.add(heard);
    return () => this.listenListeners.delete(heard);
  }

  deliver(context: RequestContext, channel: string, args: readonly unknown[]): void {
    if (refusalOf(context, channel) || checkArguments(channel, args)) return;
    this.listeners.get(channel)?.(context.clientId, ...givenArguments(channel, args));
  }
}
