/*
 * Relays the debugging port of a running browser through a second local port, for HTTP requests
 * and WebSocket connections. `openDebugPort` first waits for the browser's own port, then listens,
 * and only then writes its number to the file. Text from the browser is rewritten on the way back,
 * and WebSocket messages also pass through `keepFramesInOrder`. Every client has its own
 * connection to the browser and its own ordering state, so one client's held events don't delay
 * another's.
 */
import { once } from 'node:events';
import { rmSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { WebSocket, WebSocketServer } from 'ws';
import type { Off } from '../contract';

const START_WAIT_MS = 10_000;

/**
 * Polls every 20 ms. A file that is missing or still empty gives 0 and is read again; a first line
 * of "41234" returns 41234.
 */
async function browserPort(profile: string): Promise<number> {
  const end = Date.now() + START_WAIT_MS;
  while (Date.now() < end) {
    const text = await readFile(join(profile, 'DevToolsActivePort'), 'utf8').catch(() => '');
    const port = Number(text.split('\n')[0]);
    if (port) return port;
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  throw new Error('The browser opened no debugging port.');
}

/** The browser lists our windows as "app", but test tools look only for pages. */
const asPages = (text: string) => text.replace(/"type":( ?)"app"/g, '"type":$1"page"');

/**
 * A test tool that gets a request before it knows the frames of a page takes the frame for the whole page. Our pages
 * load in a frame at that time, so their requests are held back until "Page.getFrameTree" was answered.
 */
function keepFramesInOrder(send: (text: string) => void) {
  // The id of the open question by session. A second question in the same session replaces the
  // first, so events are then held until the second is answered.
  const questions = new Map<string, number>();
  let held: { session: string; text: string }[] = [];
  return {
    asked(text: string) {
      if (!text.includes('"Page.getFrameTree"')) return;
      const { id, sessionId = '' } = JSON.parse(text);
      questions.set(sessionId, id);
    },
    answered(text: string) {
      // With no open question the text isn't parsed and passes straight through.
      const message = questions.size > 0 ? JSON.parse(text) : {};
      const { id, method = '', sessionId: session = '' } = message;
      if (questions.has(session) && method.startsWith('Network.')) {
        held.push({ session, text });
        return;
      }
      // The answer must go out before the held events. If session A asked with id 7, its network
      // events wait while those of session B pass; answer 7 is sent, then A's events in order of
      // arrival.
      send(text);
      if (id === undefined || questions.get(session) !== id) return;
      questions.delete(session);
      for (const event of held) if (event.session === session) send(event.text);
      held = held.filter((event) => event.session !== session);
    },
  };
}

/** Opens a port for debuggers and test tools, and writes its number to a file. */
export async function openDebugPort(profile: string, file: string, port: number): Promise<Off> {
  const behind = await browserPort(profile);
  // Web sites send an origin; tools do not.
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
      // Read from the server because a `port` of 0 lets the system choose one. Without the
      // replacement below, tools would follow the listed addresses past this relay.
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
    // Upgrade requests don't reach the HTTP handler above, so they need the same check here.
    verifyClient: ({ req }: { req: { headers: object } }) => isTool(req.headers),
  });
  clients.on('connection', (client, { url }) => {
    const browser = new WebSocket(`ws://127.0.0.1:${behind}${url}`, {
      perMessageDeflate: false,
      maxPayload: 0,
    });
    // Sending on a socket that is still connecting throws, so messages wait here until it opens.
    const early: string[] = [];
    const order = keepFramesInOrder((text) => client.send(text));
    client.on('message', (data) => {
      order.asked(String(data));
      if (browser.readyState === 1) browser.send(String(data));
      else early.push(String(data));
    });
    browser.on('open', () => {
      for (const text of early.splice(0)) browser.send(text);
    });
    browser.on('message', (data) => order.answered(asPages(String(data))));
    client.on('close', () => browser.close()).on('error', () => browser.terminate());
    browser.on('close', () => client.close()).on('error', () => client.terminate());
  });

  server.listen(port, '127.0.0.1');
  // Rejects if the port is taken, so no file is written then.
  await once(server, 'listening');
  writeFileSync(file, String((server.address() as AddressInfo).port));
  return () => {
    rmSync(file, { force: true });
    // Closing the server doesn't end upgraded connections, so they are terminated one by one,
    // which also closes their browser sides.
    for (const client of clients.clients) client.terminate();
    server.close();
    server.closeAllConnections();
  };
}
