import { deflateRawSync } from 'node:zlib';
import { createSealedMessages } from '@brenvik/remote-protocol/sealedMessages';
import { answerDevice, type Bytes } from '@brenvik/remote-protocol/sealing';
import {
  type Greeting,
  type GreetingAnswer,
  TUNNEL_VERSION,
} from '@brenvik/remote-protocol/tunnel';
import { messageOf } from '@brenvik/shared-types';
import { WebSocket } from 'ws';
import type { Owner } from './owner';

interface Door {
  readonly localPort: number;
  readonly daemonToken: string;
  readonly owner: Owner | undefined;
  readonly isPublic: () => boolean;
  /** The device has proved that it belongs to the owner. */
  readonly onOwner: () => void;
}

const GREETING_MS = 10_000;
/** While this much waits for the device, nothing more is read for it. */
const MOST_WAITING = 4 * 1024 * 1024;
const GUEST_BYTES = 64 * 1024;
/** The service refuses a device that was disconnected by its owner. */
const IS_OVER = 410;
/** These codes tell that a connection ended without one. */
const UNSENDABLE: ReadonlySet<number> = new Set([1005, 1006]);

/** Lets one device speak with the service of this computer, with the rights that it has. */
export function serveDevice(device: WebSocket, door: Door): void {
  const late = setTimeout(() => device.close(1002, 'No greeting came'), GREETING_MS);
  device.on('close', () => clearTimeout(late));
  device.once('message', (data) => {
    clearTimeout(late);
    letIn(device, door, String(data)).catch((error) => {
      const answer: GreetingAnswer =
        error instanceof DeviceOver
          ? { error: error.message, isOver: true }
          : { error: messageOf(error) };
      device.send(JSON.stringify(answer), () => device.close(1000));
    });
  });
}

class DeviceOver extends Error {}

function readGreeting(text: string): Greeting {
  const { version, key, pass, session, name } = JSON.parse(text);
  if (version !== TUNNEL_VERSION) {
    throw new Error(
      'This computer has another version of Brenvik. Update it, and load this page again.',
    );
  }
  const isWhole = [key, session, name].every((field) => typeof field === 'string');
  if (!isWhole) throw new Error('That was no greeting.');
  return { version, key, session, name, ...(typeof pass === 'string' && { pass }) };
}

async function letIn(device: WebSocket, door: Door, text: string): Promise<void> {
  const { key, pass, session, name } = readGreeting(text);
  const { owner, localPort, daemonToken } = door;
  const signIn = pass === undefined ? undefined : await owner?.signInOf(pass, key);
  const isOwners = signIn !== undefined;
  if (!isOwners && (pass !== undefined || !door.isPublic())) {
    throw new Error('Only its owner can reach this computer. Sign in again.');
  }
  if (isOwners) door.onOwner();

  const { key: ownKey, sealing } = await answerDevice(key, isOwners ? owner?.keys : undefined);
  const query = new URLSearchParams({
    session,
    name: name.slice(0, 80),
    ...(signIn && { signIn }),
  });
  const service = new WebSocket(
    `ws://127.0.0.1:${localPort}/${isOwners ? 'device' : 'guest'}?${query}`,
    {
      headers: { Authorization: `Bearer ${daemonToken}` },
      handshakeTimeout: GREETING_MS,
      perMessageDeflate: false,
      autoPong: false,
    },
  );
  await opened(service);
  if (device.readyState !== WebSocket.OPEN) return service.terminate();

  let waiting = 0;
  const messages = createSealedMessages({
    sealing,
    deflate: (plain) => deflateRawSync(plain, { level: 1 }),
    send(sealed) {
      waiting += sealed.length;
      if (waiting > MOST_WAITING) service.pause();
      device.send(sealed, () => {
        waiting -= sealed.length;
        if (waiting < MOST_WAITING / 2) service.resume();
      });
    },
    onText: (message) => service.readyState === WebSocket.OPEN && service.send(message),
    // Only the service asks how far its messages have been read.
    onPing: () => undefined,
    onPong: (mark) => service.readyState === WebSocket.OPEN && service.pong(mark),
    onBroken: () => device.terminate(),
    ...(!isOwners && { mostBytes: GUEST_BYTES }),
  });
  service.on('message', (data) => messages.sendText(data as Buffer));
  service.on('ping', (mark) => messages.ping(String(mark)));
  service.on('close', (code, reason) => device.close(UNSENDABLE.has(code) ? 1001 : code, reason));
  service.on('error', () => {});
  device.on('close', () => service.close());
  device.on('message', (data) => messages.hear(new Uint8Array(data as Buffer) as Bytes));
  device.send(JSON.stringify({ key: ownKey } satisfies GreetingAnswer));
}

function opened(service: WebSocket): Promise<void> {
  return new Promise((resolve, reject) => {
    service.once('open', resolve);
    service.once('error', reject);
    service.once('unexpected-response', (_request, { statusCode }) => {
      service.terminate();
      reject(
        statusCode === IS_OVER
          ? new DeviceOver('This device was disconnected. Sign in again.')
          : new Error('Brenvik is still starting on this computer. Try again in a moment.'),
      );
    });
  });
}
