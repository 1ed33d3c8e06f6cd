import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { extname, join, normalize } from 'node:path';
import { type WebSocket, WebSocketServer } from 'ws';
import type { ShellOptions } from './contract';
import type { Line } from './pageLink';

const TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css',
  '.gif': 'image/gif',
  '.glb': 'model/gltf-binary',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.map': 'application/json',
  '.mjs': 'text/javascript',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

/** Synchronous messages need shared memory, which only isolated documents get. */
const HEADERS = {
  'cross-origin-opener-policy': 'same-origin',
  'cross-origin-embedder-policy': 'require-corp',
  'cross-origin-resource-policy': 'same-origin',
  'content-security-policy': "frame-ancestors 'self'",
  'x-content-type-options': 'nosniff',
  'referrer-policy': 'no-referrer',
};

export interface PageServerOptions {
  readonly pages: ShellOptions['pages'];
  /** Whether a request has the right host name. Web sites that reach the port do not. */
  readonly isHost: (host: string) => boolean;
  /**
   * Asked only for upgrades; a missing origin arrives as an empty string.
   */
  readonly isOrigin: (origin: string) => boolean;
  /** The shell's own addresses, below "/~shell/" and "/.well-known/". */
  readonly answer: (
    address: URL,
    response: ServerResponse,
    asked: IncomingMessage,
  ) => void | Promise<void>;
  readonly connected: (key: string, line: Line, socket: WebSocket) => void;
  /** Inserted at the start of each page's head. */
  readonly head?: string;
}

export interface PageServer {
  readonly port: number;
  close(): void;
}

export async function startPageServer(options: PageServerOptions): Promise<PageServer> {
  const isKnown = ({ headers }: IncomingMessage) => options.isHost(headers.host ?? '');
  // An address that cannot be parsed is taken as '/', so this does not throw in the upgrade
  // handler, which has no `try`.
  const addressOf = ({ url = '/' }: IncomingMessage) =>
    new URL(URL.canParse(url, 'http://shell') ? url : '/', 'http://shell');

  const server = createServer({ maxHeaderSize: 1024 * 1024 }, async (asked, response) => {
    // Set before the host is checked, so that refusals carry them as well.
    for (const [name, value] of Object.entries(HEADERS)) response.setHeader(name, value);
    if (!isKnown(asked)) {
      response.writeHead(403).end();
      return;
    }
    try {
      const address = addressOf(asked);
      if (/^\/(~shell|\.well-known)\//.test(address.pathname))
        await options.answer(address, response, asked);
      else if ('dir' in options.pages)
        await sendFile(options.pages.dir, address, response, options.head);
      else forward(options.pages.devServer, asked, response, options.head);
    } catch (error) {
      // The status can only be set while the headers have not gone out; `writeHead` would throw
      // after that.
      if (!response.headersSent) response.writeHead(500, { 'content-type': 'text/plain' });
      response.end(String(error));
    }
  });

  const sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: 256 * 1024 * 1024,
  });
  server.on('upgrade', (asked, socket, head) => {
    // The client may disconnect before the answer.
    socket.on('error', () => socket.destroy());
    const address = addressOf(asked);
    if (!isKnown(asked) || !options.isOrigin(asked.headers.origin ?? '')) {
      // An upgrade comes with a bare socket and no response object, so the status line is written
      // by hand.
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n', () => socket.destroy());
    } else if (address.pathname === '/~shell/socket') {
      sockets.handleUpgrade(asked, socket, head, (open) => {
        open.on('error', () => open.terminate());
        const line = address.searchParams.get('line') === 'frame' ? 'frame' : 'page';
        options.connected(address.searchParams.get('key') ?? '', line, open);
      });
    } else if ('devServer' in options.pages) {
      // The pages of a development server hear of changes over this connection.
      const { hostname, port } = new URL(options.pages.devServer);
      const behind = connect(Number(port), hostname, () => {
        // Node has already consumed the request, so it is written anew. The development server
        // gets its own name as the host, and no origin.
        const lines = [`GET ${asked.url} HTTP/1.1`, `host: ${hostname}:${port}`];
        for (const [name, value] of Object.entries(asked.headers)) {
          if (name !== 'host' && name !== 'origin') lines.push(`${name}: ${value}`);
        }
        behind.write(`${lines.join('\r\n')}\r\n\r\n`);
        behind.pipe(socket).pipe(behind);
      });
      behind.on('error', () => socket.destroy());
      socket.on('close', () => behind.destroy());
    } else {
      socket.destroy();
    }
  });

  // Port 0 lets the system pick a free port, which is known only after 'listening'.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    port: (server.address() as AddressInfo).port,
    close() {
      server.close();
      server.closeAllConnections();
      // `closeAllConnections` does not reach connections that were upgraded, so these are ended
      // one by one.
      for (const socket of sockets.clients) socket.terminate();
    },
  };
}

