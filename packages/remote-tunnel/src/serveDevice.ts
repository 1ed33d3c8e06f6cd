/*
 * Takes a device's WebSocket from its first message to a sealed conversation with the local
 * service. The greeting is parsed, a pass in it is checked through the owner, keys are agreed on,
 * and a conversation is found or started. Then the answer goes out as plain JSON and the
 * conversation takes over the socket. An error on the way is sent as the answer instead, and the
 * socket is closed. Owners' conversations stay in the door's map for a later connection, while
 * each guest connection starts its own.
 */
import { answerDevice } from '@brenvik/remote-protocol/sealing';
import {
  type Greeting,
  type GreetingAnswer,
  TUNNEL_VERSION,
} from '@brenvik/remote-protocol/tunnel';
import { messageOf } from '@brenvik/shared-types';
import { WebSocket } from 'ws';
import { type Conversation, startConversation } from './conversation';
import type { Owner } from './owner';
import { quickCipher } from './quickCipher';

interface Door {
  readonly localPort: number;
  readonly daemonToken: string;
  readonly owner: Owner | undefined;
  readonly isPublic: () => boolean;
  /** The device has proved that it belongs to the owner. */
  readonly onOwner: () => void;
  /** With the pages of the owner's devices, by their names. */
  readonly conversations: Map<string, Conversation>;
}

const GREETING_MS = 10_000;
/** Guests have nothing to say. */
const GUEST_BYTES = 64 * 1024;
/** The service refuses a device that was disconnected by its owner. */
const IS_OVER = 410;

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
      // Closing waits for the callback, so that the error goes out before the close.
      device.send(JSON.stringify(answer), () => device.close(1000));
    });
  });
}

class DeviceOver extends Error {}

function readGreeting(text: string): Greeting {
  const { version, key, pass, session, page, name } = JSON.parse(text);
  if (version !== TUNNEL_VERSION) {
    throw new Error(
      'This computer has another version of Brenvik. Update it, and load this page again.',
    );
  }
  const isWhole = [key, session, page, name].every((field) => typeof field === 'string');
  if (!isWhole) throw new Error('That was no greeting.');
  // A pass that is not a string is dropped, and the greeting then counts as a guest's.
  return { version, key, session, page, name, ...(typeof pass === 'string' && { pass }) };
}

async function letIn(device: WebSocket, door: Door, text: string): Promise<void> {
  const greeting = readGreeting(text);
  const { key, pass } = greeting;
  const { owner } = door;
  // The sign-in can be an empty string, so ownership is tested against undefined and not by
  // truthiness.
  const signIn = pass === undefined ? undefined : await owner?.signInOf(pass, key);
  const isOwners = signIn !== undefined;
  // A pass that fails is refused even on a public computer; only a greeting without one can become
  // a guest's.
  if (!isOwners && (pass !== undefined || !door.isPublic())) {
    throw new Error('Only its owner can reach this computer. Sign in again.');
  }
  if (isOwners) door.onOwner();

  const { key: ownKey, sealing } = await answerDevice(
    key,
    isOwners ? owner?.keys : undefined,
    quickCipher,
  );
  const conversation = await conversationWith(greeting, door, signIn);
  // The device may have gone during the awaits. Attaching it now would cut off the line that a
  // begun conversation may still have.
  if (device.readyState !== WebSocket.OPEN) return;
  device.send(JSON.stringify({ key: ownKey } satisfies GreetingAnswer));
  conversation.continueOver(device, sealing);
}

/** A page that has lost its line goes on with what it has begun. */
async function conversationWith(
  { session, page, name }: Greeting,
  { localPort, daemonToken, conversations }: Door,
  signIn: string | undefined,
): Promise<Conversation> {
  const isOwners = signIn !== undefined;
  // As JSON the three parts cannot run together, and another sign-in never matches, even with the
  // same session and page.
  const id = JSON.stringify([signIn, session, page]);
  const begun = isOwners ? conversations.get(id) : undefined;
  if (begun?.isOpen()) return begun;
  const about = { session, page, name: name.slice(0, 80) };
  const query = new URLSearchParams({ ...about, ...(signIn && { signIn }) });
  // Pongs are not automatic, because the conversation passes each ping on and answers when the
  // device's pong comes.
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
  const conversation = startConversation(service, isOwners ? undefined : GUEST_BYTES);
  if (isOwners) {
    conversations.set(id, conversation);
    // A newer conversation may already stand under this id, and must stay.
    service.on('close', () => conversations.get(id) === conversation && conversations.delete(id));
  }
  return conversation;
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
