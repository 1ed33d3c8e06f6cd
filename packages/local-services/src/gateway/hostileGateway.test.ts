/*
 * Runs a real account service, a real `TunnelManager` and real device links against a gateway
 * written in the test, which can change, drop, repeat, reorder or invent what passes.
 * `startBetween` wires these together; its `visit` asks the computer for one connection, and its
 * `join` puts a relay between a device and such a connection. A text goes from device through
 * relay and computer to a small local service, and "heard …" comes back the same way. What the
 * service received is kept in `said`, so a test can tell what got through from what was merely
 * sent. Servers take free loopback ports and are closed when the test finishes.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { joinComputer } from '@brenvik/remote-protocol/joinComputer';
import { TunnelManager } from '@brenvik/remote-tunnel';
import type { RemoteVisibility } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type RawData, WebSocket, WebSocketServer } from 'ws';
import { startAccountService } from '../account/accountService';

/** What the gateway makes of one message: it can change it, keep it, or say more. */
type Meddle = (data: Buffer, index: number) => readonly (Buffer | string)[];
const honest: Meddle = (data) => [data];

/**
 * The server must be listening already: before that, `address()` gives null and the port cannot be
 * read.
 */
const portOf = (server: { address(): unknown }) => (server.address() as AddressInfo).port;
async function listen(): Promise<WebSocketServer> {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(server, 'listening');
  // Closing a `WebSocketServer` leaves its open clients connected, so they are cut off first.
  onTestFinished(() => {
    for (const socket of server.clients) socket.terminate();
    server.close();
  });
  return server;
}

/** A real computer and a real device, with a gateway between them that does what the test wants. */
async function startBetween({ visibility = 'private' as RemoteVisibility, ports = [0] } = {}) {
  const account = await startAccountService({ folder: temporaryFolder() });
  onTestFinished(account.stop);
  const ask = async (path: string, body: object, bearer = '') => {
    const headers = { 'content-type': 'application/json', authorization: `Bearer ${bearer}` };
    const request = { method: 'POST', headers, body: JSON.stringify(body) };
    return (await (await fetch(account.address + path, request)).json()) as {
      token: string;
      pass: string;
      hostKey: string;
    };
  };
  const ada = { email: 'ada@example.com', password: 'long enough', name: 'Ada' };
  // Two tokens come out of this. The one of the account registers the computer here and later
  // fetches passes in `join`; the one that `/hosts` returns goes to the tunnel.
  const { token } = await ask('/auth/email/register', ada);
  const host = { hostId: 'desk', name: 'Desk', kind: 'desktop' };
  const { token: authToken } = await ask('/hosts', host, token);

  const service = await listen();
  // Holds the path of each connection, then its texts. One device that sends "rm notes" leaves
  // `['/device', 'rm notes']`.
  const said: string[] = [];
  service.on('connection', (socket, { url }) => {
    said.push(String(url?.split('?')[0]));
    socket.on('message', (text) => {
      said.push(String(text));
      socket.send(`heard ${text}`);
    });
  });

  const gateway = await listen();
  const visits = new Map<string, (socket: WebSocket) => void>();
  let control: WebSocket | undefined;
  gateway.on('connection', (socket, { url = '' }) => {
    socket.on('error', () => {});
    // The path `/tunnel` is the control line. On any other, the rest is an id: `/tunnel/visit-3`
    // resolves the promise waiting under `visit-3`, and an unknown id is ignored.
    if (url !== '/tunnel') return visits.get(url.slice('/tunnel/'.length))?.(socket);
    // A later control line replaces the earlier one, so visits asked for after a reconnect go over
    // the new one.
    control = socket;
    socket.once('message', () =>
      socket.send('{"type":"registered","url":"http://localhost:1/join/abcdefghij"}'),
    );
  });
  let lastVisit = 0;
  /** The computer's connection for a visitor that may not exist. */
  const visit = (port?: number) =>
    new Promise<WebSocket>((arrive) => {
      lastVisit += 1;
      const id = `visit-${lastVisit}`;
      // Stored before the request goes out, so the connection always finds its entry. If the
      // computer refuses, the promise stays pending; without a `port`, `JSON.stringify` leaves
      // that field out.
      visits.set(id, arrive);
      control?.send(JSON.stringify({ type: 'visit', id, port }));
    });

  const tunnel = new TunnelManager({
    ...{ localPort: portOf(service), daemonToken: 'secret', authToken, visibility },
    ...{ hostId: 'desk', hostName: 'Desk', hostKind: 'desktop', accountUrl: account.address },
    portAccess: { mode: 'whitelist', allowedPorts: ports },
    gatewayUrl: `ws://127.0.0.1:${portOf(gateway)}`,
    onStatusChange: () => undefined,
  });
  onTestFinished(() => tunnel.stop());
  await tunnel.start();

  /** A device of the owner, whose messages go through `up` and those of the computer through `down`. */
  async function join(up = honest, down = honest) {
    const relay = await listen();
    relay.on('connection', async (device) => {
      // The device may speak before the computer's connection is there. Its messages wait here and
      // are replayed first, in order; the handlers are swapped without an `await` between, so none
      // is lost or overtaken.
      const early: RawData[] = [];
      const keep = (data: RawData) => early.push(data);
      device.on('message', keep);
      const computer = await visit();
      const pass = (from: WebSocket, to: WebSocket, meddle: Meddle) => {
        // Counted separately for each direction and connection, from 0, so a `Meddle` can pick out
        // one message by its place. A message it drops still counts.
        let index = 0;
        return (data: RawData, isBinary: boolean) => {
          for (const one of meddle(data as Buffer, index)) to.send(one, { binary: isBinary });
          index += 1;
          from.once('close', () => to.close());
        };
      };
      const upwards = pass(device, computer, up);
      device.off('message', keep);
      for (const data of early) upwards(data, false);
      device.on('message', upwards);
      computer.on('message', pass(computer, device, down));
      computer.on('close', () => device.close());
    });
    const heard: string[] = [];
    const states: string[] = [];
    const link = joinComputer({
      ...{ gateway: `ws://127.0.0.1:${portOf(relay)}`, code: 'abcdefghij' },
      ...{ session: 'phone', page: 'first', name: 'A phone' },
      passFor: (key) => ask('/auth/passes', { hostId: 'desk', key }, token),
      open: (address) => new WebSocket(address) as unknown as globalThis.WebSocket,
      onState: ({ kind }) => states.push(kind),
      onText: (text) => heard.push(text),
      onPing: () => undefined,
    });
    onTestFinished(link.stop);
    // Callers get the link once it has been connected, so they can send at once.
    await vi.waitFor(() => expect(states).toContain('connected'));
    return { ...link, heard, states };
  }
  return { said, visit, join, tunnel, control: () => control, servicePort: portOf(service) };
}

