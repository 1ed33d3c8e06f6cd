import { newKeys, publicText } from '@brenvik/remote-protocol/sealing';
import {
  type ComputerMessage,
  GATEWAY,
  type GatewayMessage,
  TUNNEL_VERSION,
  type TunnelTerms,
} from '@brenvik/remote-protocol/tunnel';
import {
  messageOf,
  type PortAccessPolicy,
  type RemoteVisibility,
  type TunnelStatusInfo,
} from '@brenvik/shared-types';
import { WebSocket } from 'ws';
import type { Conversation } from './conversation';
import { type Owner, ownerAt } from './owner';
import { normalizePortAccess } from './portAccess';
import { serveDevice } from './serveDevice';
import { servePort } from './servePort';

export interface TunnelOptions {
  /** The background service of this computer. */
  readonly localPort: number;
  readonly daemonToken: string;
  /** The credential of this computer. */
  readonly authToken: string;
  readonly visibility: RemoteVisibility;
  readonly portAccess: PortAccessPolicy;
  readonly hostId: string;
  readonly hostName: string;
  readonly hostKind: string;
  /** "wss://gateway.example" */
  readonly gatewayUrl: string;
  /** The account service, which knows the owner's devices. Without it, only guests can come in. */
  readonly accountUrl?: string;
  readonly onStatusChange: (info: TunnelStatusInfo) => void;
}

const FIRST_RETRY_MS = 250;
const LAST_RETRY_MS = 15_000;
const HANDSHAKE_MS = 10_000;
/** A line can end without a word. The gateway answers a ping at each look. */
const LOOK_MS = 3_000;
const SILENT_MS = 10_000;
/** A gateway that asks for more connections at once gets none. Devices and browsers do not take each other's. */
const MOST_VISITS = 250;
/** They cannot take the places of the owner's devices. */
const MOST_GUESTS = 20;

/** Trying again with the same credential would not help. */
class TunnelRefused extends Error {
  override readonly name = 'TunnelRefused';
}

/** Anything but exactly "public" is private. */
const visibilityOf = (value: unknown): RemoteVisibility =>
  value === 'public' ? 'public' : 'private';

/** Holds this computer's connection to the gateway, and lets its visitors in. */
export class TunnelManager {
  readonly #options: TunnelOptions;
  readonly #visits = new Set<Visit>();
  readonly #conversations = new Map<string, Conversation>();
  #terms: TunnelTerms;
  #owner: Owner | undefined;
  #socket: WebSocket | undefined;
  #url: string | null = null;
  #isWanted = false;
  #retryMs = FIRST_RETRY_MS;
  #retry: NodeJS.Timeout | undefined;
  #looks: NodeJS.Timeout | undefined;
  #lookedAt = 0;
  #heardAt = 0;

