import { createHash, timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { messageOf } from '@brenvik/shared-types';
import { type WebSocket, WebSocketServer } from 'ws';

/** `afterwards` runs once the answer has been sent. */
export interface Answer {
  readonly status?: number;
  readonly body: object;
  readonly afterwards?: () => void;
}
export type Route = (path: string) => Answer | Promise<Answer>;

interface DoorOptions {
  readonly firstPort: number;
  readonly token: string;
  /** "GET /info", or "DELETE /api/sessions/" for everything below it. */
  readonly routes: Readonly<Record<string, Route>>;
  /** The answer to "GET /health", the only route that needs no token. */
  readonly health: () => object;
  readonly sockets: Readonly<Record<string, Door>>;
}
export interface Door {
  /** The tunnel tells in the address which device it forwards. */
  readonly serve: (socket: WebSocket, query: URLSearchParams) => void;
  /** False: the endpoint is not ready yet, and the client should try again. */
  readonly isOpen?: () => boolean;
  /** The HTTP status for somebody who is no longer let in. */
  readonly refusal?: (query: URLSearchParams) => number | undefined;
}

interface Doors {
  readonly port: number;
  close(): Promise<void>;
}

/** Larger messages are refused. The largest that clients send are saved chats and pasted pictures. */
const MAX_MESSAGE_BYTES = 128 * 1024 * 1024;
/** A connection that has sent no complete request by then is closed, so that idle ones cannot use up all sockets. */
const REQUEST_TIMEOUT_MS = 10_000;
const MAX_CONNECTIONS = 2_000;

/** Accepts every connection to the service. It listens on the loopback interface only and requires the token. */
export async function openDoors(options: DoorOptions): Promise<Doors> {
  const isAllowed = tokenCheck(options.token);
  const sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: MAX_MESSAGE_BYTES,
  });
  const server = createServer({
    maxHeaderSize: 16 * 1024,
    headersTimeout: REQUEST_TIMEOUT_MS,
    requestTimeout: REQUEST_TIMEOUT_MS,
    connectionsCheckingInterval: 2_000,
  });
  server.maxConnections = MAX_CONNECTIONS;

  server.on('request', (request, response) => {
    void answerRequest(request, options, isAllowed).then((answer) => respond(response, answer));
  });
  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    socket.on('error', () => socket.destroy());
    const { pathname, searchParams } = addressOf(request);
    const door = Object.hasOwn(options.sockets, pathname) ? options.sockets[pathname] : undefined;
    // An app that runs the host itself sends its token in the address.
    const inAddress = pathname === '/provider' ? searchParams.get('token') : null;
    if (!isAllowed(bearer(request) ?? inAddress)) return refuseUpgrade(socket, '401 Unauthorized');
    if (!door) return refuseUpgrade(socket, '404 Not Found');
    const refused = door.refusal?.(searchParams);
    if (refused) return refuseUpgrade(socket, `${refused} Refused`);
    if (door.isOpen?.() === false) return refuseUpgrade(socket, '503 Service Unavailable');
    sockets.handleUpgrade(request, socket, head, (webSocket) => {
      // Without a listener, a malformed frame would end the process. The "close" event that follows is enough.
      webSocket.on('error', () => {});
      door.serve(webSocket, searchParams);
    });
  });
  server.on('clientError', (_error, socket) => {
    if (socket.writable) refuseUpgrade(socket, '400 Bad Request');
    else socket.destroy();
  });

  const port = await listen(server, options.firstPort);
  return {
    port,
    close() {
      for (const socket of sockets.clients) socket.close(1001, 'The service is stopping');
      return new Promise((closed) => {
        server.close(() => closed());
        // Clients get a moment to read the last messages.
        setTimeout(() => {
          for (const socket of sockets.clients) socket.terminate();
          server.closeAllConnections();
        }, 300).unref();
      });
    },
  };
}

/** Further up are ports to which `fetch` refuses to connect, and the app uses it. */
const TRIED_PORTS = 50;

/** The first free port from `firstPort` on. When none of them is free, the system chooses one. */
async function listen(server: ReturnType<typeof createServer>, firstPort: number): Promise<number> {
  const ports = Array.from({ length: TRIED_PORTS }, (_, index) => firstPort + index);
  for (const port of [...ports, 0]) {
    const taken = await new Promise<boolean>((settled, failed) => {
      const onListening = () => {
        server.off('error', onError);
        settled(false);
      };
      const onError = (error: NodeJS.ErrnoException) => {
        server.off('listening', onListening);
        // Windows reserves some port ranges and refuses them as forbidden.
        if (error.code === 'EADDRINUSE' || error.code === 'EACCES') settled(true);
        else failed(error);
      };
      server.once('error', onError);
      server.once('listening', onListening);
      server.listen({ port, host: '127.0.0.1', exclusive: true });
    });
    if (!taken) return (server.address() as AddressInfo).port;
  }
  throw new Error('This computer has no free port.');
}

function tokenCheck(token: string) {
  const digest = (text: string) => createHash('sha256').update(text).digest();
  const expected = digest(token);
  return (given: string | null | undefined) => !!given && timingSafeEqual(digest(given), expected);
}

const bearer = ({ headers }: IncomingMessage) =>
  /^Bearer (\S+)$/i.exec(headers.authorization ?? '')?.[1];

function addressOf(request: IncomingMessage): URL {
  try {
    return new URL(request.url ?? '/', 'http://127.0.0.1');
  } catch {
    return new URL('http://127.0.0.1/');
  }
}

async function answerRequest(
  request: IncomingMessage,
  { routes, health }: DoorOptions,
  isAllowed: (token: string | undefined) => boolean,
): Promise<Answer> {
  const { pathname } = addressOf(request);
  if (request.method === 'GET' && pathname === '/health') return { body: health() };
  if (!isAllowed(bearer(request))) return refusal(401, 'This needs the token of the service.');
  const asked = `${request.method} ${pathname}`;
  const name = Object.keys(routes).find((route) =>
    route.endsWith('/') ? asked.startsWith(route) : asked === route,
  );
  const route = name && routes[name];
  if (!route) return refusal(404, `The service has no "${asked}".`);
  try {
    return await route(pathname);
  } catch (error) {
    return refusal(500, messageOf(error));
  }
}

const refusal = (status: number, error: string): Answer => ({ status, body: { error } });

function respond(response: ServerResponse, { status = 200, body, afterwards }: Answer): void {
  if (afterwards) response.once('close', afterwards);
  response.writeHead(status, { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' });
  response.end(JSON.stringify(body));
}

function refuseUpgrade(socket: Duplex, status: string): void {
  socket.end(`HTTP/1.1 ${status}\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`, () =>
    socket.destroy(),
  );
}
