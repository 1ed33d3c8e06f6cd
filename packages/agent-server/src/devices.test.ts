/*
 * Starts one service for both tests and checks, over HTTP and WebSocket, what a paired device or
 * guest gets to see and when it is turned away. The order of the tests matters: the first expects
 * a service without a host and then plays the host itself, while the second first opens a window.
 */
import { once } from 'node:events';
import { afterAll, beforeAll, expect, test } from 'vitest';
import WebSocket from 'ws';
import {
  endService,
  type RunningService,
  removeHome,
  runService,
  temporaryHome,
} from './test/runningService';
import { WireClient } from './test/wireClient';

const home = temporaryHome();
let service: RunningService;
beforeAll(async () => {
  service = await runService(home);
});
afterAll(async () => {
  await endService(service);
  removeHome(home);
});

const headers = () => ({ Authorization: `Bearer ${service.token}` });
const route = async (method: string, path: string) => {
  const answer = await fetch(`http://127.0.0.1:${service.port}${path}`, {
    method,
    headers: headers(),
  });
  return { status: answer.status, body: await answer.json() };
};
/**
 * An upgrade that is accepted does not emit this event, so the test would time out. The empty
 * listener catches errors that come after `once` has removed its own.
 */
const refusal = async (path: string) => {
  const socket = new WebSocket(`ws://127.0.0.1:${service.port}${path}`, { headers: headers() });
  socket.on('error', () => {});
  const [, response] = await once(socket, 'unexpected-response');
  return response.statusCode;
};

test('while the app runs the host, it answers the devices, and each gets the events that it may see', async () => {
  expect(await refusal('/device?session=phone')).toBe(503);
  const app = await WireClient.open(service, `/provider?token=${service.token}`);
  const asked: { id: number; channel: string; from: string; guest: boolean }[] = [];
  app.socket.on('message', (data) => {
    const message = JSON.parse(String(data));
    if (message.type !== 'invoke') return;
    asked.push(message);
    app.write({ id: message.id, type: 'response', result: message.args });
  });
  const owner = await WireClient.open(service, '/device?session=phone&name=Phone');
  const guest = await WireClient.open(service, '/guest?session=phone');
  expect(await owner.ask('fs:readFile', '/a')).toEqual({
    id: 'w1',
    type: 'response',
    result: ['/a'],
  });
  expect(await guest.ask('fs:readFile', '/a')).toMatchObject({ error: expect.any(String) });
  expect(await owner.ask('secrets:load')).toMatchObject({ error: expect.any(String) });
  // The match includes the length of the list: the guest's read and `secrets:load` were answered
  // without reaching the app.
  expect(asked).toMatchObject([{ channel: 'fs:readFile', from: 'phone', guest: false }]);

  for (const channel of ['settings:changed', 'auth:stateChanged', 'place:changed']) {
    app.write({ type: 'event', channel, args: [], ts: 1 });
  }
  // `place:changed` is sent last, so once two events are here, a forwarded `auth:stateChanged`
  // would stand between them.
  await owner.until(() => owner.events.length > 1);
  expect(owner.events.map(({ channel }) => channel)).toEqual(['settings:changed', 'place:changed']);
  // The round trip gives events sent earlier time to arrive, so that the empty list is not just a
  // list read too soon.
  await guest.ask('place:get');
  expect(guest.events).toEqual([]);
  app.close();
  await once(owner.socket, 'close');
});

test('a device that the owner disconnects comes back neither under its id nor with its sign-in', async () => {
  (await WireClient.window(service)).close();
  const device = await WireClient.open(
    service,
    '/device?session=tab%2Flet&name=Tablet&signIn=first',
  );
  expect((await route('GET', '/remote/status')).body).toMatchObject({
    connectedClients: 1,
    sessions: [{ id: 'tab/let', name: 'Tablet', isGuest: false }],
  });
  // Listening starts before the request, since the socket may close before the HTTP answer has
  // been read.
  const closed = once(device.socket, 'close');
  expect((await route('DELETE', '/api/sessions/tab%2Flet')).status).toBe(200);
  expect((await closed)[0]).toBe(4410);
  // Each line changes one half of the identity, so the id and the sign-in must each be refused
  // alone.
  expect(await refusal('/device?session=tab%2Flet&signIn=second')).toBe(410);
  expect(await refusal('/device?session=other&signIn=first')).toBe(410);
});
