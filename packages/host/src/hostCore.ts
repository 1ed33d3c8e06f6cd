import type { HostBus } from '@brenvik/host-core';
import type { Stop } from '@brenvik/shared-types';
import type { DesktopServices } from './desktopServices';

/** What every service of the host is given. */
export interface HostCore extends HostBus {
  /** What only the desktop can do. */
  readonly desktop: DesktopServices;
  /** The folder of everything the system stores for this user. */
  readonly stateDir: string;
}

/** A service registers its channels before it returns; whatever it starts, its stop ends. */
export type StartService = (core: HostCore) => Stop;
