import type { ArgumentKinds } from './argumentKinds';
import type { MenuState } from './menu';

/** What the host needs to know about the desktop. */
export interface DesktopHostConfig {
  readonly clipboardImageDir: string;
  readonly locale: string;
  readonly version: string;
}
/** A request from the host for something that only the desktop can do. */
export interface ServiceCall {
  readonly id: string;
  readonly name: string;
  readonly args: readonly unknown[];
}
export interface FocusedCapabilities {
  readonly capabilities?: MenuState['context'];
  /** The address of the page in the built-in browser. */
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
