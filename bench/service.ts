/*
 * Measures the terminals of a running service in three ways: the echo of single keys, a flood of
 * 100 MB with another terminal answering meanwhile, and the processor time used at rest. The first
 * two are set against the bare parts, a plain pseudo terminal and a headless screen. All share one
 * service and one window, and their order matters: the flood types into the terminal that the echo
 * test has left at its prompt, and the idle test needs the others to be over.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import {
  endService,
  type RunningService,
  removeHome,
  runService,
  temporaryHome,
} from '@brenvik/agent-server/test/runningService';
import { WireClient } from '@brenvik/agent-server/test/wireClient';
import headless from '@xterm/headless';
import { spawn } from 'node-pty';
import type { Measurement } from './measure';
import { median } from './support/median';

const SIZE = { cols: 120, rows: 40 };
const FLOOD_BYTES = 100 * 1024 * 1024;
const KEYS = 300;
const ANSWER_MS = 50;
const IDLE_MS = 10_000;
const IDLE_PERCENT = 1;

/** The roads of a terminal through the built service, against the parts that it is made of. */
export async function measure(): Promise<Measurement[]> {
  const home = temporaryHome();
  const file = join(home, 'build.log');
  mkdirSync(home, { recursive: true });
  writeFileSync(file, buildLog(FLOOD_BYTES));
  const service = await runService(home);
  try {
    const window = await WireClient.window(service);
    for (const id of ['echo', 'flood', 'idle']) {
      await window.ask('terminal:create', id, home, SIZE.cols, SIZE.rows);
    }
    // Gives the three shells time to start and print their prompts.
    await wait(1_500);
    return [await echo(window), ...(await flood(window, file)), await idle(service)];
  } finally {
    await endService(service);
    removeHome(home);
  }
}

/** Lines as a build prints them, some in colour. */
function buildLog(bytes: number): string {
  const lines = Array.from({ length: 1_000 }, (_, index) => {
    // 7919 shares no factor with 1,000, so each of the 1,000 lines names another module: index 1
    // gives 919, index 2 gives 838.
    const path = `packages/part-${index % 37}/src/module-${(index * 7919) % 1_000}.ts`;
    return index % 10
      ? `compiled ${path} in ${index} ms`
      : `\x1b[33mwarning\x1b[0m ${path}: unused`;
  });
  const block = `${lines.join('\n')}\n`;
  // The text is plain ASCII, so its length in characters is also its length in bytes. The last
  // line may be cut off.
  return block.repeat(Math.ceil(bytes / block.length)).slice(0, bytes);
}

async function echo(window: WireClient): Promise<Measurement> {
  const bare = spawn('/bin/cat', [], SIZE);
  // One listener stays attached for the whole test, and each key puts its own resolver in its
  // place before it writes.
  let heard = () => {};
  bare.onData(() => heard());
  const bareMs = await timeKeys(async () => {
    const echoed = new Promise<void>((resolve) => {
      heard = resolve;
    });
    // Without a line end cat receives nothing, so what comes back is the echo of the terminal
    // itself. The same holds on the way through the service.
    bare.write('x');
    await echoed;
  });
  bare.kill();
  await window.ask('terminal:write', 'echo', 'cat\r');
  // The echo of the command has to be printed before the first key, or it would pass for that
  // key's echo.
  await wait(500);
  const throughMs = await timeKeys(async () => {
    const before = window.printedLength('echo');
    void window.ask('terminal:write', 'echo', 'x');
    await window.until(() => window.printedLength('echo') > before);
  });
  // Ctrl+C ends cat and leaves the shell for the flood test.
  await window.ask('terminal:write', 'echo', '\x03');
  return {
    name: 'a key comes back through service and link',
    ratio: throughMs / bareMs,
    limit: 10,
    detail: `${throughMs.toFixed(2)} ms, bare terminal ${bareMs.toFixed(2)} ms`,
  };
}

async function timeKeys(key: () => Promise<void>): Promise<number> {
  const times: number[] = [];
  for (let index = 0; index < KEYS; index += 1) {
    const pressed = performance.now();
    await key();
    times.push(performance.now() - pressed);
    // As a person types, not as a flood.
    await wait(5);
  }
  return median(times);
}