/** Before the first text, a device sends its greeting and names the conversation. */
const FIRST = 2;
const reversed: Buffer[] = [];
// Index 0 is the greeting, 1 names the conversation, and "one", "two" and "three" are 2, 3 and 4.
// Each row starts to meddle at 3, so "one" passes untouched before anything goes wrong.
test.each<[what: string, up: Meddle]>([
  ['changes', (data, index) => [index === FIRST + 1 ? Buffer.from(data).fill(1, 9, 10) : data]],
  ['repeats', (data, index) => (index === FIRST + 1 ? [data, data] : [data])],
  ['leaves out', (data, index) => (index === FIRST + 1 ? [] : [data])],
  ['invents', (data, index) => (index === FIRST + 1 ? [Buffer.alloc(40), data] : [data])],
  [
    'reorders',
    (data, index) => {
      if (index <= FIRST) return [data];
      // "two" is held at index 3; at 4 "three" is put in front of it and both go out, as "three",
      // "two". Emptying the list with `splice` leaves nothing of them behind.
      reversed.unshift(data);
      return index === FIRST + 2 ? reversed.splice(0) : [];
    },
  ],
])(
  'a gateway that %s messages ends the connection, and nothing false arrives',
  async (_what, up) => {
    const { join, said } = await startBetween();
    const { send, states, stop } = await join(up);
    for (const text of ['one', 'two', 'three']) send(text);
    await vi.waitFor(() => expect(states).toContain('waiting'));
    stop();
    const texts = said.filter((text) => text !== '/device');
    // What arrived must be a beginning of "one", "two": nothing, the first, or both. A repeated
    // "two" or a "three" makes `texts` differ from the slice and fails.
    expect(['one', 'two'].slice(0, texts.length)).toEqual(texts);
  },
);

test('a gateway can neither come in itself nor with what it has recorded', async () => {
  const recorded: Buffer[] = [];
  const { join, visit, said } = await startBetween();
  const record: Meddle = (data) => {
    recorded.push(data);
    return [data];
  };
  const { send, heard, stop } = await join(record, record);
  send('rm notes');
  await vi.waitFor(() => expect(heard).toEqual(['heard rm notes']));
  stop();
  // Both directions were recorded, so neither the command nor its echo may be readable in passing.
  expect(recorded.map(String).join()).not.toContain('notes');

  const greeting = JSON.parse(String(recorded[0]));
  const { pass: _pass, ...guest } = greeting;
  // Tried in turn: the recorded greeting itself, the same without its pass, with another key, one
  // with nothing but a version, and no object at all. Each must be answered with an error.
  for (const tried of [greeting, guest, { ...greeting, key: 'x' }, { version: 2 }, null]) {
    const computer = await visit();
    computer.send(JSON.stringify(tried));
    const [answer] = await once(computer, 'message');
    expect(JSON.parse(String(answer))).toEqual({ error: expect.any(String) });
    // The rest of the recording is played after the refusal, for as long as the connection is
    // open.
    for (const data of recorded.slice(1)) if (computer.readyState === 1) computer.send(data);
  }
  // One `/device` means that none of the five tries even led to a connection to the service.
  expect(said).toEqual(['/device', 'rm notes']);
});

