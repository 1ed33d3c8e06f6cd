import type { ArgumentKinds } from './argumentKinds';
import type { MenuState } from './menu';

/** What the host needs to know of the desktop that it works for. */
export interface DesktopHostConfig {
  readonly clipboardImageDir: string;
  readonly locale: string;
  readonly version: string;
}
/** The host asks for something that only the desktop can do. */
export interface ServiceCall {
  readonly id: string;
  readonly name: string;
  readonly args: readonly unknown[];
}
export interface FocusedCapabilities {
  readonly capabilities?: MenuState['context'];
  /** The address that the built-in browser shows. */
  readonly preview?: string | null;
}

export interface ServiceOutcome {
  readonly value?: unknown;
  readonly error?: string;
}

export interface DesktopHostRequests {
  'desktopHost:serviceResult': (id: string, outcome: ServiceOutcome) => void;
  'desktopHost:channels': () => readonly string[];
  'desktopHost:configure': (config: DesktopHostConfig) => void;
}
export interface DesktopHostMessages {
  'desktopHost:focusedCapabilities': (focused: FocusedCapabilities) => void;
}
export interface DesktopHostEvents {
  'desktopHost:service': [call: ServiceCall];
}

export const desktopHostArguments: ArgumentKinds<DesktopHostRequests & DesktopHostMessages> = {
  'desktopHost:serviceResult': ['text', 'record'],
  'desktopHost:channels': [],
  'desktopHost:configure': ['record'],
  'desktopHost:focusedCapabilities': ['record'],
};
