/** A computer of the account. Only one that is online has a code, under which the gateway knows it. */
export interface AccountComputer {
  readonly hostId: string;
  readonly name: string;
  readonly code?: string;
}

export type WebConnectionState =
  /** The user has not chosen a computer. It looks again every few seconds which of them are online. */
  | {
      readonly kind: 'choosing';
      readonly computers?: readonly AccountComputer[];
      readonly problem?: string;
    }
  | { readonly kind: 'connecting' | 'connected' }
  /** It tries again by itself. `isOffline`: this device reaches the gateway, and the computer does not. */
  | { readonly kind: 'waiting'; readonly problem: string; readonly isOffline: boolean }
  /** The owner has disconnected this browser, or signed it out elsewhere. */
  | { readonly kind: 'ended'; readonly problem: string };

/** How the web client is connected to the user's computer. */
export interface WebConnection {
  readonly state: WebConnectionState;
  readonly computer?: AccountComputer;
}

/** What the web client gives its page as `__brenvikConnection`. The event "brenvik:connection" tells of each change. */
export interface WebConnectionControl {
  readonly current: () => WebConnection;
  readonly goTo: (computer: AccountComputer) => void;
  /** Leaves the computer, so that the user can choose another one. */
  readonly choose: () => void;
  /** Does not wait for the next attempt. */
  readonly tryNow: () => void;
}
