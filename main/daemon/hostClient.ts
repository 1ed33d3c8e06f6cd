import { type ControlCall, SESSION_DATA } from '@brenvik/remote-protocol';
import { type Fields, fieldsOf, type Stop } from '@brenvik/shared-types';
import WebSocket from 'ws';
import { daemonManager } from './daemonManager';
import { PendingCalls } from './pendingCalls';

/** Finds and verifies the background service. Asked at every attempt to connect. */
export interface ServiceAddress {
  getPort(): number;
  getToken(): string;
  /** Null if the service of this state directory does not answer. Then no token is sent. */
  health(): Promise<object | null>;
}

type Listener = (payload?: unknown) => void;

export const RECONNECT_MIN_MS = 250;
export const RECONNECT_MAX_MS = 5_000;
export const HANDSHAKE_MS = 10_000;
const INVOKE_TIMEOUT_MS = 15_000;
const CONNECT_TIMEOUT_MS = 3_000;
export const PING_MS = 10_000;
/** A service that is only busy must not be taken for one that hangs, because ending it ends its shells. */
const MISSED_BY_HANGING = 3;

/**
 * The control connection of this process to the background service. It connects again by itself. A listener for
 * "connect" can repeat what the service must know.
 */
export class HostClient {
  private socket: WebSocket | undefined;
  /** The attempt under way, from its start until its socket closes. */
  private attempt: object | undefined;
  private isWanted = false;
  private nextId = 1;
  private readonly pending = new PendingCalls<number>();
  private reconnect: NodeJS.Timeout | undefined;
  private reconnectDelayMs = RECONNECT_MIN_MS;
  private readonly listeners = new Map<string, Set<Listener>>();

  constructor(private readonly service: ServiceAddress) {}

  start(): void {
    if (this.isWanted) return;
    this.isWanted = true;
    void this.open();
  }

  stop(): void {
    this.isWanted = false;
    this.attempt = undefined;
    clearTimeout(this.reconnect);
    this.reconnect = undefined;
    this.socket?.close();
    this.socket = undefined;
    this.pending.failAll('HostClient stopped');
  }

  /** Connects without waiting for the next attempt, because the service is up. */
  connectNow(): void {
    if (!this.reconnect) return;
    clearTimeout(this.reconnect);
    this.reconnect = undefined;
    void this.open();
  }

  isConnected(): boolean {
    return this.socket?.readyState === WebSocket.OPEN;
  }

  invoke(channel: string, ...args: readonly unknown[]): Promise<unknown> {
    return this.invokeTimed(channel, INVOKE_TIMEOUT_MS, ...args);
  }

  async invokeTimed(
    channel: string,
    deadlineMs: number,
    ...args: readonly unknown[]
  ): Promise<unknown> {
    const { socket } = this;
    if (!socket || !this.isConnected()) throw new Error('Daemon host channel not connected');
    const id = this.nextId;
    this.nextId += 1;
    const call: ControlCall = { type: 'invoke', id, channel, args };
    const lateText = `Daemon invoke timeout: ${channel}`;
    const send = () => socket.send(JSON.stringify(call));
    return await this.pending.start(id, deadlineMs, lateText, send);
  }

  async waitForConnect(deadlineMs = CONNECT_TIMEOUT_MS): Promise<boolean> {
    if (this.isConnected()) return true;
    return await new Promise((answer) => {
      const end = (connected: boolean) => {
        clearTimeout(deadline);
        stop();
        answer(connected);
      };
      const deadline = setTimeout(() => end(false), deadlineMs);
      const stop = this.on('connect', () => end(true));
    });
  }

  /** "connect", "disconnect", or the name of an event of the service. */
  on(name: string, listener: Listener): Stop {
    const known = this.listeners.get(name) ?? new Set();
    this.listeners.set(name, known.add(listener));
    return () => known.delete(listener);
  }

  once(name: string, listener: Listener): Stop {
    const stop = this.on(name, (payload) => {
      stop();
      listener(payload);
    });
    return stop;
  }

  private emit(name: string, payload?: unknown): void {
    for (const listener of [...(this.listeners.get(name) ?? [])]) listener(payload);
  }

