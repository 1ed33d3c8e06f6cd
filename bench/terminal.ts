/*
 * Compares the terminals of the host with a bash started directly through node-pty: the echo of
 * single keys, a flood of 100 MB, and keys in one terminal while another one floods. The host runs
 * inside this process, without a window, and both kinds of terminal are used through the same
 * small interface. Terminals for keys are first silenced so that they send nothing but echoes,
 * while those for floods keep a shell that takes commands. All of them are opened before the first
 * measurement.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { HostCore } from '@brenvik/host';
import { startTerminals } from '@brenvik/host/terminal/startTerminals';
import { createHostBus } from '@brenvik/host-core';
import { spawn } from 'node-pty';
import type { Measurement } from './measure';
import { median } from './support/median';

const KEYS = 300;
const FLOOD_MB = 100;
/**
 * A line has 91 characters with its line break, so the flood file gets 1,098,902 of them, just
 * over 100 MB.
 */
const LINE = `${'The quick brown fox jumps over the lazy dog. '.repeat(2)}\n`;

/** A terminal without us: what we are measured against. */
interface Road {
  readonly write: (data: string) => unknown;
  /**
   * Returns the function that stops listening.
   */
  readonly onData: (heard: (data: string) => void) => () => void;
}

const nobody = async () => null;
/**
 * Stands in for the desktop: `locale` answers directly with a text, and any other name gives a
 * function that resolves to null.
 */
const desktop = new Proxy({} as HostCore['desktop'], {
  get: (_, name) => (name === 'locale' ? () => 'en' : nobody),
});

function startHost(stateDir: string) {
  const core: HostCore = { ...createHostBus(), desktop, stateDir };
  const stop = startTerminals(core);
  const page = { clientId: 'window:1', kind: 'window', userId: null } as const;
  // Goes through the router with the identity of a window, the way a call from a page would be
  // handed over.
  const invoke = (channel: string, ...args: unknown[]) => core.router.invoke(page, channel, args);
  async function open(id: string): Promise<Road> {
    await invoke('terminal:create', id, stateDir, 80, 24);
    return {
      write: (data) => invoke('terminal:write', id, data),
      onData: (heard) =>
        core.events.subscribe(({ channel, args }) => {
          // The bus carries the events of all terminals, so each road picks its own by the id in
          // the channel.
          if (channel === `terminal:data:${id}`) heard(String(args[0]));
        }),
    };
  }
  return { open, stop };
}

function openBare(cwd: string): Road {
  const pty = spawn('/bin/bash', ['--login'], { cwd, cols: 80, rows: 24 });
  return {
    write: (data) => pty.write(data),
    onData: (heard) => {
      const subscription = pty.onData(heard);
      return () => subscription.dispose();
    },
  };
}

/**
 * Resolves once the text has come out of the terminal. It hears only what arrives after the call,
 * so it must be called before the command is written.
 */
function seen(road: Road, text: string): Promise<void> {
  return new Promise((resolve) => {
    let all = '';
    const stop = road.onData((data) => {
      // Keeping the end of the earlier output finds a text that arrives in two pieces, such as
      // `flood-` and `over`, without holding the whole flood in memory.
      all = (all + data).slice(-1000);
      if (!all.includes(text)) return;
      stop();
      resolve();
    });
  });
}

/** The time from each key to its echo, sorted. */
async function echoTimes(road: Road, keys: number, betweenMs: number): Promise<number[]> {
  const times: number[] = [];
  for (let key = 0; key < keys; key += 1) {
    await pause(betweenMs);
    const start = performance.now();
    // Listens before the key is written, so a quick echo is not missed. Any output counts as the
    // echo, which is why the terminal must be silent otherwise.
    const echo = new Promise<void>((resolve) => {
      const stop = road.onData(() => {
        stop();
        resolve();
      });
    });
    await road.write('x');
    await echo;
    times.push(performance.now() - start);
  }
  // Ascending order matters to `measure`, which takes the last entry as the slowest.
  return times.sort((one, other) => one - other);
}

async function floodSeconds(road: Road, file: string): Promise<number> {
  const start = performance.now();
  const end = seen(road, 'flood-over');
  // The shell echoes the command as typed, with the quotes inside the word. Only the output of
  // `echo` has the word without them, so the wait cannot end at the command itself.
  await road.write(`cat ${file}; echo flood-'over'\r`);
  await end;
  return (performance.now() - start) / 1000;
}

async function onlyEcho(road: Road): Promise<Road> {
  const ready = seen(road, 'all-set');
  // Without line mode `cat` receives each key at once instead of waiting for a line break, and
  // throws it away. What comes back is then only the echo of the terminal. The quotes again keep
  // the typed command from counting as the answer.
  await road.write("stty -icanon; echo all-'set'; cat > /dev/null\r");
  await ready;
  // The word is printed before `cat` starts, so this gives it time to begin.
  await pause(200);
  return road;
}

export async function measure(): Promise<Measurement[]> {
  const folder = mkdtempSync(join(tmpdir(), 'brenvik-bench-'));
  const file = join(folder, 'flood.txt');
  writeFileSync(file, LINE.repeat(Math.ceil((FLOOD_MB * 1e6) / LINE.length)));
  const host = startHost(folder);
  const bareFlood = openBare(folder);
  const [bare, ours, flood, other] = [
    await onlyEcho(openBare(folder)),
    await onlyEcho(await host.open('keys')),
    await host.open('flood'),
    await onlyEcho(await host.open('other')),
  ];
  try {
    const bareMs = median(await echoTimes(bare, KEYS, 5));
    const oursMs = median(await echoTimes(ours, KEYS, 5));

    const bareSeconds = await floodSeconds(bareFlood, file);
    const memoryBefore = process.memoryUsage().rss;
    // Not awaited yet, so that the keys below are typed while the flood runs.
    const flooding = floodSeconds(flood, file);
    const duringMs = await echoTimes(other, 60, 10);
    const seconds = await flooding;
    // The memory of this whole process, in which the host runs, so output piling up in the host
    // would show here.
    const grownMb = Math.round((process.memoryUsage().rss - memoryBefore) / 1e6);

    const late = duringMs.at(-1) ?? 0;
    // Only the delay beyond the bare terminal counts for the first result: 3 ms against 2 ms gives
    // 0.5, and a faster key gives 0 instead of a negative ratio.
    return [
      {
        name: 'A key and its echo, beyond the bare terminal, in parts of 2 ms',
        ratio: Math.max(0, oursMs - bareMs) / 2,
        limit: 1,
        detail: `${oursMs.toFixed(2)} ms, bare ${bareMs.toFixed(2)} ms`,
      },
      {
        name: `A flood of ${FLOOD_MB} MB against the bare terminal`,
        ratio: seconds / bareSeconds,
        limit: 2,
        detail: `${seconds.toFixed(2)} s, bare ${bareSeconds.toFixed(2)} s, memory +${grownMb} MB`,
      },
      {
        name: 'The slowest key of another terminal during the flood, in parts of 50 ms',
        ratio: late / 50,
        limit: 1,
        detail: `${late.toFixed(1)} ms, median ${median(duringMs).toFixed(1)} ms`,
      },
    ];
  } finally {
    // The terminals work in this folder, so the host is stopped before it is removed.
    host.stop();
    rmSync(folder, { recursive: true, force: true });
  }
}
