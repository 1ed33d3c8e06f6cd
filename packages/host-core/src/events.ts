import type { Events, Stop } from '@brenvik/shared-types';

/** `target` names one client; without it the event is for all. */
export interface HostEvent {
  readonly channel: string;
  readonly args: readonly unknown[];
  readonly target?: string;
}

/**
 * How many characters a carrier still holds for its slowest client. Whoever sends floods slows down by it, so a
 * client that takes nothing for seconds must not count: the carrier closes it, or skips for it.
 */
export type Backlog = () => number;

/** The bus on which the host speaks to its clients. Whoever carries events to a client subscribes. */
export class HostEvents {
  private readonly listeners = new Map<(event: HostEvent) => void, Backlog | undefined>();

  subscribe(listener: (event: HostEvent) => void, backlog?: Backlog): Stop {
    this.listeners.set(listener, backlog);
    return () => this.listeners.delete(listener);
  }

  emit<C extends keyof Events>(channel: C, ...args: Events[C]): void {
    this.publish({ channel, args });
  }

  emitTo<C extends keyof Events>(clientId: string, channel: C, ...args: Events[C]): void {
    this.publish({ channel, args, target: clientId });
  }

  /** What lies between the host and the slowest of all clients. */
  backlog(): number {
    let greatest = 0;
    for (const held of this.listeners.values()) greatest = Math.max(greatest, held?.() ?? 0);
    return greatest;
  }

  private publish(event: HostEvent): void {
    for (const listener of this.listeners.keys()) listener(event);
  }
}
