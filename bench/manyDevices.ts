/*
 * Connects 200 devices to one computer through one gateway, then measures two things in order: how
 * long a key takes to come back on each device, and how long all of them need to reconnect after
 * the gateway restarts. Each device has a numbered shell, and its place in the list is that
 * number. The memory figure is read between the two, while the devices are still connected.
 */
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

const DEVICES = 200;
const AT_ONCE = 5;
const ANSWER_MS = 100;
const BACK_MS = 30_000;

const shellOf = (number: number) => `shell-${number}`;

/** Each has a shell of its own, in which a program answers every key. */
async function openDevice(server: OwnServer, computer: Computer, number: number): Promise<Device> {
  const device = await startDevice(server, computer, { session: `device-${number}` });
  await device.ask('terminal:create', shellOf(number), computer.home, 80, 24);
  // The shell has to exist before anything is written to it. The carriage return is the Enter key
  // that starts `cat`.
  await device.ask('terminal:write', shellOf(number), 'cat\r');
  return device;
}

/** From a key to its echo, at one device after the other. */
async function timeAnswers(devices: readonly Device[]): Promise<number[]> {
  const times: number[] = [];
  // The index serves as the shell number. That holds because `Promise.all` keeps the order of its
  // input and the groups are added in sequence.
  for (const [number, device] of devices.entries()) {
    const pressed = performance.now();
    // The answer to the write is not awaited: the time ends when the letters are printed. Each
    // shell gets them once, so earlier output cannot pass for the echo.
    void device.ask('terminal:write', shellOf(number), 'qzw');
    await device.until(() => device.printed(shellOf(number)).includes('qzw'));
    times.push(performance.now() - pressed);
  }
  return times;
}

/** A gateway with many devices that all have a live shell on one computer. */
export async function measure(): Promise<Measurement[]> {
  const server = await startOwnServer();
  const computer = await startComputer(server);
  const devices: Device[] = [];
  try {
    // Five devices connect at a time, in 40 groups. `DEVICES` must stay a multiple of `AT_ONCE`,
    // or the last group would add too many.
    for (let number = 0; number < DEVICES; number += AT_ONCE) {
      const next = Array.from({ length: AT_ONCE }, (_, index) => number + index);
      devices.push(...(await Promise.all(next.map((one) => openDevice(server, computer, one)))));
    }
    const times = await timeAnswers(devices);
    const { bytes } = await server.held();

    // Emptied before the restart, otherwise the old `connected` would count as being back.
    for (const { states } of devices) states.length = 0;
    const left = performance.now();
    await server.restart();
    const isBack = ({ states }: Device) => states.at(-1)?.kind === 'connected';
    await Promise.all(devices.map((device) => device.until(() => isBack(device), 60_000)));
    const backMs = performance.now() - left;
    return [
      {
        name: `a key and its echo with ${DEVICES} devices, in parts of ${ANSWER_MS} ms`,
        ratio: median(times) / ANSWER_MS,
        limit: 1,
        detail: `half of the times after ${median(times).toFixed(1)} ms, at the latest after ${Math.max(...times).toFixed(0)} ms; the gateway holds ${(bytes / 1024 / 1024).toFixed(0)} MB`,
      },
      {
        name: `until all of them are back after a crash of the gateway, in parts of ${BACK_MS / 1000} s`,
        ratio: backMs / BACK_MS,
        limit: 1,
        detail: `${(backMs / 1000).toFixed(1)} s`,
      },
    ];
  } finally {
    // Devices stop first, then the computer, and last the server they all use.
    for (const device of devices) device.stop();
    await computer.stop();
    await server.stop();
  }
}
