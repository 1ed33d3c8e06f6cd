/*
 * Measures how long a key takes to come back as an echo from a shell on a remote computer. The
 * first part compares the way through the gateway with a direct connection to the same service,
 * the second types over a slow line while another shell floods it. Both share one server and one
 * computer, and run one after the other so that neither disturbs the times of the other. Each key
 * is timed by timeKeys, which watches the printed length grow.
 */
import { randomBytes } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { WireClient } from '@brenvik/agent-server/test/wireClient';
import { startBadLine } from '@brenvik/local-services/test/badLine';
import {
  type Computer,
  type Device,
  type OwnServer,
  startComputer,
  startDevice,
  startOwnServer,
} from '../main/web/test/remoteDevices';
import type { Measurement } from './measure';
import { median } from './support/median';

const KEYS = 150;
const BEYOND_MS = 3;
const LINE = { delayMs: 10, bytesPerSecond: 1024 * 1024 };
const SLOWER_MS = 100;

/** Keys to a program that answers each at once. */
async function timeKeys(
  write: (key: string) => unknown,
  length: () => number,
  until: (question: () => boolean) => Promise<unknown>,
  keys = KEYS,
): Promise<number[]> {
  const times: number[] = [];
  for (let key = 0; key < keys; key += 1) {
    // Read before the key is written, as an echo that came sooner would otherwise be counted in
    // and the wait would go on.
    const before = length();
    const pressed = performance.now();
    // Not awaited: the time runs until the echo is printed, not until the request is answered.
    void write('x');
    await until(() => length() > before);
    times.push(performance.now() - pressed);
    // A pause of 5 to 20 ms keeps the keys from falling into step with any regular work on the
    // way.
    await wait(5 + Math.random() * 15);
  }
  return times;
}

const keysOf = (device: Device, shell: string, keys?: number) =>
  timeKeys(
    (key) => device.ask('terminal:write', shell, key),
    () => device.printed(shell).length,
    device.until,
    keys,
  );

async function openCat(device: Device, shell: string, home: string): Promise<void> {
  await device.ask('terminal:create', shell, home, 120, 40);
  await device.ask('terminal:write', shell, 'cat\r');
  // The line end after the word shows that the shell has echoed the command. The pause that
  // follows gives cat time to start, so that late output is not taken for the echo of the first
  // key.
  await device.until(() => device.printed(shell).includes('cat\r\n'));
  await wait(300);
}

async function loopback(server: OwnServer, computer: Computer): Promise<Measurement> {
  const window = await WireClient.window(computer.service);
  await window.ask('terminal:create', 'direct', computer.home, 120, 40);
  await window.ask('terminal:write', 'direct', 'cat\r');
  const device = await startDevice(server, computer);
  await openCat(device, 'remote', computer.home);
  const direct: number[] = [];
  const remote: number[] = [];
  // In turns, so that other work on the machine weighs on both alike.
  for (let round = 0; round < 5; round += 1) {
    direct.push(
      ...(await timeKeys(
        (key) => window.ask('terminal:write', 'direct', key),
        () => window.printedLength('direct'),
        (question) => window.until(question),
        KEYS / 5,
      )),
    );
    remote.push(...(await keysOf(device, 'remote', KEYS / 5)));
  }
  device.stop();
  window.close();
  const [directMs, remoteMs] = [median(direct), median(remote)];
  // The ratio is about the difference, not the quotient: 4.5 ms against 3 ms adds 1.5 ms and gives
  // 0.5. It falls below zero when the remote way happens to be faster.
  return {
    name: `what gateway and tunnel add to a key and its echo, in parts of ${BEYOND_MS} ms`,
    ratio: (remoteMs - directMs) / BEYOND_MS,
    limit: 1,
    detail: `${remoteMs.toFixed(2)} ms, the direct way ${directMs.toFixed(2)} ms`,
  };
}

/** On a busy machine a few keys are always late, whatever the line does. */
const slow = (times: readonly number[]) =>
  times.toSorted((one, other) => one - other)[Math.floor(times.length * 0.95)] ?? Number.NaN;
const told = (times: readonly number[]) =>
  `half of the keys after ${median(times).toFixed(0)} ms, 95 % after ${slow(times).toFixed(0)} ms, the last after ${Math.max(...times).toFixed(0)} ms`;

const FLOODS = [
  { name: 'lines of text', command: 'yes "$(seq -s " " 30)"' },
  // Nothing makes it shorter.
  { name: 'random letters', command: 'while :; do cat random; done' },
];

/** A shell prints without pause over a line of 1 MB/s, and the user types in another one. */
async function floods(server: OwnServer, computer: Computer): Promise<Measurement[]> {
  const line = await startBadLine(server.port, LINE);
  const address = `http://localhost:${line.port}`;
  const device = await startDevice(server, computer, { session: 'far', address });
  // The file lies in the home folder, where the shells start, so the command finds it by its bare
  // name. 30,000,000 bytes become 40,000,000 letters in lines of 100.
  writeFileSync(
    join(computer.home, 'random'),
    randomBytes(30_000_000)
      .toString('base64')
      .replace(/.{100}/g, '$&\n'),
  );
  await openCat(device, 'typed', computer.home);
  // Measured once, before any flood, over the same slow line; both floods are compared with it.
  const quiet = await keysOf(device, 'typed', 100);
  const results: Measurement[] = [];
  for (const { name, command } of FLOODS) {
    await device.ask('terminal:create', name, computer.home, 120, 40);
    await device.ask('terminal:write', name, `${command}\r`);
    // Typing starts once the flood is well under way.
    await device.until(() => device.printed(name).length > 100_000);
    const times = await keysOf(device, 'typed', 100);
    results.push({
      name: `what a flood of ${name} over 1 MB/s adds to a key, in parts of ${SLOWER_MS} ms`,
      ratio: (slow(times) - slow(quiet)) / SLOWER_MS,
      limit: 1,
      detail: `${told(times)}, on the quiet line ${told(quiet)}`,
    });
    // Ended before the next round, or two floods would share the line.
    await device.ask('terminal:kill', name);
  }
  device.stop();
  line.stop();
  return results;
}

/** The way of a phone: its browser, the gateway, the tunnel, the service, a shell, and back. */
export async function measure(): Promise<Measurement[]> {
  const server = await startOwnServer();
  const computer = await startComputer(server);
  try {
    return [await loopback(server, computer), ...(await floods(server, computer))];
  } finally {
    await computer.stop();
    await server.stop();
  }
}
