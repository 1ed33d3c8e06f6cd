import { randomUUID } from 'node:crypto';
import { WINDOW_CAPABILITIES } from '@brenvik/host-core';
import {
  type ClientMessage,
  PROTOCOL_VERSION,
  requestTimeoutMs,
  WHEN_IDLE,
} from '@brenvik/remote-protocol';
import {
  EncodedAnswer,
  type Fields,
  fieldsOf,
  IPC,
  messageOf,
  type VoiceState,
} from '@brenvik/shared-types';
import WebSocket from 'ws';
import {
  HANDSHAKE_MS,
  RECONNECT_MAX_MS,
  RECONNECT_MIN_MS,
  readRecord,
  type ServiceAddress,
} from './hostClient';
import { PendingCalls } from './pendingCalls';

/** Longer than the service and the host take to start, so that early requests are answered. */
export const READY_TIMEOUT_MS = 45_000;
const MAX_QUEUED = 200;
const LONG_BYTES = 64 * 1024;

/** The host ends the call of a window that it has lost. */
const CALL_LOST: VoiceState = {
  ...{ active: false, phase: 'idle' },
  error: "The call has ended, because the connection to Brenvik's background service was lost.",
};

const SHELL_GONE = 'The shell for which this was typed has ended';

/** The host has moved into this process, so the caller must ask it here. Pages never get this error. */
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

export interface LinkOptions {
  readonly service: Pick<ServiceAddress, 'getToken' | 'health'>;
  /** The port of the host, or undefined until the service has reported it. */
  readonly hostPort: () => number | undefined;
  readonly hasFallenBack: () => boolean;
  readonly runService: (name: string, args: readonly unknown[]) => Promise<unknown>;
  readonly version: string;
}

