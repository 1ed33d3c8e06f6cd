import {
  checkArguments,
  givenArguments,
  isOwnerOnly,
  isRemoteSafe,
  type Requests,
  type Stop,
} from '@brenvik/shared-types';

export interface RequestContext {
  /** "window:" and the page id, "remote:" and the paired client's id, or "remote". */
  readonly clientId: string;
  readonly kind: 'window' | 'remote';
  readonly userId: string | null;
  /** The page channel's own request event, for windows of this process. */
  readonly native?: unknown;
  /** A paired client that does not belong to the owner of this host. */
  readonly guest?: true;
}

/** A caller asked for what its kind may not have. The message goes back to it. */
export class HostRefusal extends Error {
  override readonly name = 'HostRefusal';
}

type Answer<C extends keyof Requests> = ReturnType<Requests[C]>;
export type Handler<C extends keyof Requests> = (
  context: RequestContext,
  ...args: Parameters<Requests[C]>
) => Answer<C> | Promise<Awaited<Answer<C>>>;
type AnyHandler = (context: RequestContext, ...args: unknown[]) => unknown;

/** One road for every request: whoever asks, the same handler answers, after the same checks. */
export class HostRouter {
  private readonly handlers = new Map<string, AnyHandler>();
  private readonly registerListeners = new Set<(channel: string) => void>();

  /** A later registration of the same channel takes over; the earlier stop then ends nothing. */
  register<C extends keyof Requests>(channel: C, handler: Handler<C>): Stop {
    // The arguments are checked against the channel's contract before a handler sees them.
    const checked = handler as unknown as AnyHandler;
    this.handlers.set(channel, checked);
    for (const registered of this.registerListeners) registered(channel);
    return () => {
      if (this.handlers.get(channel) === checked) this.handlers.delete(channel);
    };
  }

  /** Called with every channel registered from now on. */
  onRegister(registered: (channel: string) => void): Stop {
    this.registerListeners.add(registered);
    return () => this.registerListeners.delete(registered);
  }

  channels(): string[] {
    return [...this.handlers.keys()];
  }

  async invoke(context: RequestContext, channel: string, args: readonly unknown[]) {
    if (context.kind === 'remote') refuseRemote(context, channel);
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`Nothing answers "${channel}" here.`);
    const fault = checkArguments(channel, args);
    if (fault) throw new Error(fault);
    return await handler(context, ...givenArguments(channel, args));
  }
}

function refuseRemote(context: RequestContext, channel: string): void {
  if (!isRemoteSafe(channel)) {
    throw new HostRefusal(`"${channel}" is not available for remote access.`);
  }
  if (context.guest && isOwnerOnly(channel)) {
    throw new HostRefusal(`"${channel}" is not available for remote access by guests.`);
  }
}
