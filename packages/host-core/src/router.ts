import {
  checkArguments,
  type EncodedAnswer,
  givenArguments,
  type Requests,
  type Stop,
} from '@brenvik/shared-types';
import { type RequestContext, refusalOf } from './callers';

/** The caller may not use this channel. The message is sent back to the caller. */
export class HostRefusal extends Error {
  override readonly name = 'HostRefusal';
}

type Answer<C extends keyof Requests> = ReturnType<Requests[C]>;
export type Handler<C extends keyof Requests> = (
  context: RequestContext,
  ...args: Parameters<Requests[C]>
) => Answer<C> | EncodedAnswer<Awaited<Answer<C>>> | Promise<Awaited<Answer<C>>>;
type AnyHandler = (context: RequestContext, ...args: unknown[]) => unknown;

/** Checks each request and passes it to the handler of its channel. This is the same for all callers. */
export class HostRouter {
  private readonly handlers = new Map<string, AnyHandler>();
  private readonly registerListeners = new Set<(channel: string) => void>();

  /** A later registration of the same channel replaces this one, and the returned function then does nothing. */
  register<C extends keyof Requests>(channel: C, handler: Handler<C>): Stop {
    // `invoke` checks the arguments against the channel's types before it calls the handler.
    const checked = handler as unknown as AnyHandler;
    this.handlers.set(channel, checked);
    for (const registered of this.registerListeners) registered(channel);
    return () => {
      if (this.handlers.get(channel) === checked) this.handlers.delete(channel);
    };
  }

  /** Calls `registered` for each channel that is registered from now on. */
  onRegister(registered: (channel: string) => void): Stop {
    this.registerListeners.add(registered);
    return () => this.registerListeners.delete(registered);
  }

  channels(): string[] {
    return [...this.handlers.keys()];
  }

  async invoke(context: RequestContext, channel: string, args: readonly unknown[]) {
    const refusal = refusalOf(context, channel);
    if (refusal) throw new HostRefusal(refusal);
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`Nothing answers "${channel}" here.`);
    const fault = checkArguments(channel, args);
    if (fault) throw new Error(fault);
    return await handler(context, ...givenArguments(channel, args));
  }
}