  private async open(): Promise<void> {
    if (this.attempt || !this.isWanted) return;
    const attempt = {};
    this.attempt = attempt;
    const isOurs = this.service.getToken() !== '' && (await this.service.health()) !== null;
    if (this.attempt !== attempt) return;
    const socket = isOurs && this.connect();
    if (socket) this.listen(socket);
    else this.retry();
  }

  private connect(): WebSocket | undefined {
    // Read after the check, because a new service writes a new port and token.
    const address = `ws://127.0.0.1:${this.service.getPort()}/host`;
    const headers = { Authorization: `Bearer ${this.service.getToken()}` };
    try {
      return new WebSocket(address, { headers, handshakeTimeout: HANDSHAKE_MS });
    } catch {
      return undefined;
    }
  }

  private listen(socket: WebSocket): void {
    this.socket = socket;
    let stopPings = () => {};
    socket.on('open', () => {
      this.reconnectDelayMs = RECONNECT_MIN_MS;
      stopPings = dropWhenSilent(socket);
      this.emit('connect');
    });
    socket.on('message', (data, isBinary) => {
      if (isBinary) this.takeFrame(data as Buffer);
      else this.takeText(String(data));
    });
    // "close" follows every error and is handled below.
    socket.on('error', () => {});
    socket.on('close', () => {
      stopPings();
      const isCurrent = this.socket === socket;
      if (isCurrent) {
        this.socket = undefined;
        this.pending.failAll('Daemon host channel closed');
      }
      this.emit('disconnect');
      if (isCurrent) this.retry();
    });
  }

  private retry(): void {
    this.attempt = undefined;
    if (!this.isWanted || this.reconnect) return;
    this.reconnect = setTimeout(() => {
      this.reconnect = undefined;
      void this.open();
    }, this.reconnectDelayMs);
    this.reconnectDelayMs = Math.min(this.reconnectDelayMs * 2, RECONNECT_MAX_MS);
  }

  private takeText(text: string): void {
    const { type, id, ok, result, error, channel, payload } = readRecord(text);
    if (type === 'response' && typeof id === 'number') {
      if (ok === true) this.pending.answer(id, result);
      else
        this.pending.fail(id, typeof error === 'string' && error ? error : 'Daemon invoke failed');
    } else if (type === 'event' && typeof channel === 'string') {
      this.emit(channel, payload);
    }
  }

  private takeFrame(bytes: Buffer): void {
    const frame = readSessionFrame(bytes);
    if (frame) this.emit(frame.channel, { sessionId: frame.sessionId, data: frame.data });
  }
}

export const hostClient = new HostClient(daemonManager);

/** The connection to a service that hangs stays open, so it has to be cut here for the service to be replaced. */
function dropWhenSilent(socket: WebSocket): Stop {
  let missed = 0;
  socket.on('pong', () => {
    missed = 0;
  });
  const timer = setInterval(() => {
    if (missed === MISSED_BY_HANGING) {
      console.warn('[daemon] the background service does not answer any more');
      socket.terminate();
      return;
    }
    missed += 1;
    socket.ping();
  }, PING_MS);
  timer.unref();
  return () => clearInterval(timer);
}

/** Parses a JSON object. Anything else gives an empty record. */
export function readRecord(text: string): Fields {
  try {
    return fieldsOf(JSON.parse(text));
  } catch {
    return {};
  }
}

/** Reads the bytes of a session: the kind, channel and session id with their lengths, and the data. */
export function readSessionFrame(bytes: Buffer) {
  if (bytes[0] !== SESSION_DATA) return undefined;
  const channel = readName(bytes, 1);
  const session = channel && readName(bytes, channel.end);
  if (!session) return undefined;
  return { channel: channel.name, sessionId: session.name, data: bytes.subarray(session.end) };
}

function readName(bytes: Buffer, start: number) {
  if (start + 4 > bytes.length) return undefined;
  const end = start + 4 + bytes.readUInt32BE(start);
  return end > bytes.length ? undefined : { name: bytes.toString('utf8', start + 4, end), end };
}
