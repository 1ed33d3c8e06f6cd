import { type HostBus, type HostEvent, type RequestContext, refusalOf } from '@brenvik/host-core';
import {
  type ClientMessage,
  type Hello,
  type HostMessage,
  type Invoke,
  PROTOCOL_VERSION,
  type Send,
  WHEN_IDLE,
} from '@brenvik/remote-protocol';
import { EncodedAnswer, IPC, messageOf } from '@brenvik/shared-types';
import type { WebSocket } from 'ws';

/** One connection, and what the client has told about itself. */
interface Link {
  readonly socket: WebSocket;
  readonly caller: RequestContext;
  greeted?: Hello;
  /** "*" stands for every channel. */
  readonly channels: Set<string>;
  /** Each of these is called, by its number, when the client has read everything that was sent before it. */
  readonly marks: Map<number, () => void>;
  lastMark: number;
  /** When the client last read something, or had nothing left to read. */
  readAt: number;
}

/** A client that has read nothing for this long, while this much is waiting for it, is disconnected. */
const GONE_MS = 30_000;
const MOST_WAITING_BYTES = 64 * 1024 * 1024;
const GREETING_MS = 10_000;
const DESKTOP_ONLY = 'desktopHost:';
/** What the host may ask of a paired device. The clipboard, the trash and the like are those of this computer. */
const REMOTE_CAPABILITIES: readonly string[] = ['ui'];

/** Handles the "desktopHost:" channels, on which the desktop process itself speaks to the host. */
type TakeFromDesktop = (clientId: string, channel: string, args: readonly unknown[]) => unknown;

/** Each window, browser or device has one connection and is one client of the host. */
export function startClientLinks(
  { router, events, clients, messages }: HostBus,
  takeFromDesktop: TakeFromDesktop,
) {
  const links = new Map<string, Link>();
  /** The number of the last keys that each window or device has sent, by the name of its link. */
  const lastTyped = new Map<string, number>();
  let lastNumber = 0;

  /** A window of this computer. Each of its connections is a new client. */
  function serveWindow(socket: WebSocket): void {
    lastNumber += 1;
    serve(socket, { clientId: `window:${lastNumber}`, kind: 'window', userId: null });
  }

  function serve(socket: WebSocket, caller: RequestContext): void {
    const { clientId } = caller;
    // A device keeps its id when it connects again, and its old connection may not have closed yet.
    const before = links.get(clientId);
    if (before) {
      forget(before);
      before.socket.terminate();
    }
    const link: Link = {
      socket,
      caller,
      channels: new Set(),
      marks: new Map(),
      lastMark: 0,
      readAt: performance.now(),
    };
    links.set(clientId, link);
    const timeout = setTimeout(() => socket.close(1002, 'No greeting came'), GREETING_MS);
    socket.on('close', () => {
      clearTimeout(timeout);
      forget(link);
      for (const read of link.marks.values()) read();
      link.marks.clear();
    });
    socket.on('pong', (data) => {
      link.readAt = performance.now();
      const answered = Number.parseInt(String(data), 10);
      for (const [mark, read] of link.marks) {
        // A browser may answer only the latest ping. The desktop process answers each, and some of them later.
        if (mark !== answered && (mark > answered || isDesktop(link))) continue;
        link.marks.delete(mark);
        read();
      }
    });
    socket.on('message', (data, isBinary) => {
      const message = isBinary ? undefined : readMessage(String(data));
      if (!message) return socket.close(1007, 'Only messages in JSON are understood here');
      if (message.type === 'hello') {
        clearTimeout(timeout);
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
    const { clientId, kind, guest } = link.caller;
    // The host asks nothing of a guest, and nobody sees one among the user's devices.
    if (guest) {
      clients.attach(clientId, 'guest', []);
      return;
    }
    if (kind === 'window') {
      clients.attach(clientId, isDesktop(link) ? kind : hello.client.kind, hello.capabilities);
      return;
    }
    const device = ['phone', 'web'].find((known) => known === hello.client.kind) ?? kind;
    const capabilities = REMOTE_CAPABILITIES.filter((one) => hello.capabilities.includes(one));
    clients.attach(clientId, device, capabilities);
  }

  function take(link: Link, message: Exclude<ClientMessage, Hello>): void {
    if (message.type === 'subscribe') {
      link.channels.add(message.channel);
      clients.hears(link.caller.clientId);
    } else if (message.type === 'invoke') void answer(link, message);
    else hear(link, message);
  }

  /** There is no answer to report a failure with. An error thrown here would end all reading from the socket. */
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
      if (result instanceof EncodedAnswer) {
        const head = `{"type":"response","id":${JSON.stringify(id)},"result":`;
        sendText(link, Buffer.from(head), ...result.parts, Buffer.from('}'));
      } else send(link, { type: 'response', id, result });
    } catch (error) {
      const text = messageOf(error) || `"${channel}" failed.`;
      send(link, { type: 'response', id, error: text });
    }
  }

  /** After a lost connection, a client sends unanswered keys again, even those that had arrived. */
  function hasComeBefore({ caller, greeted }: Link, id: string): boolean {
    if (!greeted?.link) return false;
    // A device keeps its id, and a window gets a new one with each connection.
    const name = `${caller.kind === 'remote' ? caller.clientId : ''} ${greeted.link}`;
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
    // An event for several clients is encoded once.
    let text: Buffer | undefined;
    for (const link of target ? [links.get(target)] : links.values()) {
      if (!link || !(link.channels.has('*') || link.channels.has(channel))) continue;
      if (refusalOf(link.caller, channel)) continue;
      text ??= encode({ type: 'event', channel, args });
      sendText(link, text);
    }
  }

  /** Resolves when the client has read everything that was sent to it so far: it answers a ping only after that. */
  function taken(clientId: string, whenIdle: boolean): Promise<void> | undefined {
    const link = links.get(clientId);
    if (link?.socket.readyState !== link?.socket.OPEN) return undefined;
    return new Promise((resolve) => {
      if (!link) return resolve();
      link.lastMark += 1;
      link.marks.set(link.lastMark, resolve);
      link.socket.ping(`${link.lastMark}${whenIdle ? WHEN_IDLE : ''}`);
    });
  }
  // This subscription lasts as long as the service. Without a client it costs nothing.
  events.subscribe(deliver, taken);

  /** Sends an event to one client, even if it has not subscribed to the channel. */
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

/** One message, which can have several parts. */
function sendText(link: Link, ...parts: readonly Uint8Array[]): void {
  const { socket } = link;
  if (socket.readyState !== socket.OPEN) return;
  const now = performance.now();
  if (socket.bufferedAmount === 0) link.readAt = now;
  // A client that is still alive connects again and reads everything anew.
  const isGone = socket.bufferedAmount > MOST_WAITING_BYTES && now - link.readAt > GONE_MS;
  if (isGone) socket.terminate();
  else {
    for (const [index, part] of parts.entries()) {
      socket.send(part, { binary: false, fin: index === parts.length - 1 });
    }
  }
}

const isText = (value: unknown) => typeof value === 'string';

/** Undefined when the text is not a valid message. */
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
