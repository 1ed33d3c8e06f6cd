import type { Failure } from '../result';
import type { ArgumentKinds } from './argumentKinds';

/** The service's report about itself. It may contain further fields. */
export interface ServiceInfo {
  readonly ok: true;
  readonly version?: string;
  readonly terminals?: number;
  readonly agents?: number;
  readonly hqBusy?: number;
  readonly hostTurns?: number;
  readonly port: number;
  readonly managedByLaunchAgent: boolean;
  readonly [field: string]: unknown;
}
export interface ServiceWork {
  readonly terminals: readonly { readonly id: string; readonly command?: string }[];
  readonly agents: number;
  readonly company: number;
}
interface ServiceFault {
  readonly ok: false;
  readonly error: string;
}
/** The service has another version than the app. `running` is null when the service did not report its version. */
export interface StaleService {
  readonly running: string | null;
  readonly app: string;
}
export type ServiceStatus =
  | (ServiceInfo & {
      readonly stale: StaleService | null;
      readonly waitingFor?: ServiceWork | null;
    })
  | ServiceFault;
export interface ServiceTerminal {
  readonly sessionId: string;
  readonly hasShellChildren: boolean;
  readonly lastActivityAt: number;
  readonly lastCommand?: string;
}
/** All lists are present. They are empty when the service cannot be reached. */
export interface ServiceInventory {
  readonly ok: boolean;
  readonly error?: string;
  readonly status: ServiceInfo | ServiceFault;
  readonly terminals: readonly ServiceTerminal[];
  readonly agents: readonly unknown[];
  readonly watchers: readonly unknown[];
}
/** A failure without `error` means that the service received the request but did not carry it out. */
export type ServiceAnswer =
  { readonly success: true } | { readonly success: false; readonly error?: string };

export interface DaemonRequests {
  'daemon:status': () => ServiceStatus;
  'daemon:stop': () => ServiceAnswer;
  'daemon:restart': () => ServiceAnswer;
  'daemon:inventory': () => ServiceInventory;
  'daemon:lastCleanupSummary': () =>
    | { readonly success: true; readonly summary: unknown }
    | (Failure & { readonly summary: null });
  'daemon:pinTerminal': (sessionId: string, pinned: boolean) => ServiceAnswer;
}

export const daemonArguments: ArgumentKinds<DaemonRequests> = {
  'daemon:status': [],
  'daemon:stop': [],
  'daemon:restart': [],
  'daemon:inventory': [],
  'daemon:lastCleanupSummary': [],
  'daemon:pinTerminal': ['text', 'flag'],
};
