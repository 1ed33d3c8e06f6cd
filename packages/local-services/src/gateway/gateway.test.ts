/*
 * Runs the account service, the gateway and a tunnel together on local ports, and visits the
 * computer through them as owner, stranger and guest. startAll signs up an account, gives the
 * computer a credential and starts its tunnel to a small echo service. What comes back from that
 * service, or from a little HTTP program, shows which door a visitor came through. Changes of
 * state arrive over sockets at their own pace, so the tests wait for them instead of reading them
 * at once.
 */
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type JoinState, joinComputer } from '@brenvik/remote-protocol/joinComputer';
import { TunnelManager } from '@brenvik/remote-tunnel';
import type { PortAccessPolicy, RemoteVisibility, TunnelStatusInfo } from '@brenvik/shared-types';
import { afterEach, expect, test, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { startAccountService } from '../account/accountService';
import { startGateway } from './gateway';

const stops: (() => unknown)[] = [];
afterEach(async () => {
  // What was started last stops first, so the folder that startAll makes outlives the services
  // that keep files in it. The splice empties the list, and the next test begins with none.
  for (const stop of stops.splice(0).reverse()) await stop();
});

const portOf = (server: { address(): unknown }) => (server.address() as AddressInfo).port;

/** A service that answers each message with itself, and says at which door it came in. */
async function startService() {
  // Port 0 lets the system choose a free one, which is known once the server listens.
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(server, 'listening');
  const asked: string[] = [];
  server.on('connection', (socket, { url = '', headers }) => {
    // The authorization header is kept too, so that a test can see which token reached the
    // service.
    asked.push(`${url} ${headers.authorization}`);
    socket.on('message', (text) => socket.send(`${url.split('?')[0]} ${text}`));
  });
  stops.push(() => {
    for (const socket of server.clients) socket.terminate();
    server.close();
  });
  return { port: portOf(server), asked, server };
}

async function startAll(
  terms: { visibility?: RemoteVisibility; portAccess?: PortAccessPolicy } = {},
) {
  const folder = await mkdtemp(join(tmpdir(), 'brenvik-gateway-'));
  stops.push(() => rm(folder, { recursive: true }));
  const account = await startAccountService({ folder });
  stops.push(account.stop);
  const openGateway = async (port?: number) => {
    const opened = await startGateway({ folder, accountUrl: account.address, port });
    // A failure is dropped here, so that the stops after it still run, also when a test has
    // stopped this gateway already.
    stops.push(() => opened.stop().catch(() => undefined));
    return opened;
  };
  const gateway = await openGateway();
  // The tunnel keeps the address it was given, so the new gateway must take the same port. It also
  // gets the same folder, and with it the secret behind the codes.
  const restartGateway = () => openGateway(Number(new URL(gateway.address).port));

  const ask = async (path: string, body: object, bearer = '', method = 'POST') => {
    const headers = { 'content-type': 'application/json', authorization: `Bearer ${bearer}` };
    const request = { method, headers, ...(method !== 'GET' && { body: JSON.stringify(body) }) };
    const answer = await fetch(account.address + path, request);
    return (await answer.json()) as { token: string; pass: string; hostKey: string | null };
  };
  const signUp = async (email: string): Promise<string> =>
    (await ask('/auth/email/register', { email, password: 'long enough', name: 'Ada' })).token;

  const token = await signUp('ada@example.com');
  const computer = { hostId: 'desk', name: 'Desk', kind: 'desktop' };
  const { token: authToken } = await ask('/hosts', computer, token);
  const service = await startService();
  const told: TunnelStatusInfo[] = [];
  // The given terms are spread last and replace the private, closed defaults. `daemonToken` is
  // what the service later sees as "Bearer secret".
  const tunnel = new TunnelManager({
    ...{ localPort: service.port, daemonToken: 'secret', authToken, visibility: 'private' },
    ...{ hostId: 'desk', hostName: 'Desk', hostKind: 'desktop' },
    portAccess: { mode: 'whitelist', allowedPorts: [] },
    ...{ gatewayUrl: gateway.address.replace('http', 'ws'), accountUrl: account.address },
    onStatusChange: (info) => told.push(info),
    ...terms,
  });
  stops.push(() => tunnel.stop());
  await tunnel.start();
  // A code has ten characters and ends the join address. Without an address it stays empty.
  const code = tunnel.url?.slice(-10) ?? '';

  // Without a session there is no `passFor`, and the visitor comes as a guest.
  const join_ = async (session?: string, heard: (text: string) => void = () => undefined) => {
    const states: JoinState[] = [];
    const link = joinComputer({
      ...{ gateway: gateway.address.replace('http', 'ws'), code },
      ...{ session: 'phone', page: 'one', name: 'A phone' },
      ...(session && { passFor: (key) => ask('/auth/passes', { hostId: 'desk', key }, session) }),
      open: (address) => new WebSocket(address) as unknown as globalThis.WebSocket,
      ...{ onText: heard, onPing: () => undefined, onState: (state) => states.push(state) },
    });
    stops.push(link.stop);
    // The second state tells how the attempt went. A problem in it is thrown, so that a test can
    // expect `join` to fail.
    await vi.waitFor(() => expect(states.length).toBeGreaterThan(1));
    const [, first] = states;
    if (first && 'problem' in first) throw new Error(first.problem);
    return { ...link, states };
  };
  return {
    ...{ ask, signUp, token, authToken, gateway, restartGateway },
    ...{ service, tunnel, told, code, join: join_ },
  };
}

test('the owner reaches the computer through the gateway, and nobody else does', async () => {
  const { join, token, signUp, service, tunnel } = await startAll();
  expect(tunnel.url).toMatch(/\/join\/[a-z0-9]{10}$/);
  const heard: string[] = [];
  // That is 700,000 characters, and 800,000 bytes in UTF-8 because "ä" takes two. It has to come
  // back whole, and after the short message sent before it.
  const long = 'Längst '.repeat(100_000);
  const link = await join(token, (text) => heard.push(text));
  link.send('hello');
  link.send(long);
  await vi.waitFor(() => expect(heard).toEqual(['/device hello', `/device ${long}`]));
  // One connection carries both messages. It enters at the device door with the token of the
  // service, not with the session token of the visitor.
  expect(service.asked).toEqual([
    expect.stringMatching(
      /^\/device\?session=phone&page=one&name=A\+phone&signIn=\S+ Bearer secret$/,
    ),
  ]);

  // A stranger who is signed in and a guest without an account both hear that the computer is not
  // online.
  await expect(join(await signUp('eve@example.com'))).rejects.toThrow('not online');
  await expect(join()).rejects.toThrow('not online, or it is not shared with you');
});

test('a guest comes in only while something is shared', async () => {
  const { join, tunnel, service } = await startAll({ visibility: 'public' });
  const guest = await join();
  expect(service.asked[0]).toMatch(/^\/guest\?/);
  await tunnel.setVisibility('PUBLIC');
  // A guest who is already inside must lose the connection too, not just the next one who tries.
  await vi.waitFor(() => expect(guest.states.at(-1)?.kind).toBe('waiting'));
  await expect(join()).rejects.toThrow('not shared with you');
});

test('a page of a program is shown at an open port, and at no other', async () => {
  // Answers with the host and path it was asked for, which shows what the gateway passes on: the
  // program sees localhost and its own port, not the preview name.
  const program = createServer((request, response) =>
    response.end(`${request.headers.host} ${request.url}`),
  );
  await once(program.listen(0, '127.0.0.1'), 'listening');
  stops.push(() => program.close());
  const port = portOf(program);
  const { gateway, code, tunnel } = await startAll({
    visibility: 'public',
    portAccess: { mode: 'whitelist', allowedPorts: [port] },
  });
  const look = async (at: number) => {
    // The request goes to the address of the gateway, and the Host header alone picks the preview.
    // The code is in capitals here because host names do not tell them apart.
    const headers = { host: `preview-${code.toUpperCase()}-${at}.localhost` };
    const { request } = await import('node:http');
    return new Promise<string>((resolve, reject) => {
      request(`${gateway.address}/garden?x=1`, { headers }, async (answer) => {
        let text = `${answer.statusCode} `;
        for await (const piece of answer) text += piece;
        resolve(text);
      })
        .on('error', reject)
        .end();
    });
  };
  expect(await look(port)).toBe(`200 localhost:${port} /garden?x=1`);
  expect(await look(port)).toBe(`200 localhost:${port} /garden?x=1`);
  // This port is not on the list, so the answer is 403 whether or not a program listens there.
  expect(await look(port + 1)).toMatch(/^403/);
  await tunnel.setPortAccess({ mode: 'whitelist', allowedPorts: [] });
  expect(await look(port)).toMatch(/^403/);
});

test('a lost gateway is found again under the same code, until the credential is taken back', async () => {
  const { tunnel, told, gateway, restartGateway, ask, authToken, code } = await startAll();
  await gateway.stop();
  await vi.waitFor(() => expect(tunnel.status.status).toBe('reconnecting'));
  const second = await restartGateway();
  await vi.waitFor(() => expect(tunnel.status.status).toBe('running'));
  // The code is made from the secret in the folder, the account and the host id, and none of them
  // changed.
  expect(tunnel.url?.slice(-10)).toBe(code);

  await ask('/hosts/revoke-self', {}, authToken);
  // The running gateway would notice the loss at its next check, up to 30 seconds later. After a
  // restart the tunnel has to show its credential again at once.
  await second.stop();
  await restartGateway();
  await vi.waitFor(() => expect(tunnel.status.status).toBe('error'));
  expect(tunnel.url).toBeNull();
  expect(told.map(({ status }) => status)).not.toContain('stopped');
});

test('a private preview opens for its owner alone, and no other page can use the visit', async () => {
  const program = createServer((_request, response) => response.end('peas'));
  // A bare 101 is enough, since the test reads the status and speaks no WebSocket afterwards.
  program.on('upgrade', (_request, socket) =>
    socket.end('HTTP/1.1 101 Fine\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n'),
  );
  await once(program.listen(0, '127.0.0.1'), 'listening');
  stops.push(() => program.close());
  const port = portOf(program);
  const { gateway, code, ask, token, signUp } = await startAll({
    portAccess: { mode: 'whitelist', allowedPorts: [port] },
  });
  const { request } = await import('node:http');
  const host = `preview-${code}-${port}.localhost`;
  const look = (path: string, headers: Record<string, string> = {}) =>
    new Promise<IncomingMessage>((resolve, reject) => {
      const asked = request(gateway.address + path, { headers: { host, ...headers } });
      asked.on('response', (answer) => resolve(answer.resume())).on('error', reject);
      // Node reports a 101 as "upgrade" and not as "response", so both events settle the promise.
      asked.on('upgrade', (answer, socket) => {
        socket.destroy();
        resolve(answer);
      });
      asked.end();
    });
  // Trades a session token for a pass and the pass for a cookie, as a browser does on its way into
  // a preview. Just the name and value of the cookie are kept. If none is set, the text is
  // "undefined", which is then sent like any other.
  const enter = async (session: string, to = '/beds') => {
    const { pass } = await ask('/auth/passes', {}, session);
    const query = new URLSearchParams({ pass, to });
    const { headers } = await look(`/.brenvik/enter?${query}`);
    return { cookie: String(headers['set-cookie']?.[0]?.split(';')[0]), to: headers.location };
  };
  const { cookie, to } = await enter(token);
  const stranger = await enter(await signUp('eve@example.com'));
  expect(to).toBe('/beds');
  // A browser would leave the preview for each of these. It drops a tab inside an address and
  // reads a backslash as a slash, so the second and third mean the same as the first.
  for (const away of [
    '//evil.example',
    '/\t/evil.example',
    '/\\evil.example',
    'https://evil.example',
  ]) {
    expect((await enter(token, away)).to).toMatch(/^\/(?!\/)/);
  }

  const upgrade = { connection: 'Upgrade', upgrade: 'websocket' };
  const other = `http://preview-aaaaaaaaaa-80.localhost`;
  // The first four must pass: a plain visit, the page's own origin, a link followed from a sibling
  // site, and a WebSocket of the page itself. The other six must fail: no cookie, a stranger's
  // cookie, another origin, a request from a sibling site that is no navigation, a WebSocket from
  // another origin, and a guessed pass.
  const statuses = [
    await look('/', { cookie }),
    await look('/', { cookie, origin: `http://${host}` }),
    await look('/', { cookie, 'sec-fetch-site': 'same-site', 'sec-fetch-mode': 'navigate' }),
    await look('/', { cookie, origin: `http://${host}`, ...upgrade }),
    await look('/'),
    await look('/', { cookie: stranger.cookie }),
    await look('/', { cookie, origin: other }),
    await look('/', { cookie, 'sec-fetch-site': 'same-site', 'sec-fetch-mode': 'no-cors' }),
    await look('/', { cookie, origin: other, ...upgrade }),
    await look('/.brenvik/enter?pass=pas_guessed_and_long_enough'),
  ].map(({ statusCode }) => statusCode);
  // Compared by position, so a new case above needs its status at the same place here.
  expect(statuses).toEqual([200, 200, 200, 101, 403, 403, 403, 403, 403, 403]);
});