async function flood(window: WireClient, file: string): Promise<Measurement[]> {
  const parts = { terminal: await catInBareTerminal(file), screen: await readInBareScreen(file) };
  // The service is held against the slower part: with 400 ms and 900 ms alone, it may take 1,800
  // ms.
  const slowest = Math.max(parts.terminal, parts.screen);
  const started = performance.now();
  // The shell echoes the command with the sum still unsolved, so done:42 appears only once cat has
  // finished.
  await window.ask('terminal:write', 'flood', `cat ${file}; echo "done:$((6*7))"\r`);
  let isDone = false;
  const answers: number[] = [];
  // Not awaited here, so that the loop below can type while the flood runs. The time is taken the
  // moment the end is seen, not after the last key.
  const finished = window
    .until(() => window.printed('flood').slice(-2_000).includes('done:42'), 120_000)
    .then(() => {
      isDone = true;
      return performance.now() - started;
    });
  while (!isDone) {
    const [before, pressed] = [window.printedLength('echo'), performance.now()];
    void window.ask('terminal:write', 'echo', 'x');
    await window.until(() => window.printedLength('echo') > before, 60_000);
    answers.push(performance.now() - pressed);
    await wait(10);
  }
  const tookMs = await finished;
  const speed = (ms: number) => `${(FLOOD_BYTES / 1024 / 1024 / (ms / 1000)).toFixed(0)} MB/s`;
  const worst = Math.max(...answers);
  return [
    {
      name: '100 MB printed through service and link',
      ratio: tookMs / slowest,
      limit: 2,
      detail: `${speed(tookMs)}, terminal alone ${speed(parts.terminal)}, screen alone ${speed(parts.screen)}`,
    },
    {
      name: 'another terminal answers meanwhile',
      ratio: worst / ANSWER_MS,
      limit: 1,
      detail: `at the latest after ${worst.toFixed(0)} ms, half of the times after ${median(answers).toFixed(1)} ms`,
    },
  ];
}

async function catInBareTerminal(file: string): Promise<number> {
  const started = performance.now();
  const terminal = spawn('/bin/cat', [file], SIZE);
  terminal.onData(() => {});
  await new Promise((ended) => terminal.onExit(ended));
  return performance.now() - started;
}

async function readInBareScreen(file: string): Promise<number> {
  // A terminal device turns each line end into a carriage return and a line feed. The screen is
  // fed without one, so this is done beforehand, outside the measured time.
  const text = readFileSync(file, 'latin1').replaceAll('\n', '\r\n');
  const screen = new headless.Terminal({ ...SIZE, scrollback: 10_000, allowProposedApi: true });
  const started = performance.now();
  for (let at = 0; at < text.length; at += 65_536) {
    // The callback comes when the piece has been processed, so the time covers the parsing and not
    // just the queueing.
    await new Promise<void>((read) => screen.write(text.slice(at, at + 65_536), read));
  }
  return performance.now() - started;
}

/** Three terminals and a window are open, and nothing happens. */
async function idle({ pid }: RunningService): Promise<Measurement> {
  // What the flood left to do should be over before the first reading.
  await wait(3_000);
  const before = cpuMs(pid);
  await wait(IDLE_MS);
  // 100 ms of processor time within 10 seconds is 1 %, a ratio of 1.
  const percent = ((cpuMs(pid) - before) / IDLE_MS) * 100;
  return {
    name: 'the idle service',
    ratio: percent / IDLE_PERCENT,
    limit: 1,
    detail: `${percent.toFixed(2)} % of a core`,
  };
}

/** The system counts in hundredths of a second; the program's name may hold blanks. */
function cpuMs(pid: number): number {
  // Split after the name, the list begins with the state, the third field of the line. Indexes 11
  // and 12 are therefore fields 14 and 15, the time in user and in system mode. Child processes
  // are not included.
  const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]?.split(' ') ?? [];
  return (Number(fields[11]) + Number(fields[12])) * 10;
}
