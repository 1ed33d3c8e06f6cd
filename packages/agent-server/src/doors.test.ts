/*
 * Knocks at the service from outside with HTTP, WebSocket and bare TCP connections, and checks who
 * is let in and how broken input is answered. The tests share one service, so none of them may
 * stop it: the shutdown requests here lack the token or use the wrong method. Only the last test
 * starts services of its own, in a separate home.
 */
import { once } from 'node:events';
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { connect } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { RUNS_ALREADY } from '@brenvik/remote-protocol';
import { afterAll, beforeAll, expect, test } from 'vitest';
import WebSocket from 'ws';
import {
  endService,
  type RunningService,
  removeHome,
  runService,
  spawnService,
  temporaryHome,
} from './test/runningService';
import { WireClient } from './test/wireClient';

const home = temporaryHome();
let service: RunningService;
beforeAll(async () => {
  service = await runService(home);
  // The endpoint for clients opens when the host has started.
  (await WireClient.window(service)).close();
});
afterAll(async () => {
  await endService(service);
  removeHome(home);
});

const address = (path: string, scheme = 'http') => `${scheme}://127.0.0.1:${service.port}${path}`;
const bearer = (token: string) => ({ Authorization: `Bearer ${token}` });

test('the token is for the owner alone, and the service listens nowhere but on 127.0.0.1', async () => {
  // The mode also holds the file type, which the mask removes: 0o100600 becomes 0o600.
  const modeOf = (name: string) => statSync(join(service.stateDir, name)).mode & 0o777;
  expect([modeOf('daemon.token'), modeOf('')]).toEqual([0o600, 0o700]);
  const elsewhere = connect({ port: service.port, host: '127.0.0.2' });
  expect(await once(elsewhere, 'error')).toMatchObject([{ code: 'ECONNREFUSED' }]);
});

// The method is part of a route's name, so `GET /shutdown` is unknown and `POST /health` lacks the
// exemption from the token. `/constructor` must not find a property that objects inherit.
test.each([
  ['GET', '/health', 'no token', 200],
  ['GET', '/info', 'the token', 200],
  ['GET', '/remote/status', 'the token', 200],
  ['GET', '/info', 'no token', 401],
  ['GET', '/info', 'a wrong token', 401],
  ['POST', '/shutdown', 'a wrong token', 401],
  ['POST', '/health', 'no token', 401],
  ['GET', '/constructor', 'the token', 404],
  ['GET', '/shutdown', 'the token', 404],
  ['DELETE', '/api/sessions/nobody', 'the token', 404],
])('%s %s with %s is answered with %i', async (method, path, who, status) => {
  const tokens: Record<string, string> = { 'the token': service.token, 'a wrong token': 'x' };
  const headers = tokens[who] ? bearer(tokens[who]) : undefined;
  const answer = await fetch(address(path), { method, headers });
  expect([answer.status, typeof (await answer.json())]).toEqual([status, 'object']);
});

// A token in the address counts for `/provider` alone, so even the right one fails at `/client`.
// The token is checked before the path, which is why `/elsewhere` needs the right one to get as
// far as 404.
test.each([
  ['/host', 'x', 401],
  ['/client', '', 401],
  ['/provider?token=x', '', 401],
  ['/client?token=the-token', '', 401],
  ['/elsewhere', 'the-token', 404],
])('the socket %s with the token "%s" is refused with %i', async (path, token, status) => {
  // The table is built before `beforeAll` has run, when there is no token yet, so it holds a
  // placeholder.
  const real = (text: string) => text.replace('the-token', service.token);
  const headers = token ? bearer(real(token)) : {};
  const socket = new WebSocket(address(real(path), 'ws'), { headers });
  socket.on('error', () => {});
  const [, response] = await once(socket, 'unexpected-response');
  expect(response.statusCode).toBe(status);
});

// Code 1007 answers text that is no valid message, such as an `id` that is a string where
// `readCall` wants a number. Code 1002 answers a readable message that does not fit the handshake:
// a call before the hello, or protocol version 99.
test.each([
  ['/host', '{"type":"inv', 1007],
  ['/host', '{"type":"invoke","id":"1","channel":"term.list"}', 1007],
  ['/client', 'null', 1007],
  ['/client', '{"type":"constructor"}', 1007],
  ['/client', '{"type":"invoke","id":"w1","channel":"place:get"}', 1002],
  [
    '/client',
    '{"type":"hello","protocolVersion":99,"client":{"kind":"x"},"capabilities":[]}',
    1002,
  ],
])('%s closes the connection that sends %s', async (path, text, code) => {
  const client = await WireClient.open(service, path);
  client.socket.send(text);
  const [closedWith] = await once(client.socket, 'close');
  expect(closedWith).toBe(code);
});