async function sendFile(
  dir: string,
  address: URL,
  response: ServerResponse,
  head = '',
): Promise<void> {
  // `normalize` of an absolute path cannot climb above its root.
  const path = normalize(decodeURIComponent(address.pathname));
  // '/docs/' becomes '/docs/index.html', while '/docs' names a folder and ends in the 404 below.
  const file = join(dir, path.endsWith('/') ? `${path}index.html` : path);
  const found = await stat(file).catch(() => undefined);
  if (!found?.isFile()) {
    response.writeHead(404, { 'content-type': 'text/plain' }).end('There is no such page.');
    return;
  }
  const isHtml = extname(file) === '.html';
  response.setHeader('content-type', TYPES[extname(file)] ?? 'application/octet-stream');
  // Built files carry a hash of what is in them in their name.
  const isFixed = /-[\w-]{8}\.\w+$/.test(file);
  // 'app-Ab12Cd34.js' matches and may be kept for 31,536,000 seconds, a year; 'index.html' does
  // not, and is checked again before each use.
  response.setHeader('cache-control', isFixed ? 'max-age=31536000, immutable' : 'no-cache');
  const content = createReadStream(file);
  content.on('error', () => response.destroy());
  if (!isHtml || !head) {
    // The size on disk holds only for a file that is sent unchanged; with a head inserted the body
    // is longer.
    response.setHeader('content-length', found.size);
    content.pipe(response);
    return;
  }
  const parts: Buffer[] = [];
  // The whole page is gathered first, since the tag that `withHead` looks for could be split
  // between two chunks.
  for await (const part of content) parts.push(part as Buffer);
  response.end(withHead(Buffer.concat(parts).toString('utf8'), head));
}

/**
 * The text goes behind the head's opening tag, else behind the doctype, else to the very start.
 * Functions as replacements keep a '$' in `head` from being read as a pattern.
 */
const withHead = (html: string, head: string) =>
  /<head[^>]*>/i.test(html)
    ? html.replace(/<head[^>]*>/i, (tag) => tag + head)
    : html.replace(/^(<!doctype[^>]*>)?/i, (type) => type + head);

function forward(
  devServer: string,
  asked: IncomingMessage,
  response: ServerResponse,
  head = '',
): void {
  const { host, hostname, port } = new URL(devServer);
  // 'identity' asks for an uncompressed answer, because `withHead` has to read the page as text.
  const headers = { ...asked.headers, host, 'accept-encoding': 'identity' };
  const onward = request(
    { hostname, port, path: asked.url, method: asked.method, headers },
    (answer) => {
      const isHtml = head !== '' && /text\/html/.test(answer.headers['content-type'] ?? '');
      const { 'content-length': length, ...rest } = answer.headers;
      for (const [name, value] of Object.entries(rest)) {
        // What `HEADERS` names was set before and wins over the development server's own values.
        if (value !== undefined && !(name in HEADERS)) response.setHeader(name, value);
      }
      response.statusCode = answer.statusCode ?? 502;
      if (!isHtml) {
        // The original length is passed on only with an unchanged body; a page with an inserted
        // head would be cut off by it.
        if (length) response.setHeader('content-length', length);
        answer.pipe(response);
        return;
      }
      const parts: Buffer[] = [];
      answer.on('data', (part) => parts.push(part));
      answer.on('end', () => response.end(withHead(Buffer.concat(parts).toString('utf8'), head)));
    },
  );
  onward.on('error', (error) => {
    response.writeHead(502, { 'content-type': 'text/plain' });
    response.end(`The development server ${devServer} does not answer: ${error.message}`);
  });
  asked.pipe(onward);
}
