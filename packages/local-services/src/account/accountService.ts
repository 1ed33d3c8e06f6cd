import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { messageOf } from '@brenvik/shared-types';
import { type AccountRequest, accountRoutes, Refusal } from './accountRoutes';
import { openAccountStore } from './accountStore';

/** A text is sent as it is, everything else as JSON. */
export interface AccountAnswer {
  readonly status?: number;
  readonly body?: unknown;
}
export interface AccountServiceOptions {
  /** The folder in which the accounts are stored. */
  readonly folder: string;
  /** When it is missing, the system chooses a port. */
  readonly port?: number;
  /** The name under which a server in front of this one is known: "brenvik.example:8443". */
  readonly publicHost?: string;
  /** How many accounts there may be. */
  readonly mostAccounts?: number;
  /** From one caller. A gateway asks for all of its visitors. */
  readonly requestsASecond?: number;
  /** For tests: receives every request first and may answer it instead of the service. */
  readonly intercept?: (
    request: AccountRequest,
  ) => AccountAnswer | undefined | Promise<AccountAnswer | undefined>;
}
interface AccountService {
  readonly address: string;
  /** Answers requests that another server has received. */
  readonly respond: (incoming: IncomingMessage, response: ServerResponse) => void;
  readonly stop: () => Promise<void>;
}

const BODY_BYTES = 1024 * 1024;
const REQUESTS_A_SECOND = 100;

async function readBody(request: IncomingMessage): Promise<AccountRequest['body']> {
  const chunks: Buffer[] = [];
  let size = 0;
  // The request stays open after a refusal, because the answer uses the same connection.
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    size += chunk.length;
    if (size > BODY_BYTES) throw new Refusal(413, 'That is more than this service takes at once.');
    chunks.push(chunk);
  }
  if (size === 0) return {};
  // A web page on another site can send a form or plain text to this computer, but not this content type.
  if (!/^application\/json\b/i.test(request.headers['content-type'] ?? '')) {
    throw new Refusal(415, 'This service reads JSON alone.');
  }
  try {
    const body: unknown = JSON.parse(Buffer.concat(chunks).toString('utf8'));
    if (typeof body === 'object' && body !== null && !Array.isArray(body)) return { ...body };
  } catch {
    // The text is incomplete or no JSON. The refusal below tells the caller.
  }
  throw new Refusal(400, 'The request is not a JSON record.');
}

/** Requests that stop half-way are ended. */
export const REQUEST_LIMITS = {
  headersTimeout: 5000,
  requestTimeout: 10_000,
  connectionsCheckingInterval: 2000,
} as const;

/**
 * The account service of this computer, for an app without an account service elsewhere. It listens on the loopback
 * interface only.
 */
export async function startAccountService({
  folder,
  port = 0,
  publicHost,
  mostAccounts,
  requestsASecond = REQUESTS_A_SECOND,
  intercept,
}: AccountServiceOptions): Promise<AccountService> {
  const store = openAccountStore(folder);
  const routes = accountRoutes(store, mostAccounts);
  let second = 0;
  /** In this second, by the address of the caller. */
  let requests = new Map<string, number>();

  function refuseFlood(from: string) {
    const now = Math.floor(Date.now() / 1000);
    if (now !== second) requests = new Map();
    second = now;
    const count = (requests.get(from) ?? 0) + 1;
    requests.set(from, count);
    if (count > requestsASecond) {
      throw new Refusal(429, 'Too many requests. Try again in a moment.');
    }
  }

  async function answer(incoming: IncomingMessage): Promise<AccountAnswer> {
    const from = incoming.socket.remoteAddress ?? '';
    refuseFlood(from);
    // When a foreign domain name is made to point to this computer, this header still contains that name.
    const { host = '' } = incoming.headers;
    if (host !== publicHost && !/^(127\.0\.0\.1|localhost)(:\d+)?$/.test(host)) {
      throw new Refusal(403, 'This service answers this computer alone.');
    }
    const method = incoming.method ?? '';
    const [path = ''] = (incoming.url ?? '').split('?');
    const request: AccountRequest = {
      method,
      path,
      from,
      bearer: /^Bearer (\S+)$/.exec(incoming.headers.authorization ?? '')?.[1] ?? '',
      body: await readBody(incoming),
    };
    const intercepted = await intercept?.(request);
    if (intercepted) return intercepted;

    const last = path.lastIndexOf('/') + 1;
    const handler = routes[`${method} ${path}`] ?? routes[`${method} ${path.slice(0, last)}*`];
    if (!handler) throw new Refusal(404, 'This service does not know that request.');
    return { body: await handler(request, decodeURIComponent(path.slice(last))) };
  }

  async function respond(incoming: IncomingMessage, response: ServerResponse) {
    const { status = 200, body } = await answer(incoming).catch((error: unknown) => {
      if (error instanceof Refusal) return { status: error.status, body: { error: error.message } };
      if (error instanceof URIError) return { status: 400, body: { error: 'A broken address.' } };
      // A caller that has closed the connection gets no answer.
      if (!incoming.destroyed) console.error(`[account] ${messageOf(error)}`);
      return { status: 500, body: { error: 'The account service failed.' } };
    });
    // The rest of a refused body is not read.
    if (!incoming.complete) response.setHeader('connection', 'close');
    response.writeHead(status, { 'content-type': 'application/json', 'cache-control': 'no-store' });
    response.end(typeof body === 'string' ? body : JSON.stringify(body ?? {}));
  }
  const server = createServer(
    REQUEST_LIMITS,
    (incoming, response) => void respond(incoming, response),
  );
  server.maxConnections = 500;
  server.listen(port, '127.0.0.1');
  try {
    await once(server, 'listening');
  } catch (error) {
    store.close();
    throw error;
  }
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    respond: (incoming, response) => void respond(incoming, response),
    async stop() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
      store.close();
    },
  };
}