test('a gateway reaches the shared port and no other, least of all that of the service', async () => {
  let asked = 0;
  const programs = [0, 1].map(() =>
    createServer((_request, response) => {
      asked += 1;
      response.end('peas');
    }).listen(0, '127.0.0.1'),
  );
  await Promise.all(programs.map((program) => once(program, 'listening')));
  onTestFinished(() => {
    for (const program of programs) program.close();
  });
  const [shared = 0, other = 0] = programs.map(portOf);
  const { visit, tunnel, servicePort } = await startBetween({ ports: [shared] });
  const request = 'GET / HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\n\r\n';

  const open = await visit(shared);
  open.send(request);
  expect(String((await once(open, 'message'))[0])).toContain('200 OK');
  // Even with every port open, the service's own port is refused with 4403. The list is then put
  // back, since `other` is to be refused for not being on it.
  await tunnel.setPortAccess({ mode: 'full' });
  const own = await visit(servicePort);
  expect((await once(own, 'close'))[0]).toBe(4403);
  await tunnel.setPortAccess({ mode: 'whitelist', allowedPorts: [shared] });
  // One real port that is not listed, and three numbers that no program can listen on.
  for (const port of [other, 0, -1, 70_000]) {
    const closed = await visit(port);
    closed.send(request);
    expect((await once(closed, 'close'))[0]).toBe(4403);
  }
  // Both programs share this counter, so 1 is the request to `shared` and the refused ones reached
  // nobody.
  expect(asked).toBe(1);
});

test('floods and broken messages of a gateway cost little, and the tunnel comes back', async () => {
  const { visit, control, tunnel, join } = await startBetween({ visibility: 'public' });
  let arrived = 0;
  // Not awaited, because many of these 2000 promises never resolve.
  for (let count = 0; count < 2000; count += 1) void visit().then(() => (arrived += 1));
  await vi.waitFor(() => expect(arrived).toBeGreaterThan(100));
  for (const text of ['{', 'null', '[]', '{"type":"visit","id":{}}', '{"type":"registered"}']) {
    control()?.send(text);
  }
  const first = control();
  // After the malformed messages comes one of 2 MiB. The wait below ends when another control line
  // has taken the place of `first` and the tunnel is running again.
  first?.send('x'.repeat(2 * 1024 * 1024));
  await vi.waitFor(() =>
    expect([control() === first, tunnel.status.status]).toEqual([false, 'running']),
  );
  // More than 100 visits were served, yet far fewer than the 2000 asked for.
  expect(arrived).toBeLessThan(600);
  await tunnel.setVisibility('private');
  // An attempt that fails is repeated from the start, with a new relay and a new link.
  await vi.waitFor(async () => {
    const { send, heard } = await join();
    send('hello');
    await vi.waitFor(() => expect(heard).toEqual(['heard hello']), { timeout: 2000 });
  });
});

test('a gateway that sends the computer elsewhere, or says nothing, is left at the switch-off', async () => {
  let elsewhere = 0;
  const other = createServer(() => undefined).on('upgrade', (_request, socket) => {
    elsewhere += 1;
    socket.destroy();
  });
  await once(other.listen(0, '127.0.0.1'), 'listening');
  const server = createServer().on('upgrade', ({ url }, socket) => {
    const location = `http://127.0.0.1:${portOf(other)}/tunnel`;
    // A path that starts with `/silent` gets no answer and its socket stays open; others are
    // redirected to `other`.
    if (!url?.startsWith('/silent')) {
      socket.end(`HTTP/1.1 302 Found\r\nLocation: ${location}\r\nContent-Length: 0\r\n\r\n`);
    }
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => {
    for (const one of [server, other]) {
      one.closeAllConnections();
      one.close();
    }
  });
  const tunnelTo = (path: string) =>
    new TunnelManager({
      ...{ localPort: 1, daemonToken: 'secret', authToken: 'mine', visibility: 'private' },
      ...{ hostId: 'desk', hostName: 'Desk', hostKind: 'desktop' },
      portAccess: { mode: 'whitelist', allowedPorts: [] },
      gatewayUrl: `ws://127.0.0.1:${portOf(server)}${path}`,
      onStatusChange: () => undefined,
    });
  await expect(tunnelTo('').start()).rejects.toThrow('302');
  // The redirect has to surface as an error and not be followed, so `other` sees no upgrade.
  expect(elsewhere).toBe(0);
  const silent = tunnelTo('/silent');
  // Not awaited yet: no answer will come, and the `stop` 100 ms later is what must make this
  // promise reject.
  const starting = silent.start();
  setTimeout(() => void silent.stop(), 100);
  await expect(starting).rejects.toThrow();
  expect(silent.status.status).toBe('stopped');
});
