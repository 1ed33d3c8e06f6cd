/*
 * Starts a page server over a temporary folder with one page and checks the status that each
 * request gets. Plain requests and requests for the socket go through the same test, so the
 * outcome may arrive as a response or as an upgrade. One server answers them all and is closed
 * before its folder is removed.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type PageServer, startPageServer } from './pageServer';

const dir = mkdtempSync(join(tmpdir(), 'pages-'));
let server: PageServer;

beforeAll(async () => {
  writeFileSync(join(dir, 'index.html'), 'hello');
  server = await startPageServer({
    pages: { dir },
    isHost: (host) => host === 'ours.localhost',
    isOrigin: (origin) => origin === 'http://ours.localhost',
    answer: (_address, response) => void response.end(),
    connected: (_key, _line, socket) => socket.send('welcome'),
  });
});
afterAll(() => {
  server.close();
  rmSync(dir, { recursive: true });
});

const upgrade = { connection: 'upgrade', upgrade: 'websocket', 'sec-websocket-version': '13' };
/**
 * A handshake needs a key of 16 bytes in base64, otherwise `ws` would refuse the case that expects
 * 101.
 */
const socket = { ...upgrade, 'sec-websocket-key': Buffer.alloc(16).toString('base64') };

test.each([
  ['/', { host: 'ours.localhost' }, 200],
  ['/', { host: 'rebound.example.org' }, 403],
  ['/%2e%2e/%2e%2e/%2e%2e/%2e%2e/etc/passwd', { host: 'ours.localhost' }, 404],
  ['/~shell/socket', { host: 'ours.localhost', origin: 'http://ours.localhost', ...socket }, 101],
  ['/~shell/socket', { host: 'ours.localhost', origin: 'https://example.org', ...socket }, 403],
  ['/~shell/socket', { host: 'ours.localhost', ...socket }, 403],
  ['/~shell/socket', { host: '127.0.0.1', origin: 'http://ours.localhost', ...socket }, 403],
])('%s asked with %o is answered with %i', async (path, headers, status) => {
  const answer = await new Promise<number | undefined>((resolve, reject) => {
    // Connecting to the number and naming the host in a header lets a case claim any host without
    // a name lookup.
    const asked = request({ host: '127.0.0.1', port: server.port, path, headers });
    asked.on('response', ({ statusCode }) => resolve(statusCode));
    // A 101 arrives here and not as a response. The connection then belongs to the test, which has
    // to destroy it.
    asked.on('upgrade', ({ statusCode }, connection) => {
      connection.destroy();
      resolve(statusCode);
    });
    asked.on('error', reject).end();
  });
  expect(answer).toBe(status);
});
