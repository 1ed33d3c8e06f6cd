import type { Events, Stop } from '@brenvik/shared-types';

/** `target` is the id of one client. Without it, the event is for all clients. */
export interface HostEvent {
  readonly channel: string;
  readonly args: readonly unknown[];
  readonly target?: string;
}

/** Resolves when the client has read everything that was sent to it so far, or has disconnected. */
export type Taken = (clientId: string) => Promise<void> | undefined;

/** Carries events from the host to its clients. Each transport to a client subscribes here. */
export class HostEvents {
  private readonly listeners = new Map<(event: HostEvent) => void, Taken | undefined>();

  /** Senders of much output wait for `taken` from time to time. A transport without it always counts as ready. */
  subscribe(listener: (event: HostEvent) => void, taken?: Taken): Stop {
    this.listeners.set(listener, taken);
    return () => this.listeners.delete(listener);
  }

  emit<C extends keyof Events>(channel: C, ...args: Events[C]): void {
    this.publish({ channel, args });
  }

  emitTo<C extends keyof Events>(clientId: string, channel: C, ...args: Events[C]): void {
    this.publish({ channel, args, target: clientId });
  }

  async taken(clientId: string): Promise<void> {
    await Promise.all([...this.listeners.values()].map((taken) => taken?.(clientId)));
  }

  private publish(event: HostEvent): void {
    for (const listener of this.listeners.keys()) listener(event);
  }
}