/** Messages that report a state. The host needs the last one of each again after a new connection. */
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
  /** What the page has reported or asked for once, and the host forgets when the connection ends. */
  private readonly lastWords = new Map<string, readonly unknown[]>();
  private readonly watchedFolders = new Set<unknown>();
  private isCallActive = false;
  /** Keys that the host has not confirmed. After a lost connection they are sent again, and it takes each once. */
  private readonly typed = new Map<string, ClientMessage>();
  private readonly id = randomUUID();
  /** Each service has a token of its own, and its own shells. */
  private serviceToken: string | undefined;

  constructor(
    private readonly window: LinkedWindow,
    readonly isEditor: boolean,
    private readonly options: LinkOptions,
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

  /** Sends a message without an answer. While the connection is down, a limited number waits and the rest is dropped. */
  send(channel: string, args: readonly unknown[]): void {
    const isLasting = LASTING.has(channel);
    if (isLasting) this.lastWords.set(channel, args);
    if (this.isUp) this.write({ type: 'send', channel, args });
    else if (!isLasting && !this.isClosed && this.queued.length < MAX_QUEUED) {
      this.queued.push({ channel, args });
    }
  }

  /** Connects again, because the host has another port. */
  retarget(): void {
    if (this.socket) this.socket.terminate();
    else void this.connect();
  }

  /** Connects without waiting for the next attempt, because the host is up. */
  connectNow(): void {
    if (!this.socket) void this.connect();
  }

  close(): void {
    this.isClosed = true;
    this.queued = [];
    this.socket?.close();
    this.wake();
  }

  /** Tells the host whether the user sees this window, so that it can decide about notifications. */
  reportPresence(): void {
    if (!this.isEditor || !this.window.isOpen) return;
    const { isFocused: focused, isVisible: visible } = this.window;
    this.invoke(IPC.clients.setPresence, [{ focused, visible }]).catch(() => {
      // The next change or the next connection reports it again.
    });
  }

  private async connect(): Promise<void> {
    if (this.isClosed || this.socket || this.isConnecting || !this.options.hostPort()) return;
    this.isConnecting = true;
    // Another program may have taken the port, and must not get the token.
    const isOurs = (await this.options.service.health()) !== null;
    this.isConnecting = false;
    if (this.isClosed) return;
    if (!isOurs) {
      this.connectLater();
      return;
    }
    const token = this.options.service.getToken();
    const headers = { Authorization: `Bearer ${token}` };
    const address = `ws://127.0.0.1:${this.options.hostPort()}/client`;
    const socket = new WebSocket(address, {
      headers,
      handshakeTimeout: HANDSHAKE_MS,
      autoPong: false,
    });
    this.socket = socket;
    socket.on('open', () => this.opened(token));
    socket.on('message', (data, isBinary) => {
      if (!isBinary && !this.passOn(data as Buffer)) this.hear(readRecord(String(data)));
    });
    // The host asks how far the page has read its messages.
    socket.on('ping', (mark) => {
      const whenIdle = String(mark).endsWith(WHEN_IDLE);
      void this.window.hasHandled(whenIdle).then(() => socket.pong(mark));
    });
    socket.on('error', () => {});
    socket.on('close', () => this.lost());
  }

  private opened(token: string): void {
    this.delayMs = RECONNECT_MIN_MS;
    if (token !== this.serviceToken) this.dropTyped();
    const isBack = this.serviceToken !== undefined;
    this.serviceToken = token;
    this.write({
      type: 'hello',
      protocolVersion: PROTOCOL_VERSION,
      client: { kind: 'desktop', version: this.options.version },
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
    if (isBack) void this.tellChats();
    // An answer of the assistant may have ended, too.
    if (isBack && this.window.isOpen)
      this.window.send(IPC.assistant.chatEvent, { kind: 'history' });
  }

  /** Keys for a shell that has ended must not reach the new one. */
  private dropTyped(): void {
    for (const id of this.typed.keys()) this.pending.fail(id, SHELL_GONE);
    this.typed.clear();
  }

  /** Turns may have ended since the connection was lost, or together with the service. */
  private async tellChats(): Promise<void> {
    const ask = (channel: string) => this.invoke(channel, []).catch(() => undefined);
    const active = await ask(IPC.chatRuntime.activeChats);
    if (active && this.window.isOpen) this.window.send(IPC.chatRuntime.changed, active);
    const ended = await ask(IPC.chatRuntime.pending);
    for (const id of Array.isArray(ended) ? ended : []) {
      if (this.window.isOpen) this.window.send(IPC.chatRuntime.finished, id);
    }
  }

  private async watchAgain(folder: unknown): Promise<void> {
    // If the folder cannot be watched, its page or the next connection asks again.
    await this.invoke(IPC.watcher.start, [folder]).catch(() => {});
    // The page has missed the changes since the connection was lost.
    if (this.window.isOpen) this.window.send(IPC.watcher.filesChanged, folder);
  }

  private lost(): void {
    this.socket = undefined;
    this.isUp = false;
    const kept = this.isClosed ? undefined : this.typed;
    // The microphone must not stay open until the host is back.
    if (this.isCallActive && this.window.isOpen)
      this.window.send(IPC.assistant.voiceState, CALL_LOST);
    this.isCallActive = false;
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
  private readonly hasMoved = () => this.isClosed || this.options.hasFallenBack();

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

  /** A long answer is for the page, and is not read here. */
  private passOn(data: Buffer): boolean {
    if (data.length < LONG_BYTES) return false;
    const start = data.toString('latin1', 0, 100);
    const [head, id = ''] = /^{"type":"response","id":"(w\d+)","result":/.exec(start) ?? [];
    if (head) this.pending.answer(id, new EncodedAnswer([data.subarray(head.length, -1)]));
    return head !== undefined;
  }

  private hear(message: Fields): void {
    const { type, id, channel, args, result, error } = message;
    if (type === 'response' && typeof id === 'string') {
      if (typeof error === 'string' && error) this.pending.fail(id, error);
      else this.pending.answer(id, result);
    } else if (type === 'event' && typeof channel === 'string') {
      const list = Array.isArray(args) ? args : [];
      if (channel === IPC.assistant.voiceState)
        this.isCallActive = fieldsOf(list[0]).active === true;
      if (channel === IPC.desktopHost.service) void this.serve(list[0]);
      else if (this.window.isOpen) this.window.send(channel, ...list);
    }
  }

  /** Runs a service of the desktop for the host. */
  private async serve(request: unknown): Promise<void> {
    const { id, name, args } = fieldsOf(request);
    if (typeof id !== 'string' || typeof name !== 'string') return;
    const answer = await this.options.runService(name, Array.isArray(args) ? args : []).then(
      (value) => ({ value }),
      (error) => ({ error: messageOf(error) }),
    );
    // If the host has ended, it does not need the answer.
    await this.invoke(IPC.desktopHost.serviceResult, [id, answer]).catch(() => {});
  }
}
