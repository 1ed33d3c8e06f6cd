import type { PortAccessPolicy, RemoteVisibility } from '@brenvik/shared-types';

/**
 * How computers, devices and the gateway meet. A computer keeps one connection to the gateway. When a device or a browser
 * wants to reach it, the gateway says so there, and the computer opens a connection for this one visitor. So a flood for
 * one visitor never delays another.
 */
export const TUNNEL_VERSION = 1;

/** The addresses of the gateway. */
export const GATEWAY = {
  /** WebSocket of a computer, with its credential. */
  tunnel: '/tunnel',
  /** WebSocket of a computer for one visitor: "/tunnel/<visit>". */
  visit: '/tunnel/',
  /** "/join/<code>" leads to the web client, and "/join/<code>/link" is the device's WebSocket. */
  join: '/join/',
  link: '/link',
  /** The computers of the account that are online. */
  hosts: '/my-hosts',
} as const;

export interface TunnelTerms {
  readonly visibility: RemoteVisibility;
  readonly portAccess: PortAccessPolicy;
}

/** What a computer tells the gateway. */
export type ComputerMessage =
  | ({
      readonly type: 'register';
      readonly version: number;
      readonly hostId: string;
      readonly hostName: string;
      readonly hostKind: string;
    } & TunnelTerms)
  | ({ readonly type: 'terms' } & TunnelTerms);

/** What the gateway tells a computer. */
export type GatewayMessage =
  | { readonly type: 'registered'; readonly url: string }
  /** Trying again would not help. */
  | { readonly type: 'refused'; readonly error: string }
  | { readonly type: 'visit'; readonly id: string }
  /** A browser wants the page of a program at this port. */
  | { readonly type: 'visit'; readonly id: string; readonly port: number };

/** The first message of a device. The gateway reads it, and the computer checks it anew. */
export interface Greeting {
  readonly version: number;
  readonly key: string;
  /** Names the account, for this computer and this key alone. Without it the device is a guest. */
  readonly pass?: string;
  /** The device keeps this id. */
  readonly session: string;
  /** Which page of the device it is. The page that comes back gets what it has missed. */
  readonly page: string;
  /** "Firefox on Android" */
  readonly name: string;
}
export type GreetingAnswer =
  | { readonly key: string }
  /** `isOver`: this device has been disconnected by the owner, and has to sign in again. */
  | { readonly error: string; readonly isOver?: true };

/** Closes a connection that its device will continue with another one. Any other code is a goodbye. */
export const CUT = 4000;
