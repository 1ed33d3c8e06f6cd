import type { ArgumentKinds } from './argumentKinds';

export interface ConnectedClient {
  readonly id: string;
  readonly kind: 'window' | 'remote';
  readonly device?: 'desktop' | 'web' | 'phone';
  /** The client that asks. */
  readonly you: boolean;
}
/** Where the user's attention is on one client. */
export interface Presence {
  readonly focused: boolean;
  readonly visible: boolean;
  /** The chat that it shows. */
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
