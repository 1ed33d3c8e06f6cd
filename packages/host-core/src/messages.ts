import { checkArguments, givenArguments, type Messages, type Stop } from '@brenvik/shared-types';

type Listener = (clientId: string, ...args: unknown[]) => void;

/** One-way messages from clients: nothing goes back, so a message that does not fit is dropped. */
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

  /** Called with every channel listened on, those that are there already included. */
  onListen(heard: (channel: string) => void): Stop {
    for (const channel of this.listeners.keys()) heard(channel);
    this.listenListeners.add(heard);
    return () => this.listenListeners.delete(heard);
  }

  deliver(channel: string, args: readonly unknown[], clientId: string): void {
    if (checkArguments(channel, args)) return;
    this.listeners.get(channel)?.(clientId, ...givenArguments(channel, args));
  }
}
