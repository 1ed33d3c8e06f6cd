/*
 * Serves one port for browsers, devices and computers, and connects them. Plain requests go to a
 * preview, to other services, to the list of online computers or to the web client; upgrades
 * become the socket of a device, the lasting tunnel of a computer, or the connection it opens for
 * one visitor. Previews are told apart by the request before its path is looked at. Who somebody
 * is comes from the account service through `whose`, and who is online from `computers`, which the
 * handlers and the previews share.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';
import { PASS_PREFIX } from '@brenvik/remote-protocol/credentials';
import { GATEWAY } from '@brenvik/remote-protocol/tunnel';
import { messageOf } from '@brenvik/shared-types';
import { type WebSocket, WebSocketServer } from 'ws';
import { REQUEST_LIMITS } from '../account/accountService';
import { createAccountClient } from './accountClient';
import { createComputers } from './computers';
import { sendPage, type WebPages } from './pages';
import { createPreviews, isPreview } from './previews';
import { receiveDevice } from './receiveDevice';

interface GatewayOptions {
  /** For the secret that the join codes are made of. */
  readonly folder: string;
  readonly port?: number;
  /** Without certificates, the gateway serves this computer alone. */
  readonly certificate?: { readonly cert: Buffer; readonly key: Buffer };
  /** "https://brenvik.example:8443", under which computers and browsers know it. */
  readonly address?: string;
  readonly accountUrl: string;
  /** The web client. */
  readonly pages?: WebPages;
  /** Requests that other services on this address answer. */
  readonly others?: (incoming: IncomingMessage, response: ServerResponse) => boolean;
}
export interface Gateway {
  readonly address: string;
  readonly stop: () => Promise<void>;
}

/** Sealed messages travel in records that are far shorter. */
const MESSAGE_BYTES = 1024 * 1024;

function secretIn(folder: string): Buffer {
  const file = join(folder, 'gateway.key');
  // On a full disk, only a part of it may have been written.
  if (!existsSync(file) || readFileSync(file).length < 32) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    // Written under another name and then renamed, so the key file itself is never half written. A
    // new secret changes the join codes of all computers, so one that is long enough is kept.
    writeFileSync(`${file}.new`, randomBytes(32), { mode: 0o600 });
    renameSync(`${file}.new`, file);
  }
  return readFileSync(file);
}

/** A connection that has not answered by the next ping is dead. */
const PING_MS = 20_000;

/**
 * A missing or malformed header gives an empty text, which `whose` turns down without asking the
 * account service.
 */
const bearerOf = ({ headers }: IncomingMessage) =>
  /^Bearer (\S+)$/i.exec(headers.authorization ?? '')?.[1] ?? '';

/**
 * An upgrade has no response object, so the answer is written to the socket by hand. It must come
 * before the WebSocket handshake.
 */
function refuse(socket: Duplex, status: string): void {
  socket.end(`HTTP/1.1 ${status}\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`);
}

