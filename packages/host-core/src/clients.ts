import type { Events, Presence, Stop } from '@brenvik/shared-types';
import type { HostEvents } from './events';

/** What an editor window can do for the host. */
export const WINDOW_CAPABILITIES = ['ui', 'screen', 'browser', 'voice', 'desktop'] as const;
export type Capability = (typeof WINDOW_CAPABILITIES)[number];

export interface HostClient {
  readonly clientId: string;
  readonly kind: string;
  /** What the host may ask of this client. A companion window has none and only listens. */
  readonly capabilities: readonly string[];
  readonly presence: Presence;
}

const AWAY: Presence = { focused: false, visible: false, viewing: null };

/** Who is connected, what each can do, and to whom the user turned last. */
export class HostClients {
  /** In the order in which the user turned to them, the latest last. */
  private readonly clients = new Map<string, HostClient>();
  private readonly leaveListeners = new Set<(clientId: string) => void>();

  constructor(private readonly events: HostEvents) {}

  attach(clientId: string, kind: string, capabilities: readonly string[]): void {
    this.clients.set(clientId, { clientId, kind, capabilities, presence: AWAY });
    this.events.emit('clients:changed');
  }

  detach(clientId: string): void {
    if (!this.clients.delete(clientId)) return;
    for (const left of this.leaveListeners) left(clientId);
    this.events.emit('clients:changed');
  }

  /** Services drop here what a client held: its watches, its thread on screen. */
  onLeave(left: (clientId: string) => void): Stop {
    this.leaveListeners.add(left);
    return () => this.leaveListeners.delete(left);
  }

  focus(clientId: string): void {
    this.setPresence(clientId, { focused: true });
  }

  setPresence(clientId: string, change: Partial<Presence>): void {
    const client = this.clients.get(clientId);
    if (!client) return;
    // Setting an existing key keeps its place in a map; the client turned to moves to the end.
    if (change.focused) this.clients.delete(clientId);
    this.clients.set(clientId, { ...client, presence: { ...client.presence, ...change } });
  }

  /** The client with that capability that the user turned to last; before any focus, the newest. */
  pick(capability: string): HostClient | undefined {
    return this.list().findLast((client) => client.capabilities.includes(capability));
  }

  get(clientId: string): HostClient | undefined {
    return this.clients.get(clientId);
  }

  /** Without companion windows: they are no place where a user works. */
  list(): readonly HostClient[] {
    return [...this.clients.values()].filter((client) => client.capabilities.length > 0);
  }

  /** For news that the writer knows already. */
  emitToOthers<C extends keyof Events>(writer: string, channel: C, ...args: Events[C]): void {
    for (const clientId of this.clients.keys()) {
      if (clientId !== writer) this.events.emitTo(clientId, channel, ...args);
    }
  }
}
