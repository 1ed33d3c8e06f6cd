import { isRemoteSafe } from '@brenvik/shared-types';

/** Who sends a request. This is decided once, when the connection is accepted. */
export interface RequestContext {
  /** "window:" and the page id, "remote:" and the paired client's id, or "remote". */
  readonly clientId: string;
  /** A window of this computer may use every channel. */
  readonly kind: 'window' | 'remote';
  readonly userId: string | null;
  /** The event of the page's request, for windows of this process. */
  readonly native?: unknown;
  /** A paired client whose user is not the owner of this host. */
  readonly guest?: true;
}

/** A phone or a browser on another device. Each session is a client of its own. */
export function remoteContext(session: unknown, guest: unknown): RequestContext {
  const isNamed = typeof session === 'string' && /^[\w-]{1,64}$/.test(session);
  return {
    clientId: isNamed ? `remote:${session}` : 'remote',
    kind: 'remote',
    userId: null,
    ...(guest === true && { guest }),
  };
}

/** Why this caller may neither use the channel nor receive its events. Undefined when it may. */
export function refusalOf({ kind, guest }: RequestContext, channel: string): string | undefined {
  if (kind === 'window') return undefined;
  // What is shared with guests are pages of programs, and those do not come through the host.
  if (guest) return `"${channel}" is not available for remote access by guests.`;
  return isRemoteSafe(channel) ? undefined : `"${channel}" is not available for remote access.`;
}
