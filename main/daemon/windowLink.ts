import { randomUUID } from 'node:crypto';
import { WINDOW_CAPABILITIES } from '@brenvik/host-core';
import { type ClientMessage, PROTOCOL_VERSION, requestTimeoutMs } from '@brenvik/remote-protocol';
import { type Fields, fieldsOf, IPC, messageOf } from '@brenvik/shared-types';
import WebSocket from 'ws';
import {
  HANDSHAKE_MS,
  RECONNECT_MAX_MS,
  RECONNECT_MIN_MS,
  readRecord,
  type ServiceAddress,
} from './hostClient';
import { PendingCalls } from './pendingCalls';

/** Longer than the whole start of service and host: whoever asked early is answered by the host that comes. */
export const READY_TIMEOUT_MS = 45_000;
const MAX_QUEUED = 200;

const SHELL_GONE = 'The shell for which this was typed has ended';

/** The host moved into this process while a request waited: the caller answers it here. No page sees this. */
export class MovedToApp extends Error {
  constructor() {
    super('The host runs in the app now');
  }
}

/** What a link needs of its window. */
export interface LinkedWindow {
  readonly isFocused: boolean;
  readonly isVisible: boolean;
  readonly isOpen: boolean;
  hasHandled(whenIdle: boolean): Promise<boolean>;
  send(channel: string, ...args: unknown[]): void;
}

export interface LinkRoad {
  readonly service: Pick<ServiceAddress, 'getToken' | 'health'>;
  /** The port of the host's endpoint, as soon as the service has told it. */
  readonly hostPort: () => number | undefined;
  readonly hasFallenBack: () => boolean;
  readonly runService: (name: string, args: readonly unknown[]) => Promise<unknown>;
  readonly version: string;
}

/** Said when it changes, and the host goes by the last word of each. */
const LASTING: ReadonlySet<string> = new Set([
  IPC.chatRuntime.visible,
  IPC.assistant.terminalTitles,
  IPC.desktopHost.focusedCapabilities,
]);

/** One window's own connection to the host in the background service. */
export class WindowLink {
  private socket: WebSocket | undefined;
  private isConnecting = false;
  private isUp = false;
  private isClosed = false;
  private sequence = 0;
  private delayMs = RECONNECT_MIN_MS;
  private readonly pending = new PendingCalls<string>();
  private readonly waiting = new Set<() => void>();
  private queued: { channel: string; args: readonly unknown[] }[] = [];
  /** What the host forgets with the connection, and the page says or asks only once. */
  private readonly lastWords = new Map<string, readonly unknown[]>();
  private readonly watchedFolders = new Set<unknown>();
  /** Keys that the host has not confirmed. After a lost connection they are sent again, and it takes each once. */
  private readonly typed = new Map<string, ClientMessage>();
  private readonly id = randomUUID();
  /** Each service has a token of its own, and its own shells. */
  private serviceToken: string | undefined;

  constructor(
    private readonly window: LinkedWindow,
    readonly isEditor: boolean,
    private readonly road: LinkRoad,
  ) {
    void this.connect();
  }

  async invoke(channel: string, args: readonly unknown[]): Promise<unknown> {
    const { serviceToken } = this;
    await this.ready();
    const isTyped = channel === IPC.terminal.write;
    if (isTyped && serviceToken && serviceToken !== this.serviceToken) throw new Error(SHELL_GONE);
    if (channel === IPC.watcher.start) this.watchedFolders.add(args[0]);
    if (channel === IPC.watcher.stop) this.watchedFolders.delete(args[0]);
    this.sequence += 1;
    const id = `w${this.sequence}`;
    const lateText = `Request timeout for channel "${channel}"`;
    const message: ClientMessage = { id, type: 'invoke', channel, args };
    if (isTyped) this.typed.set(id, message);
    const answer = this.pending.start(id, requestTimeoutMs(channel), lateText, () =>
      this.write(message),
    );
    return await answer.finally(() => this.typed.delete(id));
  }

  /** Nobody waits for these: what is too much while the link is down is lost rather than late. */
  send(channel: string, args: readonly unknown[]): void {
    const isLasting = LASTING.has(channel);
    if (isLasting) this.lastWords.set(channel, args);
    if (this.isUp) this.write({ type: 'send', channel, args });
    else if (!isLasting && !this.isClosed && this.queued.length < MAX_QUEUED) {
      this.queued.push({ channel, args });
    }
  }

  /** The host has another port now. */
  retarget(): void {
    if (this.socket) this.socket.terminate();
    else void this.connect();
  }

  /** The host is up again: the next attempt need not wait its turn. */
  connectNow(): void {
    if (!this.socket) void this.connect();
  }

  close(): void {
    this.isClosed = true;
    this.queued = [];
    this.socket?.close();
    this.wake();
  }

  /** Where the user's attention is, for the host to decide what is worth a notice. */
  reportPresence(): void {
    if (!this.isEditor || !this.window.isOpen) return;
    const { isFocused: focused, isVisible: visible } = this.window;
    this.invoke(IPC.clients.setPresence, [{ focused, visible }]).catch(() => {
      // The next one comes with the next change, or when the link is back.
    });
  }

