import type { Events, Stop } from '@brenvik/shared-types';

/** `target` names one client; without it the event is for all. */
export interface HostEvent {
  readonly channel: string;
  readonly args: readonly unknown[];
  readonly target?: string;
}

/** Ends when the client has read all that was sent to it so far, or has gone. */
export type Taken = (clientId: string) => Promise<void> | undefined;

/** The bus on which the host speaks to its clients. Whoever carries events to a client subscribes. */
export class HostEvents {
  private readonly listeners = new Map<(event: HostEvent) => void, Taken | undefined>();

  /** Whoever prints floods waits for `taken` now and then; a carrier without it counts as always ready. */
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
