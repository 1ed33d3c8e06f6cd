import type { ArgumentKinds } from './argumentKinds';

export interface ConnectedClient {
  readonly id: string;
  readonly kind: 'window' | 'remote';
  readonly device?: 'desktop' | 'web' | 'phone';
  /** True for the client that sent the request. */
  readonly you: boolean;
}
/** Whether the user is working with a client, and on which chat. */
export interface Presence {
  readonly focused: boolean;
  readonly visible: boolean;
  /** The id of the chat that the client shows. */
  readonly viewing: string | null;
}

export interface ClientsRequests {
  'clients:list': () => readonly ConnectedClient[];
  'clients:setPresence': (change: Partial<Presence>) => void;
}
export interface ClientsEvents {
  'clients:changed': [];
}

export const clientsArguments: ArgumentKinds<ClientsRequests> = {
  'clients:list': [],
  'clients:setPresence': ['record'],
};
