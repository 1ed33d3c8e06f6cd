import { randomBytes } from 'node:crypto';
import type { DesktopHostConfig } from '@brenvik/remote-protocol';
import { createBackgroundHost } from './backgroundHost';
import { type ControlTable, createControlChannel } from './controlChannel';
import { openDoors } from './doors';
import { createProjectWatchers } from './projectWatchers';
import { announce, lockStateDir } from './stateFiles';

export interface ServiceOptions {
  readonly stateDir: string;
  /** The application's version that this service was started with. */
  readonly version: string | undefined;
  readonly firstPort: number;
  /** Somebody with the token asked for the end. */
  readonly onShutdown: () => void;
}

/** Undefined: another service already works in this state directory. */
export async function startService({ stateDir, version, firstPort, onShutdown }: ServiceOptions) {
  const unlock = lockStateDir(stateDir);
  if (!unlock) return undefined;
  const token = randomBytes(32).toString('base64url');
  const host = createBackgroundHost(stateDir);
  const watchers = createProjectWatchers((projectPath, changedPath) =>
    control.emit('watcher.changed', { projectPath, changedPath }),
  );
  const table = {
    'watcher.list': () => watchers.list(),
    'desktopHost.start': async (config: unknown) => {
      await host.start((config ?? {}) as Partial<DesktopHostConfig>);
      return { port: doors.port };
    },
    'desktopHost.stop': () => host.stop(),
  } as unknown as ControlTable;
  const control = createControlChannel(() => table);
  const doors = await openDoors({
    firstPort,
    token,
    health: () => ({ pid: process.pid, version }),
    routes: {
      'GET /info': () => ({ body: { ok: true, version } }),
      'POST /shutdown': () => ({ body: { ok: true }, afterwards: onShutdown }),
    },
    sockets: { '/host': control.serve, '/client': host.serve },
  });
  const unannounce = announce(stateDir, { token, port: doors.port });

  async function stop(): Promise<void> {
    await host.stop();
    watchers.stopEach();
    unannounce();
    await doors.close();
    unlock?.();
  }
  return { port: doors.port, stop };
}
