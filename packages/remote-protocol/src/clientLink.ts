/** The messages between a client (a window, a browser or a paired device) and the host. Each is one JSON text. */

/** Increased when an older peer could misunderstand a message. */
export const PROTOCOL_VERSION = 1;

/**
 * The host asks with a ping how far its messages have been read. Ends the data of a ping that a client should answer
 * only when it has nothing more important to do.
 */
export const WHEN_IDLE = ' when idle';

export interface Hello {
  readonly type: 'hello';
  readonly protocolVersion: number;
  readonly client: { readonly kind: string; readonly version: string };
  readonly capabilities: readonly string[];
  /**
   * The same on every connection of one window. It sends keys again that were not answered before a connection was lost,
   * with the same ids, and the host takes each id once.
   */
  readonly link?: string;
}
export interface Subscribe {
  readonly type: 'subscribe';
  readonly channel: string;
}
export interface Invoke {
  readonly type: 'invoke';
  readonly id: string;
  readonly channel: string;
  readonly args: readonly unknown[];
}
export interface Send {
  readonly type: 'send';
  readonly channel: string;
  readonly args: readonly unknown[];
}
export type ClientMessage = Hello | Subscribe | Invoke | Send;

/** An empty `error` means success, so a failure always has a text. */
export type HostResponse =
  | { readonly type: 'response'; readonly id: string; readonly result: unknown }
  | { readonly type: 'response'; readonly id: string; readonly error: string };
export interface HostEventMessage {
  readonly type: 'event';
  readonly channel: string;
  readonly args: readonly unknown[];
}
export type HostMessage = HostResponse | HostEventMessage;
