/*
 * Puts the parts of the background service together and opens its port. The lock on the state
 * directory comes first, and the token and port are announced only once the port is open. Parts
 * reach each other through small functions, because some are declared after those that use them.
 * Control requests go through a table for each connection, while the path of any other socket
 * chooses the part that serves it.
 */
import { randomBytes } from 'node:crypto';
import { fieldsOf } from '@brenvik/shared-types';
import { loadRecord } from '@brenvik/state';
import { createBackgroundHost } from './backgroundHost';
import { createCleanup } from './cleanup';
import { type ControlConnection, type ControlTable, createControlChannel } from './controlChannel';
import { openDoors } from './doors';
import { createHeldTunnel } from './heldTunnel';
import { createPairedClients } from './pairedClients';
import { createProjectWatchers } from './projectWatchers';
import { announce, lockStateDir } from './stateFiles';

export interface ServiceOptions {
  readonly stateDir: string;
  /** The version of the app that started this service. */
  readonly version: string | undefined;
  readonly firstPort: number;
  /** Called when a client with the token asks the service to stop. */
  readonly onShutdown: () => void;
}

/**
 * Checked every 15 s, so sharing normally ends between 30 and 45 s after the last sign of the app.
 */
const APP_GONE_MS = 30_000;
/** What the owner has opened for a computer without an app. */
const PREVIEW_PORTS = 'previewPorts';

/**
 * An empty text is refused like a missing one.
 */
const text = (value: unknown, name: string): string => {
  if (typeof value !== 'string' || !value) throw new Error(`${name} must be a text.`);
  return value;
};
/**
 * Anything but a list gives an empty list, and other entries are dropped: ['a', 1] becomes ['a'].
 */
const texts = (value: unknown) =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];

/** Undefined when another service already runs for this state directory. */
export async function startService({ stateDir, version, firstPort, onShutdown }: ServiceOptions) {
  // Taken before anything is created, so a second start returns without touching the state of the
  // running service.
  const unlock = lockStateDir(stateDir);
  if (!unlock) return undefined;
  // New for each start. The 32 random bytes become 43 characters.
  const token = randomBytes(32).toString('base64url');
  const host = createBackgroundHost(stateDir);
  // The tunnel is declared on the next line, so it is wrapped in a function that reads it only
  // when a session ends. Passing its method directly would throw here.
  const paired = createPairedClients(stateDir, host, (signIn) => tunnel.endSignIn(signIn));
  const tunnel = createHeldTunnel((info) => control.emit('tunnel.status', info));
  const watchers = createProjectWatchers((projectPath, changedPath) =>
    control.emit('watcher.changed', { projectPath, changedPath }),
  );
  const cleanup = createCleanup(stateDir, {
    host,
    watchers,
    appSeenAt: () => control.seenAt(),
  });

  // Made anew for each connection, because the cleanup on quitting has to know which connection
  // asked for it.
  const tableFor = (connection: ControlConnection): ControlTable => ({
    'term.list': () => host.terminals(),
    'term.pin': (id, isPinned) => host.pinTerminal(text(id, 'The terminal'), isPinned === true),
    'agent.list': () => host.agents(),
    'project.running': () => host.runningProjects(),
    'watcher.list': () => watchers.list(),
    'watcher.start': (watch) => {
      const { projectPath, ignoredPatterns } = fieldsOf(watch);
      return watchers.start(text(projectPath, 'The project path'), texts(ignoredPatterns));
    },
    'watcher.stop': (projectPath) => watchers.stop(text(projectPath, 'The project path')),
    'cleanup.onQuit': () => cleanup.whenGone(connection),
    'cleanup.lastSummary': () => cleanup.lastSummary(),
    'desktopHost.start': async (config) => {
      // The port is returned only after the host has started, so a caller that has it can expect a
      // running host.
      await host.start(fieldsOf(config));
      return { port: doors.port };
    },
    'desktopHost.stop': () => host.stop(),
    'desktopHost.prepareRestart': () => host.prepareRestart(),
    'tunnel.start': (order) => tunnel.start(order, { localPort: doors.port, daemonToken: token }),
    'tunnel.stop': tunnel.stop,
    'tunnel.status': tunnel.status,
    'tunnel.setVisibility': tunnel.setVisibility,
    'tunnel.setPortAccess': tunnel.setPortAccess,
  });
  const control = createControlChannel(tableFor);

  // Nobody is left who could end what is shared. An app that comes back shares it again.
  const unwatched = setInterval(() => {
    const isAlone = Date.now() - control.seenAt() > APP_GONE_MS;
    if (isAlone && !hasEndedSharing) void tunnel.endSharing(loadRecord(stateDir, PREVIEW_PORTS));
    hasEndedSharing = isAlone;
  }, APP_GONE_MS / 2);
  // Keeps the result of the last check, so sharing ends once per absence and can end again after
  // the app has returned. The timer first reads it after 15 s, long after this line has run.
  let hasEndedSharing = false;

  const doors = await openDoors({
    firstPort,
    token,
    health: () => ({ pid: process.pid, version }),
    routes: {
      'GET /info': () => ({ body: { ok: true, version, ...host.work() } }),
      'POST /shutdown': () => ({ body: { ok: true }, afterwards: onShutdown }),
      'GET /remote/status': paired.status,
      'DELETE /api/sessions/': paired.endSession,
    },
    sockets: {
      '/host': { serve: control.serve },
      // The path decides what a client may do. All of them need the token, which only programs of this user can read.
      '/client': { serve: host.serveWindow, isOpen: host.isRunning },
      '/device': paired.device,
      '/guest': paired.guest,
      '/provider': paired.provider,
    },
  });
  // The port is known only after the doors have opened, and clients need it together with the
  // token.
  const unannounce = announce(stateDir, { token, port: doors.port });

  async function stop(): Promise<void> {
    // The timer goes first so that it cannot touch the tunnel during the stop. The tunnel closes
    // before the host, which cuts off remote devices while the host still works. The lock is
    // released last, so no other service can take the state directory before this one has
    // finished.
    clearInterval(unwatched);
    await tunnel.stop();
    await host.stop();
    watchers.stopEach();
    unannounce();
    await doors.close();
    unlock?.();
  }
  return { port: doors.port, stop };
}
