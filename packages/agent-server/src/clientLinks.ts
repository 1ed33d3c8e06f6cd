import { type HostBus, type HostEvent, type RequestContext, refusalOf } from '@brenvik/host-core';
import {
  type ClientMessage,
  type Hello,
  type HostMessage,
  type Invoke,
  PROTOCOL_VERSION,
  type Send,
} from '@brenvik/remote-protocol';
import { IPC, messageOf } from '@brenvik/shared-types';
import type { WebSocket } from 'ws';

/** What one connection has said of itself. */
interface Link {
  readonly socket: WebSocket;
  readonly caller: RequestContext;
  greeted?: Hello;
  /** "*" stands for every channel. */
  readonly channels: Set<string>;
  /** Who waits for the client to have read so far, and how many have waited before them. */
  readonly marks: (() => void)[];
  marksRead: number;
  /** When the client last had read something, or everything. */
  readAt: number;
}

/** A client that has read nothing for this long, and for which this much waits, is as good as gone. */
const GONE_MS = 30_000;
const MOST_WAITING_BYTES = 64 * 1024 * 1024;
const GREETING_MS = 10_000;
const DESKTOP_ONLY = 'desktopHost:';
/** What the host may ask of a paired device: the rest, such as the clipboard or the trash, is this computer's own. */
const REMOTE_CAPABILITIES: readonly string[] = ['ui'];

/** What the desktop's own windows say to the host apart from what their pages ask. */
export type TakeFromDesktop = (
  clientId: string,
  channel: string,
  args: readonly unknown[],
) => unknown;

/** Each window, browser or device has one connection, and with it one client of the host. */
export function startClientLinks(
  { router, events, clients, messages }: HostBus,
  takeFromDesktop: TakeFromDesktop,
) {
  const links = new Map<string, Link>();
  /** By the name of a link: the number of the last keys that came on it. */
  const lastTyped = new Map<string, number>();
  let lastNumber = 0;

  /** A window of this computer. Each of its connections is a new client. */
  function serveWindow(socket: WebSocket): void {
    lastNumber += 1;
    serve(socket, { clientId: `window:${lastNumber}`, kind: 'window', userId: null });
  }

  function serve(socket: WebSocket, caller: RequestContext): void {
    const { clientId } = caller;
    // A device that comes back keeps its id, and its old connection may not have noticed its end yet.
    const before = links.get(clientId);
    if (before) {
      forget(before);
      before.socket.terminate();
    }
    const link: Link = {
      socket,
      caller,
      channels: new Set(),
      marks: [],
      marksRead: 0,
      readAt: performance.now(),
    };
    links.set(clientId, link);
    const patience = setTimeout(() => socket.close(1002, 'No greeting came'), GREETING_MS);
    socket.on('close', () => {
      clearTimeout(patience);
      forget(link);
      for (const read of link.marks.splice(0)) read();
    });
    socket.on('pong', (count) => {
      link.readAt = performance.now();
      for (; link.marksRead < Number(count); link.marksRead += 1) link.marks.shift()?.();
    });
    socket.on('message', (data, isBinary) => {
      const message = isBinary ? undefined : readMessage(String(data));
      if (!message) return socket.close(1007, 'Only messages in JSON are understood here');
      if (message.type === 'hello') {
        clearTimeout(patience);
        greet(link, message);
      } else if (link.greeted) {
        take(link, message);
      } else {
        socket.close(1002, 'The greeting comes first');
      }
    });
  }

  function forget(link: Link): void {
    const { clientId } = link.caller;
    if (links.get(clientId) !== link) return;
    links.delete(clientId);
    clients.detach(clientId);
  }

  function greet(link: Link, hello: Hello): void {
    if (hello.protocolVersion !== PROTOCOL_VERSION) {
      link.socket.close(1002, `This service speaks version ${PROTOCOL_VERSION}`);
      return;
    }
    link.greeted = hello;
    const { clientId, kind } = link.caller;
    if (kind === 'window') {
      clients.attach(clientId, isDesktop(link) ? kind : hello.client.kind, hello.capabilities);
      return;
    }
    const device = ['phone', 'web'].find((known) => known === hello.client.kind) ?? kind;
    const capabilities = REMOTE_CAPABILITIES.filter((one) => hello.capabilities.includes(one));
    clients.attach(clientId, device, capabilities);
  }

  function take(link: Link, message: Exclude<ClientMessage, Hello>): void {
    if (message.type === 'subscribe') link.channels.add(message.channel);
    else if (message.type === 'invoke') void answer(link, message);
    else hear(link, message);
  }

  /** Nobody waits for an answer. An error that left the listener of a socket would end all reading from it. */
  function hear(link: Link, { channel, args }: Send): void {
    const { caller } = link;
    try {
      if (!channel.startsWith(DESKTOP_ONLY)) messages.deliver(caller, channel, args);
      else if (isDesktop(link)) takeFromDesktop(caller.clientId, channel, args);
    } catch (error) {
      console.error(`[client] the message "${channel}" failed: ${messageOf(error)}`);
    }
  }

  async function answer(link: Link, { id, channel, args }: Invoke): Promise<void> {
    try {
      const hasCome = channel === IPC.terminal.write && hasComeBefore(link, id);
      const result = hasCome || (await ask(link, channel, args));
      send(link, { type: 'response', id, result });
    } catch (error) {
      const text = messageOf(error) || `"${channel}" failed.`;
      send(link, { type: 'response', id, error: text });
    }
  }

  /** Keys are sent again after a lost connection, whether they had arrived or not. */
  function hasComeBefore(link: Link, id: string): boolean {
    const name = isDesktop(link) && link.greeted?.link;
    if (!name) return false;
    const number = Number(id.replace(/^\D+/, ''));
    if (number <= (lastTyped.get(name) ?? 0)) return true;
    lastTyped.set(name, number);
    return false;
  }

  function ask(link: Link, channel: string, args: readonly unknown[]): unknown {
    const { caller } = link;
    if (!channel.startsWith(DESKTOP_ONLY)) return router.invoke(caller, channel, args);
    if (isDesktop(link)) return takeFromDesktop(caller.clientId, channel, args);
    throw new Error(`"${channel}" is only for the desktop app.`);
  }

  function deliver({ channel, args, target }: HostEvent): void {
    // An event for many is written once.
    let text: Buffer | undefined;
    for (const link of target ? [links.get(target)] : links.values()) {
      if (!link || !(link.channels.has('*') || link.channels.has(channel))) continue;
      if (refusalOf(link.caller, channel)) continue;
      text ??= encode({ type: 'event', channel, args });
      sendText(link, text);
    }
  }

  /** A ping travels behind all that was sent before it, and comes back when the client has read so far. */
  function taken(clientId: string): Promise<void> | undefined {
    const link = links.get(clientId);
    if (link?.socket.readyState !== link?.socket.OPEN) return undefined;
    return new Promise((resolve) => {
      link?.marks.push(resolve);
      link?.socket.ping(String(link.marksRead + link.marks.length));
    });
  }
  // As long as the service lives; without a client it costs nothing.
  events.subscribe(deliver, taken);

  /** To one client, whatever it subscribed to. */
  function tell(clientId: string, channel: string, ...args: readonly unknown[]): void {
    const link = links.get(clientId);
    if (link) send(link, { type: 'event', channel, args });
  }

  function closeAll(): void {
    for (const { socket } of links.values()) socket.close(1001, 'The host stops');
  }

  return { serve, serveWindow, tell, closeAll };
}

