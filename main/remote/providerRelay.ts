/*
 * Links this process to the background service over a local WebSocket while the host runs here.
 * Calls from remote devices come in over it, run on the host's router and are answered on the same
 * socket. Broadcasts and host events go out the same way, and are dropped while it isn't open. A
 * lost connection is tried again after three seconds until it is ended on purpose.
 */
import { fieldsOf } from '@brenvik/shared-types';
import WebSocket from 'ws';
import { daemonManager } from '../daemon/daemonManager';
import { hostEvents, hostRouter, hostRunsInBackground } from '../host';
import { inAppHost } from '../inAppHost';
import { runRemoteInvoke } from '../remoteInvoke';
import { onBroadcast } from '../windowManager';
import { stateSync } from './stateSync';

const RECONNECT_MS = 3000;
const HANDSHAKE_MS = 10_000;

let socket: WebSocket | undefined;
let reconnect: NodeJS.Timeout | undefined;
/** Undefined until the service has told it. Then there may be some. */
let devices: number | undefined;

const isOpen = () => socket?.readyState === WebSocket.OPEN;
const send = (frame: object) => isOpen() && socket?.send(JSON.stringify(frame));

/**
 * While the host runs in this process, the devices of remote access are connected to the background service all the same.
 * It asks here for the answers.
 */
export function connectProvider(): void {
  if (hostRunsInBackground() || socket) return;
  // The old timer must be forgotten as well as stopped: a close sets a new one only when none is
  // stored.
  clearTimeout(reconnect);
  reconnect = undefined;
  const token = daemonManager.getToken();
  const opening = new WebSocket(`ws://127.0.0.1:${daemonManager.getPort()}/provider`, {
    headers: { Authorization: `Bearer ${token}` },
    handshakeTimeout: HANDSHAKE_MS,
  });
  socket = opening;
  opening.on('open', () => {
    const { length } = hostRouter.channels();
    console.info(`[provider-bridge] Connected to daemon (${length} handlers available)`);
    refreshStateSync();
  });
  opening.on('message', (data) => void hear(String(data)));
  opening.on('error', () => {
    // A close follows.
  });
  opening.on('close', () => {
    // A socket that was given up or replaced may close late. It must not clear its successor or
    // start a reconnect.
    if (socket !== opening) return;
    socket = undefined;
    devices = undefined;
    reconnect ??= setTimeout(connectProvider, RECONNECT_MS).unref();
  });
}

export function disconnectProvider(): void {
  clearTimeout(reconnect);
  reconnect = undefined;
  const closing = socket;
  // Cleared before closing, so that the close handler no longer sees its own socket as the current
  // one and does not reconnect.
  socket = undefined;
  closing?.close();
}

async function hear(text: string): Promise<void> {
  let frame = {};
  try {
    frame = fieldsOf(JSON.parse(text));
  } catch {
    return;
  }
  // Text that isn't JSON was dropped above, and a frame of another type is ignored.
  const { type, count } = fieldsOf(frame);
  if (type === 'ping') send({ type: 'pong' });
  else if (type === 'clients') devices = typeof count === 'number' ? count : undefined;
  else if (type === 'invoke') send(await runRemoteInvoke(hostRouter, frame));
}

/** Devices learn which projects are open here. */
export function refreshStateSync(): void {
  if (isOpen()) send(stateSync(inAppHost()?.getTerminalIds() ?? []));
}

onBroadcast((channel, args) => {
  // Only a known count of 0 holds events back. While the count is undefined they are sent, since
  // devices may be listening.
  if (isOpen() && devices !== 0) send({ type: 'event', channel, args, ts: Date.now() });
});
hostEvents.subscribe(({ channel, args, target }) => {
  // A target of "remote:abc" gives "abc", the one device the event is for. Events with another
  // target or none are not sent from here.
  const to = /^remote:(.+)$/.exec(target ?? '')?.[1];
  if (to !== undefined) send({ type: 'event', channel, args, ts: Date.now(), to });
});
