import type {
  ControlAnswer,
  ControlEvent,
  ControlEvents,
  ControlRequests,
} from '@brenvik/remote-protocol';
import { messageOf } from '@brenvik/shared-types';
import type { WebSocket } from 'ws';

/** The arguments come from outside and may be anything, so each handler checks its own. */
export type ControlTable = {
  readonly [C in keyof ControlRequests]: (
    ...args: readonly unknown[]
  ) => ReturnType<ControlRequests[C]> | Promise<Awaited<ReturnType<ControlRequests[C]>>>;
};

export interface ControlConnection {
  onClosed(closed: () => void): void;
}

/** The control connection of the desktop process: it sends requests, and the service sends answers and events. */
export function createControlChannel(tableFor: (connection: ControlConnection) => ControlTable) {
  const connections = new Set<WebSocket>();
  let lastCameAt = 0;

  function serve(socket: WebSocket): void {
    connections.add(socket);
    lastCameAt = Date.now();
    socket.on('close', () => connections.delete(socket));
    const table: Readonly<Record<string, (...args: readonly unknown[]) => unknown>> = tableFor({
      onClosed: (closed) => socket.once('close', closed),
    });
    socket.on('message', (data, isBinary) => {
      const call = isBinary ? undefined : readCall(String(data));
      if (!call) return socket.close(1007, 'Only calls in JSON are understood here');
      void answer(table, call).then((message) => send(socket, message));
    });
  }

  function emit<C extends keyof ControlEvents>(channel: C, payload: ControlEvents[C]): void {
    for (const socket of connections) send(socket, { type: 'event', channel, payload });
  }

  return { serve, emit, seenAt: () => (connections.size > 0 ? Date.now() : lastCameAt) };
}

interface Call {
  readonly id: number;
  readonly channel: string;
  readonly args: readonly unknown[];
}

function readCall(text: string): Call | undefined {
  try {
    const { type, id, channel, args = [] } = JSON.parse(text);
    const isCall = type === 'invoke' && typeof id === 'number' && typeof channel === 'string';
    return isCall && Array.isArray(args) ? { id, channel, args } : undefined;
  } catch {
    return undefined;
  }
}

async function answer(
  table: Readonly<Record<string, (...args: readonly unknown[]) => unknown>>,
  { id, channel, args }: Call,
): Promise<ControlAnswer> {
  try {
    const row = Object.hasOwn(table, channel) ? table[channel] : undefined;
    // By these two words the app recognises a service that is too old.
    if (!row) throw new Error(`Unknown channel: ${channel}`);
    return { type: 'response', id, ok: true, result: await row(...args) };
  } catch (error) {
    return { type: 'response', id, ok: false, error: messageOf(error) };
  }
}

/**
 * A desktop process that has stopped reading is disconnected before it uses much memory. It connects again by itself.
 */
const MAX_UNREAD_BYTES = 16 * 1024 * 1024;

function send(socket: WebSocket, message: ControlAnswer | ControlEvent): void {
  if (socket.readyState !== socket.OPEN) return;
  if (socket.bufferedAmount > MAX_UNREAD_BYTES) socket.terminate();
  else socket.send(JSON.stringify(message));
}