test('a call with wrong arguments, and one that does not exist, fail with words', async () => {
  const control = await WireClient.control(service);
  const window = await WireClient.window(service);
  const answers = [
    await control.ask('term.pin', 7),
    await control.ask('watcher.start', { projectPath: 1 }),
    await control.ask('toString'),
    await window.ask('fs:readFile', { path: '/' }),
    await window.ask('constructor'),
    await window.ask('desktopHost:elsewhere'),
  ];
  // At least two words are required, so a missing error or a bare code fails here.
  for (const { error } of answers) expect(error).toMatch(/\w+ .*\w+/);
  expect(answers[2]).toMatchObject({ ok: false, error: 'Unknown channel: toString' });
  control.close();
  window.close();
});

test('a window that connects, perhaps again, hears how far the log of the company has come', async () => {
  const window = await WireClient.window(service);
  // The window asks for nothing; the event comes by itself. `beforeAll` has already opened a
  // window, so this is a repeated connection.
  const isNews = ({ channel }: { channel: string }) => channel === 'hq:event';
  const { args } = await window.until(() => window.events.find(isNews));
  expect(args).toEqual([{ snapshot: { origin: expect.any(Number), lastSeq: 0 } }]);
  window.close();
});

test('an unknown one-way message leaves the connection as it was', async () => {
  const window = await WireClient.window(service);
  // One-way messages carry no id and get no answer. The call after the loop, on the same
  // connection, shows that it survived them.
  for (const channel of ['desktopHost:elsewhere', 'constructor', 'terminal:data:t']) {
    window.write({ type: 'send', channel, args: [] });
  }
  expect(await window.ask('place:get')).toMatchObject({ type: 'response' });
  window.close();
});

test('invalid data, incomplete messages and thousands of dropped connections do no harm', async () => {
  // Both figures come from Linux's `/proc`; `VmRSS` is in kB.
  const openFiles = () => readdirSync(`/proc/${service.pid}/fd`).length;
  const memory = () =>
    Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${service.pid}/status`, 'utf8'))?.[1]);
  // The handshake is written by hand so that broken frames can follow it at once, which a
  // WebSocket client would not send.
  const upgrade = (path: string, token: string) =>
    `GET ${path} HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n` +
    `Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\r\n` +
    `Authorization: Bearer ${token}\r\n\r\n`;
  const noise = [
    '\x00\xff\xfe'.repeat(500),
    'GET /health HT',
    'POST /shutdown HTTP/1.1\r\nContent-Length: 999999\r\n\r\nhalf',
    `GET /${'a'.repeat(100_000)} HTTP/1.1\r\n\r\n`,
    upgrade('/client', 'x'),
    ...['/host', '/client', '/provider'].flatMap((path) => [
      upgrade(path, service.token),
      // One frame is incomplete, one is too long and one has no mask.
      `${upgrade(path, service.token)}\x81\xfe\x10`,
      `${upgrade(path, service.token)}\x81\xff\x7f\xff\xff\xff\xff\xff\xff\xff`,
      `${upgrade(path, service.token)}\x81\x02{}`,
    ]),
  ];
  // The 17 kinds of noise and the 7 delays share no factor, so every pairing occurs within 119
  // rounds. As `latin1`, each character becomes one byte; UTF-8 would make two of `\xff`.
  const shout = async (round: number) => {
    const socket = connect(service.port, '127.0.0.1');
    socket.on('error', () => {});
    socket.write(Buffer.from(noise[round % noise.length] ?? '', 'latin1'));
    await wait(round % 7);
    socket.destroy();
  };
  const before = openFiles();
  for (let round = 0; round < 3_000; round += 100) {
    await Promise.all(Array.from({ length: 100 }, (_, index) => shout(round + index)));
  }
  // The first 3,000 connections let the process grow to its working size. Only growth during the
  // second 3,000 counts, and it must stay below about 30 MB.
  const calm = memory();
  for (let round = 0; round < 3_000; round += 100) {
    await Promise.all(Array.from({ length: 100 }, (_, index) => shout(round + index)));
  }
  // The service may notice dropped connections a little later, hence the polling.
  await expect.poll(openFiles).toBeLessThanOrEqual(before + 2);
  expect(memory() - calm).toBeLessThan(30_000);
  expect((await fetch(address('/health'))).status).toBe(200);
});

test('of services that start at once for one state directory, a single one stays', async () => {
  const other = temporaryHome();
  const started = Array.from({ length: 4 }, () => spawnService(other));
  // The services that lose the race exit with this code, so three such exits leave one process,
  // whose `exitCode` is still null.
  await expect
    .poll(() => started.filter(({ exitCode }) => exitCode === RUNS_ALREADY).length)
    .toBe(3);
  const [left] = started.filter(({ exitCode }) => exitCode === null);
  const pidFile = join(other, 'state/daemon.pid');
  // While the file is missing, the expression is false and the polling goes on. The file must name
  // the survivor, not a service that gave up.
  await expect
    .poll(() => existsSync(pidFile) && readFileSync(pidFile, 'utf8'))
    .toBe(`${left?.pid}`);
  if (left) await endService({ process: left });
  // An orderly stop exits with 0 and takes the pid file away.
  expect([left?.exitCode, existsSync(pidFile)]).toEqual([0, false]);
  removeHome(other);
});
