import type {
  DesktopHostConfig,
  PortAccessPolicy,
  RemoteVisibility,
  TunnelStatusInfo,
} from '@brenvik/shared-types';

/**
 * What the desktop process can ask of the background service. Both may have different versions, so each checks what it
 * receives.
 */
export interface ControlRequests {
  'term.list': () => readonly TerminalRecord[];
  'term.pin': (sessionId: string, pinned: boolean) => boolean;
  'agent.list': () => readonly AgentRecord[];
  /** The projects whose command runs, in the order of their start. */
  'project.running': () => readonly { readonly projectPath: string; readonly url?: string }[];
  'watcher.list': () => readonly WatcherRecord[];
  'watcher.start': (watch: {
    readonly projectPath: string;
    readonly ignoredPatterns: readonly string[];
  }) => Promise<void>;
  'watcher.stop': (projectPath: string) => Promise<void>;
  'cleanup.onQuit': () => void;
  'cleanup.lastSummary': () => CleanupSummary | null;
  'desktopHost.start': (config: DesktopHostConfig) => Promise<{ readonly port: number }>;
  'desktopHost.stop': () => Promise<void>;
  'desktopHost.prepareRestart': () => Promise<void>;
  /** Ends when the gateway has taken this computer. */
  'tunnel.start': (order: TunnelOrder) => Promise<TunnelStatusInfo>;
  'tunnel.stop': () => Promise<void>;
  'tunnel.status': () => TunnelStatusInfo;
  'tunnel.setVisibility': (visibility: RemoteVisibility) => Promise<void>;
  'tunnel.setPortAccess': (policy: PortAccessPolicy) => Promise<void>;
}

export interface TunnelOrder {
  /** The credential of this computer. */
  readonly authToken: string;
  readonly visibility: RemoteVisibility;
  readonly portAccess: PortAccessPolicy;
  readonly hostId: string;
  readonly hostName: string;
  /** "wss://gateway.example" */
  readonly gatewayUrl: string;
  readonly accountUrl: string;
}

export interface ControlEvents {
  'tunnel.status': TunnelStatusInfo;
  'watcher.changed': { readonly projectPath: string; readonly changedPath: string };
}

export interface TerminalRecord {
  readonly sessionId: string;
  /** False only when the shell certainly has no child process. */
  readonly hasShellChildren?: boolean;
  /** When it last printed something, in milliseconds since the Unix epoch. */
  readonly lastActivityAt?: number;
  readonly lastCommand?: string;
  readonly pinned?: boolean;
}
export interface AgentRecord {
  readonly id: string;
  readonly name: string;
  readonly startedAt: number;
}
export interface WatcherRecord {
  readonly projectPath: string;
  readonly startedAt: number;
}

/** What the service ended when the app last quit. */
export interface CleanupSummary {
  readonly at: number;
  readonly terminals: number;
  readonly agents: number;
  readonly watchers: number;
}