  private async connect(): Promise<void> {
    if (this.isClosed || this.socket || this.isConnecting || !this.road.hostPort()) return;
    this.isConnecting = true;
    // The token goes to our own service, never to whatever took over its port.
    const isOurs = (await this.road.service.health()) !== null;
    this.isConnecting = false;
    if (this.isClosed) return;
    if (!isOurs) {
      this.connectLater();
      return;
    }
    const token = this.road.service.getToken();
    const headers = { Authorization: `Bearer ${token}` };
    const address = `ws://127.0.0.1:${this.road.hostPort()}/client`;
    const socket = new WebSocket(address, {
      headers,
      handshakeTimeout: HANDSHAKE_MS,
      autoPong: false,
    });
    this.socket = socket;
    socket.on('open', () => this.opened(token));
    socket.on('message', (data, isBinary) => {
      if (!isBinary) this.hear(readRecord(String(data)));
    });
    // The host asks how far its messages have been read, and that is the page's to say.
    socket.on('ping', (mark) => void this.window.hasHandled(true).then(() => socket.pong(mark)));
    socket.on('error', () => {});
    socket.on('close', () => this.lost());
  }

  private opened(token: string): void {
    this.delayMs = RECONNECT_MIN_MS;
    if (token !== this.serviceToken) this.dropTyped();
    this.serviceToken = token;
    this.write({
      type: 'hello',
      protocolVersion: PROTOCOL_VERSION,
      client: { kind: 'desktop', version: this.road.version },
      capabilities: this.isEditor ? WINDOW_CAPABILITIES : [],
      link: this.id,
    });
    this.write({ type: 'subscribe', channel: '*' });
    this.isUp = true;
    for (const message of this.typed.values()) this.write(message);
    for (const [channel, args] of this.lastWords) this.write({ type: 'send', channel, args });
    for (const folder of this.watchedFolders) void this.watchAgain(folder);
    for (const { channel, args } of this.queued) this.write({ type: 'send', channel, args });
    this.queued = [];
    this.wake();
    this.reportPresence();
  }

  /** What was typed for a shell that has ended is no input for the one in its place. */
  private dropTyped(): void {
    for (const id of this.typed.keys()) this.pending.fail(id, SHELL_GONE);
    this.typed.clear();
  }

  private async watchAgain(folder: unknown): Promise<void> {
    // A folder that cannot be watched is asked for again by its page, or with the next connection.
    await this.invoke(IPC.watcher.start, [folder]).catch(() => {});
    // Nobody was there to tell what changed meanwhile.
    if (this.window.isOpen) this.window.send(IPC.watcher.filesChanged, folder);
  }

  private lost(): void {
    this.socket = undefined;
    this.isUp = false;
    const kept = this.isClosed ? undefined : this.typed;
    this.pending.failAll("The connection to Brenvik's background service was lost", kept);
    if (!this.isClosed) this.connectLater();
  }

  private connectLater(): void {
    setTimeout(() => void this.connect(), this.delayMs).unref();
    this.delayMs = Math.min(this.delayMs * 2, RECONNECT_MAX_MS);
  }

  private async ready(): Promise<void> {
    if (this.isUp) return;
    if (!this.hasMoved()) await this.untilWoken();
    if (this.hasMoved()) throw new MovedToApp();
  }
  private readonly hasMoved = () => this.isClosed || this.road.hasFallenBack();

  private untilWoken(): Promise<void> {
    return new Promise((resolve, reject) => {
      const woken = () => {
        clearTimeout(patience);
        this.waiting.delete(woken);
        resolve();
      };
      const patience = setTimeout(() => {
        this.waiting.delete(woken);
        reject(new Error("Brenvik's background service is not answering"));
      }, READY_TIMEOUT_MS);
      this.waiting.add(woken);
    });
  }

  private wake(): void {
    for (const woken of [...this.waiting]) woken();
  }

  private write(message: ClientMessage): void {
    this.socket?.send(JSON.stringify(message));
  }

  private hear(message: Fields): void {
    const { type, id, channel, args, result, error } = message;
    if (type === 'response' && typeof id === 'string') {
      if (typeof error === 'string' && error) this.pending.fail(id, error);
      else this.pending.answer(id, result);
    } else if (type === 'event' && typeof channel === 'string') {
      const list = Array.isArray(args) ? args : [];
      if (channel === IPC.desktopHost.service) void this.serve(list[0]);
      else if (this.window.isOpen) this.window.send(channel, ...list);
    }
  }

  /** The host asks for what only the desktop can do. */
  private async serve(request: unknown): Promise<void> {
    const { id, name, args } = fieldsOf(request);
    if (typeof id !== 'string' || typeof name !== 'string') return;
    const answer = await this.road.runService(name, Array.isArray(args) ? args : []).then(
      (value) => ({ value }),
      (error) => ({ error: messageOf(error) }),
    );
    // A host that is gone has no use for the answer.
    await this.invoke(IPC.desktopHost.serviceResult, [id, answer]).catch(() => {});
  }
}
