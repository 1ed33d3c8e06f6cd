/*
 * Runs a web server on this computer whose files and socket both lie under a random path. A
 * request for a file is answered with what `toolsFiles` reads from a hidden browser, and a socket
 * is handed to `connected`. The returned address opens the tools and names the socket they should
 * use.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Off } from '../contract';
import { toolsFiles } from './toolsFiles';

const PAGE = 'devtools_app.html';
const TYPES: Readonly<Record<string, string>> = {
  ...{ html: 'text/html', js: 'text/javascript', css: 'text/css', json: 'application/json' },
  ...{ svg: 'image/svg+xml', png: 'image/png', avif: 'image/avif', wasm: 'application/wasm' },
};

/** Serves the browser's own tools for developers as a web page, so that they can lie in one of ours. */
export async function startToolsServer(
  program: string,
  connected: (socket: WebSocket) => void,
): Promise<{ readonly address: string; readonly stop: Off }> {
  // Whoever knows the path can drive the site.
  const secret = randomBytes(16).toString('hex');
  const files = toolsFiles(program);
  const server = createServer(async ({ url = '' }, response) => {
    const { pathname } = new URL(url, 'http://tools');
    // For `/key/a/b.js` the parts are an empty one, `key`, `a` and `b.js`; the last two become the
    // path `a/b.js`.
    const [, key, ...path] = pathname.split('/');
    const isKnown = key === secret;
    // A wrong key and a failed read both end as 404, and a wrong key reads nothing.
    const content = isKnown ? await files.read(path.join('/')).catch(() => undefined) : undefined;
    if (!content) {
      response.writeHead(404).end();
      return;
    }
    const type = TYPES[pathname.split('.').at(-1) ?? ''] ?? 'application/octet-stream';
    response.writeHead(200, { 'content-type': type, 'cache-control': 'no-store' }).end(content);
  });
  server.listen(0, '127.0.0.1');
  // The system picks the port, so it can be read only after this.
  await once(server, 'listening');
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  const sockets = new WebSocketServer({
    server,
    path: `/${secret}/socket`,
    perMessageDeflate: false,
    // A browser names the origin of the page that opens a socket; this admits pages from this
    // server's own address.
    verifyClient: ({ origin }: { origin: string }) => origin === `http://${host}`,
  });
  sockets.on('connection', connected);
  return {
    address: `http://${host}/${secret}/${PAGE}?ws=${host}/${secret}/socket`,
    stop() {
      // `closeAllConnections` leaves out connections that became web sockets, so these are ended
      // one by one.
      for (const client of sockets.clients) client.terminate();
      server.close();
      server.closeAllConnections();
      files.close();
    },
  };
}
