/*
 * Relays messages between the devices and the one app that is connected. A request gets a new
 * number on its way to the app, and the response is turned back to the number the device used.
 * Events and state flow the other way, filtered by what each device may hear. When the app goes
 * away, open requests fail and the devices are closed.
 */
import { type RequestContext, refusalOf } from '@brenvik/host-core';
import { type Fields, fieldsOf } from '@brenvik/shared-types';
import type { WebSocket } from 'ws';

interface Waiting {
  readonly device: WebSocket;
  /** As the device has numbered it. */
  readonly id: unknown;
}

const PING_MS = 20_000;
const AWAY = 'Brenvik is closed on this computer. Open it there, and try again.';

/** While the app runs the host itself, it answers the devices over this connection. */
export function createProvider() {
  const devices = new Map<WebSocket, RequestContext>();
  // Keyed by the number given here, because devices number their requests independently. If two
  // devices both send id 1, the app sees 1 and 2.
  const waiting = new Map<number, Waiting>();
  let app: WebSocket | undefined;
  let clients = 0;
  let lastId = 0;
  let lastState: Fields | undefined;

  const tellApp = (message: object) => app?.send(JSON.stringify(message));
  const tell = (device: WebSocket, message: object) => device.send(JSON.stringify(message));

  /** A newer app takes over. */
  function connect(socket: WebSocket): void {
    app?.close(1000, 'Another app has taken over');
    app = socket;
    const beat = setInterval(() => socket.send('{"type":"ping"}'), PING_MS);
    socket.on('message', (data) => hear(readRecord(String(data))));
    socket.on('close', () => {
      clearInterval(beat);
      // After a takeover the old socket closes while app already points to the new one, so the
      // devices stay connected.
      if (app !== socket) return;
      app = undefined;
      for (const { device, id } of waiting.values())
        tell(device, { id, type: 'response', error: AWAY });
      waiting.clear();
      for (const device of devices.keys()) device.close(1001, AWAY);
    });
    // A count that was set while no app was connected was only stored, so it is sent now.
    tellApp({ type: 'clients', count: clients });
  }

  function hear(message: Fields): void {
    const { type, id, channel, args, result, error, to } = message;
    if (type === 'response' && typeof id === 'number') {
      const asked = waiting.get(id);
      waiting.delete(id);
      const answer = typeof error === 'string' ? { error } : { result };
      if (asked) tell(asked.device, { id: asked.id, type, ...answer });
    } else if (type === 'event' && typeof channel === 'string') {
      for (const [device, caller] of devices) {
        // An event without a receiver goes to all devices that may hear it. With "phone" as
        // receiver, it reaches only the client "remote:phone".
        const isMeant = to === undefined || caller.clientId === `remote:${to}`;
        if (isMeant && !refusalOf(caller, channel)) tell(device, { type, channel, args });
      }
    } else if (type === 'state-sync') {
      lastState = message;
      for (const [device, { guest }] of devices) if (!guest) tell(device, message);
    }
  }

  function serve(device: WebSocket, caller: RequestContext): void {
    devices.set(device, caller);
    device.on('close', () => devices.delete(device));
    // A device that comes later would otherwise have no state until the next sync. Guests never
    // get it.
    if (lastState && !caller.guest) tell(device, lastState);
    device.on('message', (data) => {
      const { type, id, channel, args } = readRecord(String(data));
      // The app has no listeners for messages without an answer.
      if (type !== 'invoke') return;
      // Checked before a number is given out, so a refused request never reaches the app.
      const refusal = app ? refusalOf(caller, String(channel)) : AWAY;
      if (refusal) return tell(device, { id, type: 'response', error: refusal });
      lastId += 1;
      waiting.set(lastId, { device, id });
      const from = caller.clientId.replace(/^remote:/, '');
      tellApp({ id: lastId, type, channel, args, from, guest: caller.guest === true });
    });
  }

  return {
    connect,
    serve,
    isConnected: () => app !== undefined,
    setClients(count: number): void {
      clients = count;
      tellApp({ type: 'clients', count });
    },
  };
}

function readRecord(text: string): Fields {
  try {
    return fieldsOf(JSON.parse(text));
  } catch {
    // Unreadable text becomes a record without a type, which both message handlers ignore.
    return {};
  }
}