const isDesktop = ({ caller, greeted }: Link) =>
  caller.kind === 'window' && greeted?.client.kind === 'desktop';

const encode = (message: HostMessage) => Buffer.from(JSON.stringify(message));
const send = (link: Link, message: HostMessage) => sendText(link, encode(message));

function sendText(link: Link, text: Buffer): void {
  const { socket } = link;
  if (socket.readyState !== socket.OPEN) return;
  const now = performance.now();
  if (socket.bufferedAmount === 0) link.readAt = now;
  // If it lives after all, it comes back and asks anew.
  const isGone = socket.bufferedAmount > MOST_WAITING_BYTES && now - link.readAt > GONE_MS;
  if (isGone) socket.terminate();
  else socket.send(text, { binary: false });
}

const isText = (value: unknown) => typeof value === 'string';

/** Undefined for whatever is no message of a client. */
function readMessage(text: string): ClientMessage | undefined {
  try {
    const message = JSON.parse(text);
    const args = message.args ?? [];
    return isMessage({ ...message, args }) ? { ...message, args } : undefined;
  } catch {
    return undefined;
  }
}

// biome-ignore lint/suspicious/noExplicitAny: it is whatever the other side sent.
function isMessage({ type, id, channel, client, capabilities, args }: any): boolean {
  switch (type) {
    case 'hello':
      return isText(client?.kind) && Array.isArray(capabilities) && capabilities.every(isText);
    case 'subscribe':
      return isText(channel);
    case 'invoke':
      return isText(id) && isText(channel) && Array.isArray(args);
    case 'send':
      return isText(channel) && Array.isArray(args);
    default:
      return false;
  }
}
