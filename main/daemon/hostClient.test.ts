/*
 * Tests the client over a real WebSocket against a small server that records what it hears and
 * sends what a test dictates. The address given to the client reads a mutable object, so a test
 * can change the token or the health check between two attempts to connect. Each test gets its own
 * server and client, and call ids therefore start at 1.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type WebSocket, WebSocketServer } from 'ws';
import { HostClient, PING_MS } from './hostClient';

/** A service that says whatever a test wants it to say. */
async function fakeService() {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0, path: '/host' });
  await once(server, 'listening');
  const heard: Record<string, unknown>[] = [];
  let socket: WebSocket | undefined;
  server.on('connection', (connected) => {
    // The newest connection replaces the one before, so the helpers below act on the current one
    // after a reconnect.
    socket = connected;
    connected.on('message', (data) => heard.push(JSON.parse(String(data))));
  });
  const files = { token: 'secret', isOurs: true };
  const client = new HostClient({
    getPort: () => (server.address() as AddressInfo).port,
    getToken: () => files.token,
    health: async () => (files.isOurs ? {} : null),
  });
  // The client stops first, or it would try to connect again when its socket ends.
  onTestFinished(() => {
    client.stop();
    server.close();
    socket?.terminate();
  });
  return {
    client,
    files,
    heard,
    // Strings arrive as text messages and buffers as binary ones, which the client reads in
    // different ways; the cast only satisfies the type.
    say: (data: unknown) => socket?.send(data as string),
    drop: () => socket?.terminate(),
    // A paused socket stays open but reads no pings, so no pong goes back.
    hang: () => socket?.pause(),
  };
}
const answer = (id: number, rest: object) => JSON.stringify({ type: 'response', id, ...rest });

test('answers find their calls in any order, failures keep their words, and noise changes nothing', async () => {
  const { client, heard, say } = await fakeService();
  client.start();
  expect(await client.waitForConnect()).toBe(true);
  const calls = ['one', 'two', 'three'].map((channel) => client.invoke(channel, channel));
  await vi.waitFor(() => expect(heard).toHaveLength(3));
  // Broken JSON, a value that is no object and an unknown id must leave the three calls waiting.
  // Call 2 is answered before call 1.
  for (const text of ['{', 'null', answer(9, { ok: true }), answer(2, { ok: true, result: 'b' })]) {
    say(text);
  }
  say(answer(1, { ok: false, error: 'Unknown channel: one' }));
  say(answer(3, { ok: false, error: '' }));

  expect(heard[0]).toEqual({ type: 'invoke', id: 1, channel: 'one', args: ['one'] });
  expect(await Promise.allSettled(calls)).toMatchObject([
    { reason: { message: 'Unknown channel: one' } },
    { value: 'b' },
    { reason: { message: 'Daemon invoke failed' } },
  ]);
});

test('a lost connection fails what was asked, comes back by itself, and counts on', async () => {
  const { client, heard, say, drop } = await fakeService();
  await expect(client.invoke('early')).rejects.toThrow('Daemon host channel not connected');
  client.start();
  await client.waitForConnect();
  const lost = client.invoke('lost');
  // Running out of time ends this call alone; the one before it stays pending until the connection
  // drops.
  const late = client.invokeTimed('late', 30);
  await expect(late).rejects.toThrow('Daemon invoke timeout: late');
  drop();
  // The client lets go of its socket before it fails the calls, so the next wait cannot be met by
  // the old connection.
  await expect(lost).rejects.toThrow('Daemon host channel closed');
  expect(await client.waitForConnect()).toBe(true);
  const again = client.invoke('again');
  // The early call failed before it took an id, the lost one took 1 and the late one 2. Ids are
  // not reused after a reconnect.
  await vi.waitFor(() => expect(heard.at(-1)).toMatchObject({ channel: 'again', id: 3 }));
  say(answer(3, { ok: true }));
  expect(await again).toBeUndefined();
});

test('the connection to a service that answers stays, and that to one that hangs is cut', async () => {
  // Only intervals are faked, because the pings use one. The network, the pauses and the delay
  // before a reconnect need real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  const { client, hang } = await fakeService();
  let lost = 0;
  client.on('disconnect', () => {
    lost += 1;
  });
  client.start();
  await client.waitForConnect();
  const passTime = async () => {
    for (let tick = 0; tick < 5; tick += 1) {
      vi.advanceTimersByTime(PING_MS);
      // Gives a pong time to arrive before the next tick.
      await pause(20);
    }
  };
  await passTime();
  expect(lost).toBe(0);
  hang();
  // Three ticks send pings that nobody answers, and the fourth cuts the connection. The reconnect
  // takes at least 250 ms, so the fifth tick finds nothing to cut.
  await passTime();
  expect(lost).toBe(1);
});

test('without a token, or before the service is known as ours, nothing is connected', async () => {
  const { client, files } = await fakeService();
  Object.assign(files, { token: '', isOurs: false });
  client.start();
  expect(await client.waitForConnect(300)).toBe(false);
  files.token = 'secret';
  // Attempts fall at about 0, 250 and 750 ms, so this wait covers one that has a token but fails
  // the health check. The next comes at about 1750 ms, well within the default wait below.
  expect(await client.waitForConnect(600)).toBe(false);
  files.isOurs = true;
  expect(await client.waitForConnect()).toBe(true);
});

test('bytes of a session reach their listeners; a frame that is shorter than it says is dropped', async () => {
  const { client, say } = await fakeService();
  client.start();
  await client.waitForConnect();
  const heard: unknown[] = [];
  client.on('term.data', (frame) => heard.push(frame));
  client.on('tunnel.status', (status) => heard.push(status));
  // Builds a four-byte big-endian length and the text. The length can be made to lie; the default
  // counts characters, which equals bytes for the ASCII names used here.
  const name = (text: string, length = text.length) => {
    const size = Buffer.alloc(4);
    size.writeUInt32BE(length);
    return Buffer.concat([size, Buffer.from(text)]);
  };
  // The name claims to end at byte 104 of a frame that has 20.
  say(Buffer.concat([Buffer.of(1), name('term.data', 99), name('s1')]));
  say(Buffer.concat([Buffer.of(2), name('term.data'), name('s1')]));
  say(Buffer.concat([Buffer.of(1), name('term.data'), name('s1'), Buffer.from('ls')]));
  // A frame without data still reaches the listener, with an empty buffer.
  say(Buffer.concat([Buffer.of(1), name('term.data'), name('s1')]));
  say(JSON.stringify({ type: 'event', channel: 'tunnel.status', payload: { status: 'running' } }));

  // Messages keep their order on one connection, so once the last event is here, the two bad
  // frames have been handled too.
  await vi.waitFor(() => expect(heard).toHaveLength(3));
  expect(heard).toEqual([
    { sessionId: 's1', data: Buffer.from('ls') },
    { sessionId: 's1', data: Buffer.alloc(0) },
    { status: 'running' },
  ]);
});
