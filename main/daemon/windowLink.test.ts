import { existsSync, readFileSync } from 'node:fs';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import {
  endService,
  removeHome,
  runService,
  temporaryHome,
} from '@brenvik/agent-server/test/runningService';
import { WireClient } from '@brenvik/agent-server/test/wireClient';
import { afterAll, expect, test, vi } from 'vitest';
import { fakeWindow } from './test/fakeWindow';
import { WindowLink } from './windowLink';

const home = temporaryHome();
let service = await runService(home);
let hostPort = await portOfHost();

/** The connection to the host runs through here, so that it can be cut at any moment. */
const sockets = new Set<Socket>();
const relay = createServer((socket) => {
  const onward = connect(hostPort, '127.0.0.1');
  for (const [one, other] of [
    [socket, onward],
    [onward, socket],
  ] as const) {
    sockets.add(one);
    one.on('error', () => {}).on('close', () => other.destroy());
    one.pipe(other);
  }
});
await new Promise<void>((open) => relay.listen(0, '127.0.0.1', open));
function cut(): void {
  for (const socket of sockets) socket.destroy();
}

const link = new WindowLink(fakeWindow().window, true, {
  service: { getToken: () => service.token, health: async () => ({}) },
  hostPort: () => (relay.address() as AddressInfo).port,
  hasFallenBack: () => false,
  runService: async () => undefined,
  version: '1.2.3',
});
const type = (text: string) => link.invoke('terminal:write', ['tab', text]);

afterAll(async () => {
  link.close();
  relay.close();
  await endService(service);
  removeHome(home);
});

async function portOfHost(): Promise<number> {
  const control = await WireClient.control(service);
  const { result } = await control.ask('desktopHost.start', {});
  control.close();
  return (result as AddressInfo).port;
}

test('keys typed while the connection breaks again and again arrive once and in order', async () => {
  await link.invoke('terminal:create', ['tab', home, 80, 24]);
  await type('cat > typed\r');
  // Until the command runs, the shell's line editor would take the keys.
  const file = join(home, 'typed');
  await vi.waitFor(() => expect(existsSync(file)).toBe(true), 10_000);
  const typed = Array.from({ length: 300 }, (_, key) => `${key}${key % 10 ? ' ' : '\r'}`);
  const answers: Promise<unknown>[] = [];
  for (const [count, key] of typed.entries()) {
    answers.push(type(key));
    if (count % 20 === 7) cut();
    await pause(Math.random() * 8);
  }
  expect(new Set(await Promise.all(answers))).toEqual(new Set([true]));
  await type('\x04');

  const expected = typed.join('').replaceAll('\r', '\n');
  await vi.waitFor(() => expect(readFileSync(file, 'utf8')).toBe(expected), 5_000);
});

test('what was typed for a shell that has ended does not reach the one in its place', async () => {
  cut();
  const early = type('rm ');
  await endService(service, 'SIGKILL');
  service = await runService(home);
  hostPort = await portOfHost();

  await expect(early).rejects.toThrow('has ended');
  expect(await type('echo typed >> later\r')).toBe(true);
  await vi.waitFor(() => expect(readFileSync(join(home, 'later'), 'utf8')).toBe('typed\n'), 5_000);
});