/** Brings devices and browsers to computers that cannot be reached from outside. */
export async function startGateway(options: GatewayOptions): Promise<Gateway> {
  const { folder, port = 0, certificate, accountUrl, pages, others } = options;
  const whose = createAccountClient(accountUrl);
  const sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: MESSAGE_BYTES,
  });
  // Stays empty until the server listens, unless the options name an address.
  let address = options.address?.replace(/\/+$/, '') ?? '';
  const isSecure = () => address.startsWith('https:');
  const computers = createComputers({
    whose,
    secret: secretIn(folder),
    // Reads `address` at each call and not now, when it may still be empty.
    joinAddress: (code) => `${address}${GATEWAY.join}${code}`,
  });
  /** They are made when the address is known. */
  let previews: ReturnType<typeof createPreviews>;

  async function answer(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    // Has to come first: under a preview name the paths belong to the program, also those that
    // mean something to the gateway.
    if (isPreview(incoming)) return previews.show(incoming, response);
    if (others?.(incoming, response)) return;
    const { pathname } = new URL(incoming.url ?? '/', 'http://gateway');
    if (incoming.method !== 'GET' && incoming.method !== 'HEAD') {
      response.writeHead(405).end();
    } else if (pathname === GATEWAY.hosts) {
      const holder = await whose(bearerOf(incoming));
      response.writeHead(holder ? 200 : 401, {
        'content-type': 'application/json',
        'cache-control': 'no-store',
      });
      const hosts = holder ? computers.of(holder.userId) : [];
      const rows = hosts.map(({ hostId, name, kind, code }) => ({
        ...{ hostId, name, kind, online: true, code },
      }));
      response.end(JSON.stringify(holder ? { hosts: rows } : { error: 'Sign in first.' }));
    } else if (pathname.startsWith(GATEWAY.join)) {
      const code = pathname.slice(GATEWAY.join.length);
      // The code goes behind the "#", a part that browsers keep to themselves and hand to the
      // page, so the web client reads it there.
      response.writeHead(302, { location: `/#${new URLSearchParams({ join: code })}` }).end();
    } else if (!pages || !(await sendPage(pages, decodeURIComponent(pathname), response))) {
      response.writeHead(404, { 'content-type': 'text/plain' }).end('There is no such page.');
    }
  }

  async function upgrade(incoming: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
    if (isPreview(incoming)) return previews.upgrade(incoming, socket, head);
    const { pathname } = new URL(incoming.url ?? '/', 'http://gateway');
    // The handshake is put off until the checks are done, because `refuse` can no longer answer in
    // HTTP after it.
    const accept = () =>
      new Promise<Parameters<typeof receiveDevice>[0]>((accepted) => {
        sockets.handleUpgrade(incoming, socket, head, (webSocket) => {
          // The "close" event that follows is enough.
          webSocket.on('error', () => {});
          webSocket.on('pong', () => unanswered.delete(webSocket));
          accepted(webSocket);
        });
      });
    const { join: joins, link, tunnel, visit } = GATEWAY;
    // A device is accepted without a bearer, as a browser cannot set that header on a WebSocket.
    // The code lies between the two fixed parts of the path; receiveDevice gets `whose` along with
    // it.
    if (pathname.startsWith(joins) && pathname.endsWith(link)) {
      const code = pathname.slice(joins.length, -link.length);
      return receiveDevice(await accept(), code, computers, whose);
    }
    const bearer = bearerOf(incoming);
    const holder = await whose(bearer);
    if (!holder) return refuse(socket, '401 Unauthorized');
    // Passes travel with devices and links, and stand for their owner nowhere else.
    if (bearer.startsWith(PASS_PREFIX)) return refuse(socket, '403 Forbidden');
    if (pathname === tunnel) return computers.receive(await accept(), bearer, holder);
    // Any other path gives an empty id, which no visit has, and ends in the 404 below.
    const id = pathname.startsWith(visit) ? pathname.slice(visit.length) : '';
    // The id alone is not enough: the credential must belong to the account whose computer was
    // asked for the visit.
    if (!computers.isAwaited(id, holder)) return refuse(socket, '404 Not Found');
    computers.arrive(id, await accept());
  }

  const unanswered = new WeakSet<WebSocket>();
  // A socket is marked when it is pinged, and its pong removes the mark. One that falls silent
  // right after a pong is pinged within 20 seconds and ended a round later, so after 20 to 40
  // seconds.
  const pings = setInterval(() => {
    for (const socket of sockets.clients) {
      // A paused one reads no answers.
      if (socket.isPaused) continue;
      if (unanswered.has(socket)) socket.terminate();
      unanswered.add(socket);
      socket.ping();
    }
  }, PING_MS);

  const server = certificate
    ? createSecureServer({ ...REQUEST_LIMITS, ...certificate })
    : createServer(REQUEST_LIMITS);
  server.on('request', (incoming: IncomingMessage, response: ServerResponse) => {
    answer(incoming, response).catch((error) => {
      console.error(`[gateway] ${messageOf(error)}`);
      // With the headers gone, the status can no longer change. Breaking the connection shows the
      // client that the answer is not complete.
      if (response.headersSent) response.destroy();
      else response.writeHead(502, { 'content-type': 'text/plain' }).end('Try again in a moment.');
    });
  });
  server.on('upgrade', (incoming: IncomingMessage, socket: Duplex, head: Buffer) => {
    // Without a listener, a connection reset while `whose` is still being asked would be an
    // unhandled error and end the process.
    socket.on('error', () => socket.destroy());
    upgrade(incoming, socket, head).catch((error) => {
      console.error(`[gateway] ${messageOf(error)}`);
      refuse(socket, '503 Service Unavailable');
    });
  });
  // Without a certificate it listens on the loopback address alone, so no other machine can
  // connect.
  server.listen(port, certificate ? undefined : '127.0.0.1');
  await once(server, 'listening');
  const scheme = certificate ? 'https' : 'http';
  // With port 0 the system picks the port, so the address can be put together only now. The
  // previews need it for the way back to the web client.
  address ||= `${scheme}://localhost:${(server.address() as AddressInfo).port}`;
  previews = createPreviews({ computers, whose, webClient: `${address}/`, isSecure: isSecure() });

  return {
    address,
    async stop() {
      clearInterval(pings);
      // closeAllConnections leaves upgraded sockets alone, and server.close waits for them, so
      // they are ended here first or `stop` would hang.
      for (const socket of sockets.clients) socket.terminate();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}
