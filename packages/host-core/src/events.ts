import type { Events, Stop } from '@brenvik/shared-types';

/** `target` is the id of one client. Without it, the event is for all clients. */
export interface HostEvent {
  readonly channel: string;
  readonly args: readonly unknown[];
  readonly target?: string;
}

/**
 * Ends when the client has read all that was sent to it so far, or has gone. `whenIdle`: and when it has nothing more
 * important to do, such as to show what the user types.
 */
export type Taken = (clientId: string, whenIdle: boolean) => Promise<void> | undefined;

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

  async taken(clientId: string, whenIdle = false): Promise<void> {
    await Promise.all([...this.listeners.values()].map((taken) => taken?.(clientId, whenIdle)));
  }

  private publish(event: HostEvent): void {
    for (const listener of this.listeners.keys()) listener(event);
  }
}
