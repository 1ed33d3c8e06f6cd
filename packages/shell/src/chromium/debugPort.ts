import { once } from 'node:events';
import { rmSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { WebSocket, WebSocketServer } from 'ws';
import type { Off } from '../contract';

const START_WAIT_MS = 10_000;

async function browserPort(dataDir: string): Promise<number> {
  const end = Date.now() + START_WAIT_MS;
  while (Date.now() < end) {
    const text = await readFile(join(dataDir, 'DevToolsActivePort'), 'utf8').catch(() => '');
    const port = Number(text.split('\n')[0]);
    if (port) return port;
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  throw new Error('The browser opened no debugging port.');
}

/** The browser calls our windows "app" when they were there before a client came; test tools look only for pages. */
const asPages = (text: string) => text.replace(/"type":( ?)"app"/g, '"type":$1"page"');

/** Opens a port for debuggers and test tools, and writes its number to the file `debug-port`. */
export async function openDebugPort(dataDir: string, port: number): Promise<Off> {
  const behind = await browserPort(dataDir);
  // Web sites name themselves; tools do not.
  const isTool = (headers: { origin?: string; host?: string }) =>
    !headers.origin && /^(127\.0\.0\.1|localhost|\[::1\])(:\d+)?$/.test(headers.host ?? '');

  const server = createServer(async ({ url, method = 'GET', headers }, response) => {
    if (!isTool(headers)) {
      response.writeHead(403).end();
      return;
    }
    try {
      const answer = await fetch(`http://127.0.0.1:${behind}${url}`, { method });
      const text = await answer.text();
      const own = `127.0.0.1:${(server.address() as AddressInfo).port}`;
      response.writeHead(answer.status, { 'content-type': 'application/json' });
      response.end(asPages(text).replaceAll(`127.0.0.1:${behind}`, own));
    } catch {
      response.writeHead(502).end();
    }
  });
  const clients = new WebSocketServer({
    server,
    perMessageDeflate: false,
    verifyClient: ({ req }: { req: { headers: object } }) => isTool(req.headers),
  });
  clients.on('connection', (client, { url }) => {
    const browser = new WebSocket(`ws://127.0.0.1:${behind}${url}`, {
      perMessageDeflate: false,
      maxPayload: 0,
    });
    const early: string[] = [];
    client.on('message', (data) => {
      if (browser.readyState === 1) browser.send(String(data));
      else early.push(String(data));
    });
    browser.on('open', () => {
      for (const text of early.splice(0)) browser.send(text);
    });
    browser.on('message', (data) => client.send(asPages(String(data))));
    client.on('close', () => browser.close()).on('error', () => browser.terminate());
    browser.on('close', () => client.close()).on('error', () => client.terminate());
  });

  server.listen(port, '127.0.0.1');
  await once(server, 'listening');
  const file = join(dataDir, 'debug-port');
  writeFileSync(file, String((server.address() as AddressInfo).port));
  return () => {
    rmSync(file, { force: true });
    for (const client of clients.clients) client.terminate();
    server.close();
    server.closeAllConnections();
  };
}
