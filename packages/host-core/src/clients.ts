import type { Events, Presence, Stop } from '@brenvik/shared-types';
import type { HostEvents } from './events';

/** What the host can ask an editor window to do. */
export const WINDOW_CAPABILITIES = ['ui', 'screen', 'browser', 'voice', 'desktop'] as const;
export type Capability = (typeof WINDOW_CAPABILITIES)[number];

export interface HostClient {
  readonly clientId: string;
  readonly kind: string;
  /** What the host may ask of this client. A companion window has no capabilities and only receives events. */
  readonly capabilities: readonly string[];
  readonly presence: Presence;
}

const AWAY: Presence = { focused: false, visible: false, viewing: null };

/** The connected clients, what each can do, and which one the user used last. */
export class HostClients {
  /** Ordered by when the user last focused them, the latest last. */
  private readonly clients = new Map<string, HostClient>();
  private readonly leaveListeners = new Set<(clientId: string) => void>();
  private readonly hearListeners = new Set<(clientId: string) => void>();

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

  /** Services release here what belonged to a client, such as its file watchers. */
  onLeave(left: (clientId: string) => void): Stop {
    this.leaveListeners.add(left);
    return () => this.leaveListeners.delete(left);
  }

  /** From now on, a client gets events. */
  hears(clientId: string): void {
    for (const hears of this.hearListeners) hears(clientId);
  }

  /** A client may have connected again. Services tell it here that it has missed events. */
  onHear(hears: (clientId: string) => void): Stop {
    this.hearListeners.add(hears);
    return () => this.hearListeners.delete(hears);
  }

  focus(clientId: string): void {
    this.setPresence(clientId, { focused: true });
  }

  setPresence(clientId: string, change: Partial<Presence>): void {
    const client = this.clients.get(clientId);
    if (!client) return;
    // A map keeps the position of a key that is set again, so the focused client is removed first and added at the end.
    if (change.focused) this.clients.delete(clientId);
    this.clients.set(clientId, { ...client, presence: { ...client.presence, ...change } });
  }

  /** The client with that capability that the user focused last. Before any focus, it is the newest one. */
  pick(capability: string): HostClient | undefined {
    return this.list().findLast((client) => client.capabilities.includes(capability));
  }

  get(clientId: string): HostClient | undefined {
    return this.clients.get(clientId);
  }

  /** Without companion windows, in which the user does not work. */
  list(): readonly HostClient[] {
    return [...this.clients.values()].filter((client) => client.capabilities.length > 0);
  }

  /** For changes that the client `writer` has made itself and knows already. */
  emitToOthers<C extends keyof Events>(writer: string, channel: C, ...args: Events[C]): void {
    for (const clientId of this.clients.keys()) {
      if (clientId !== writer) this.events.emitTo(clientId, channel, ...args);
    }
  }
}
