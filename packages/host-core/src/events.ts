import type { Events, Stop } from '@brenvik/shared-types';

/** `target` names one client; without it the event is for all. */
export interface HostEvent {
  readonly channel: string;
  readonly args: readonly unknown[];
  readonly target?: string;
}

/** The bus on which the host speaks to its clients. Whoever carries events to a client subscribes. */
export class HostEvents {
  private readonly listeners = new Set<(event: HostEvent) => void>();

  subscribe(listener: (event: HostEvent) => void): Stop {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  emit<C extends keyof Events>(channel: C, ...args: Events[C]): void {
    this.publish({ channel, args });
  }

  emitTo<C extends keyof Events>(clientId: string, channel: C, ...args: Events[C]): void {
    this.publish({ channel, args, target: clientId });
  }

  private publish(event: HostEvent): void {
    for (const listener of this.listeners) listener(event);
  }
}