  constructor(options: TunnelOptions) {
    this.#options = options;
    this.#terms = {
      visibility: visibilityOf(options.visibility),
      portAccess: normalizePortAccess(options.portAccess),
    };
  }

  /** Where devices join. Null until the gateway has answered. */
  get url(): string | null {
    return this.#url;
  }
  status: TunnelStatusInfo = { status: 'stopped', url: null, error: null };

  /** Ends when the gateway has taken this computer. A failure is final, and nothing tries again. */
  async start(): Promise<void> {
    this.#isWanted = true;
    this.#lookedAt = Date.now();
    this.#looks = setInterval(() => this.#look(), LOOK_MS);
    this.#tell('starting');
    try {
      const { accountUrl, authToken } = this.#options;
      const keys = await newKeys();
      this.#owner = accountUrl ? ownerAt(accountUrl, authToken, keys) : undefined;
      await this.#owner?.publishKey(await publicText(keys));
      if (!this.#isWanted) throw new Error('Remote access was turned off while it was starting.');
      await this.#connect();
    } catch (error) {
      if (this.#isWanted) this.#tell('error', messageOf(error));
      this.#isWanted = false;
      clearInterval(this.#looks);
      throw error;
    }
  }

  async stop(): Promise<void> {
    this.#isWanted = false;
    clearTimeout(this.#retry);
    clearInterval(this.#looks);
    this.#socket?.close(1000);
    this.#socket = undefined;
    this.#url = null;
    this.#endAll();
    this.#tell('stopped');
  }

  async setVisibility(visibility: unknown): Promise<void> {
    this.#terms = { ...this.#terms, visibility: visibilityOf(visibility) };
    // The gateway lets the owner's browsers in again, and no others.
    if (this.#terms.visibility === 'private') this.#endVisits(({ isOwners }) => !isOwners());
    this.#send({ type: 'terms', ...this.#terms });
  }
  async setPortAccess(policy: unknown): Promise<void> {
    this.#terms = { ...this.#terms, portAccess: normalizePortAccess(policy) };
    this.#endVisits(({ port }) => port !== undefined);
    this.#send({ type: 'terms', ...this.#terms });
  }

  endSignIn(signIn: string): void {
    this.#owner?.endSignIn(signIn).catch((error) => {
      console.error(`[tunnel] the device is still signed in to the account: ${messageOf(error)}`);
    });
  }

  #endAll(): void {
    for (const { end } of [...this.#visits, ...this.#conversations.values()]) end();
  }
  #endVisits(isOver: (visit: Visit) => boolean): void {
    for (const visit of this.#visits) if (isOver(visit)) visit.end();
  }

  #tell(status: string, error: string | null = null): void {
    this.status = { status, url: this.#url, error };
    this.#options.onStatusChange(this.status);
  }

  #send(message: ComputerMessage): void {
    if (this.#socket?.readyState === WebSocket.OPEN) this.#socket.send(JSON.stringify(message));
  }

  #open(path: string): WebSocket {
    const { gatewayUrl, authToken } = this.#options;
    return new WebSocket(gatewayUrl.replace(/\/+$/, '') + path, {
      headers: { Authorization: `Bearer ${authToken}` },
      handshakeTimeout: HANDSHAKE_MS,
      perMessageDeflate: false,
      followRedirects: false,
      maxPayload: 1024 * 1024,
    });
  }

  #connect(): Promise<void> {
    const socket = this.#open(GATEWAY.tunnel);
    this.#socket = socket;
    this.#heardAt = Date.now();
    return new Promise((resolve, reject) => {
      let problem = new Error('The gateway closed the connection.');
      const silent = setTimeout(() => {
        problem = new Error('The gateway does not answer.');
        socket.terminate();
      }, 2 * HANDSHAKE_MS);
      socket.on('open', () => {
        const { hostId, hostName, hostKind } = this.#options;
        const computer = { hostId, hostName, hostKind };
        this.#send({ type: 'register', version: TUNNEL_VERSION, ...computer, ...this.#terms });
      });
      socket.on('pong', () => {
        this.#heardAt = Date.now();
      });
      socket.on('unexpected-response', (_request, response) => {
        const isRefused = response.statusCode === 401 || response.statusCode === 403;
        const text = `The gateway answered ${response.statusCode}.`;
        problem = isRefused ? new TunnelRefused(text) : new Error(text);
        socket.terminate();
      });
      socket.on('error', (error: NodeJS.ErrnoException) => {
        // It also comes after `terminate`, and then says less.
        if (error.code) problem = new Error(`The server cannot be reached (${error.code}).`);
      });
      socket.on('message', (data) => {
        const message = readMessage(String(data));
        if (message?.type === 'registered') {
          clearTimeout(silent);
          this.#url = message.url;
          this.#retryMs = FIRST_RETRY_MS;
          this.#tell('running');
          resolve();
        } else if (message?.type === 'refused') {
          problem = new TunnelRefused(message.error);
          socket.close();
        } else if (message?.type === 'visit') {
          this.#receive(message);
        }
      });
      socket.on('close', () => {
        clearTimeout(silent);
        reject(problem);
        if (this.#socket === socket) this.#lost(problem);
      });
    });
  }

  #lost(problem: Error): void {
    this.#socket = undefined;
    // Before the first answer of the gateway, the caller of `start` gets the failure.
    if (!this.#isWanted || !this.#url) return;
    if (problem instanceof TunnelRefused) {
      this.#isWanted = false;
      clearInterval(this.#looks);
      this.#url = null;
      this.#endAll();
      this.#tell('error', problem.message);
      return;
    }
    this.#tell('reconnecting', problem.message);
    // After a restart of the gateway, its computers do not come back all at once.
    this.#retry = setTimeout(() => this.#connectAgain(), this.#retryMs * (0.5 + Math.random()));
    this.#retryMs = Math.min(this.#retryMs * 2, LAST_RETRY_MS);
  }

  #connectAgain(): void {
    clearTimeout(this.#retry);
    this.#connect().catch(() => {
      // `#lost` has been told, too, and goes on.
    });
  }

  #look(): void {
    const now = Date.now();
    // The timers of a computer sleep with it.
    const hasSlept = now - this.#lookedAt > SILENT_MS;
    this.#lookedAt = now;
    if (hasSlept) this.#retryMs = FIRST_RETRY_MS;
    if (this.#socket) {
      if (now - this.#heardAt > SILENT_MS) this.#socket.terminate();
      else if (this.#socket.readyState === WebSocket.OPEN) this.#socket.ping();
    } else if (hasSlept && this.#url) this.#connectAgain();
  }

  #receive(visit: GatewayMessage & { readonly type: 'visit' }): void {
    const port = 'port' in visit ? visit.port : undefined;
    const isDevice = port === undefined;
    const alike = () => [...this.#visits].filter((one) => (one.port === undefined) === isDevice);
    if (alike().length >= MOST_VISITS) return;
    const socket = this.#open(GATEWAY.visit + encodeURIComponent(visit.id));
    const { localPort, daemonToken } = this.#options;
    let owns = false;
    const entry: Visit = { port, isOwners: () => owns, end: () => socket.close(1000) };
    this.#visits.add(entry);
    socket.on('close', () => this.#visits.delete(entry));
    // The "close" event that follows is enough.
    socket.on('error', () => {});
    if (port === undefined) {
      serveDevice(socket, {
        ...{ localPort, daemonToken, owner: this.#owner, conversations: this.#conversations },
        isPublic: () =>
          this.#terms.visibility === 'public' &&
          alike().filter(({ isOwners }) => !isOwners()).length <= MOST_GUESTS,
        onOwner: () => {
          owns = true;
        },
      });
    } else {
      servePort(socket, port, port === localPort ? undefined : this.#terms.portAccess);
    }
  }
}

interface Visit {
  /** Of a browser that looks at a program's page. */
  readonly port: number | undefined;
  /** The device belongs to the owner of this computer. */
  readonly isOwners: () => boolean;
  readonly end: () => void;
}

function readMessage(text: string): GatewayMessage | undefined {
  try {
    const { type, url, error, id, port } = JSON.parse(text);
    if (type === 'registered' && /^https?:\/\/[^/?#\s]+\//.test(url)) return { type, url };
    if (type === 'refused') return { type, error: String(error).slice(0, 300) };
    if (type === 'visit' && typeof id === 'string') {
      return Number.isInteger(port) ? { type, id, port } : { type, id };
    }
  } catch {
    // The gateway may be newer.
  }
  return undefined;
}
