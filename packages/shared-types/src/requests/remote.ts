import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

export type RemoteVisibility = 'private' | 'public';
/** The local ports that the gateway may forward. */
export interface PortAccessPolicy {
  readonly mode: 'whitelist' | 'full';
  readonly allowedPorts: readonly number[];
}
export interface RemoteStartOptions {
  readonly visibility?: RemoteVisibility;
  readonly portAccess?: PortAccessPolicy;
  /** False makes this computer available only in the local network, without the gateway. */
  readonly useTunnel?: boolean;
}
export interface TunnelStatusInfo {
  readonly status: string;
  readonly url: string | null;
  readonly error: string | null;
}
export interface RemoteSession {
  readonly id: string;
  readonly [field: string]: unknown;
}
export interface RemoteStatus {
  readonly enabled: boolean;
  /** "public" while a preview is shared: then guests reach the allowed ports, too. */
  readonly visibility: RemoteVisibility;
  readonly portAccess: PortAccessPolicy;
  /** It was turned on to share a preview, and is turned off with the last one. */
  readonly isForPreviews: boolean;
  /** Where this computer can be opened: "brenvik.example:8443". Null when no server is known. */
  readonly server: string | null;
  /** Why this computer cannot be reached, although remote access is on. */
  readonly problem: string | null;
  readonly tunnelUrl: string | null;
  readonly connectedClients: number;
  readonly sessions: readonly RemoteSession[];
}
export interface PairingInfo {
  readonly url: string;
  readonly sessionCode: string;
  readonly qrPayload: string;
}
export interface AccountHostRow {
  readonly hostId: string;
  readonly name: string;
  /** "desktop", "standalone", "cloud", or a newer kind. */
  readonly kind: string;
  readonly online: boolean;
  readonly lastSeenAt: string | number | null;
  readonly thisMachine: boolean;
}
export interface AccountHostsView {
  readonly signedIn: boolean;
  readonly hosts: readonly AccountHostRow[];
  /** Missing when the service offers no cloud host, and null when the account has none yet. */
  readonly cloud?: {
    readonly state: string;
    /** Used in this month. */
    readonly minutes?: number;
  } | null;
  readonly error?: string;
}
export type ProjectView = 'terminals' | 'git' | 'board' | 'explorer';

export interface RemoteRequests {
  'remote:enable': (
    options?: RemoteStartOptions,
  ) => Result<{ readonly alreadyEnabled?: true; readonly tunnelUrl?: string | null }>;
  'remote:disable': () => Result<{ readonly alreadyDisabled?: true }>;
  'remote:setVisibility': (visibility: RemoteVisibility) => Result;
  'remote:setPortAccess': (
    policy: PortAccessPolicy,
  ) => Result<{ readonly policy: PortAccessPolicy }>;
  'remote:getStatus': () => RemoteStatus;
  'remote:getPairingInfo': () => PairingInfo | null;
  'remote:disconnectClient': (sessionId: string) => Result;
  'remote:listHosts': () => AccountHostsView;
  'remote:cloudHost': (action: 'create' | 'wake' | 'sleep') => Result;
  'remote:forgetHost': (hostId: string) => Result;
  'remote:openWebApp': () => Result;
  'remote:setKeepAwake': (on: boolean) => { readonly success: boolean };

  // Requests from paired clients. Each becomes an event for the focused window.
  'remote:openProject': (projectPath: string) => Result;
  'remote:closeProject': (projectPath: string) => Result;
  'remote:addTerminal': (projectPath: string) => Result;
  'remote:removeTerminal': (projectPath: string, terminalId: string) => Result;
  'remote:setActiveTerminal': (projectPath: string, terminalId: string) => Result;
  'remote:openFile': (projectPath: string, filePath: string) => Result;
  'remote:setView': (projectPath: string, view: ProjectView) => Result;
}
export interface RemoteEvents {
  'remote:tunnelStatus': [status: TunnelStatusInfo];
  'remote:showHosts': [];
  'remote:addTerminalRequested': [projectPath: string];
  'remote:removeTerminalRequested': [projectPath: string, terminalId: string];
  'remote:setActiveTerminalRequested': [projectPath: string, terminalId: string];
  'remote:openFileRequested': [projectPath: string, filePath: string];
  'remote:setViewRequested': [projectPath: string, view: ProjectView];
  'remote:closeProjectRequested': [projectPath: string];
}

export const remoteArguments: ArgumentKinds<RemoteRequests> = {
  'remote:enable': ['record?'],
  'remote:disable': [],
  'remote:setVisibility': ['any'],
  'remote:setPortAccess': ['any'],
  'remote:getStatus': [],
  'remote:getPairingInfo': [],
  'remote:disconnectClient': ['text'],
  'remote:listHosts': [],
  'remote:cloudHost': ['any'],
  'remote:forgetHost': ['any'],
  'remote:openWebApp': [],
  'remote:setKeepAwake': ['any'],
  'remote:openProject': ['any'],
  'remote:closeProject': ['any'],
  'remote:addTerminal': ['any'],
  'remote:removeTerminal': ['any', 'any'],
  'remote:setActiveTerminal': ['any', 'any'],
  'remote:openFile': ['any', 'any'],
  'remote:setView': ['any', 'any'],
};
