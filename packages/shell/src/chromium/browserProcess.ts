import { spawn } from 'node:child_process';
import { readlinkSync, statfsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import { run } from '../system/run';
import { Pipe } from './protocol';

/** How long the browser of a killed app may take to end by itself. It does not end if it had only just started. */
const PROFILE_WAIT_MS = 2000;
const QUIT_WAIT_MS = 5000;
const NEEDED_BYTES = 20 * 1024 * 1024;

export interface BrowserProcess {
  readonly pid: number | undefined;
  readonly pipe: Pipe;
  /** Resolves when the browser has ended, with a sentence that tells why. */
  readonly ended: Promise<string>;
  stop(): Promise<void>;
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** Reads the lock of the profile: a link whose target names the computer and the process. */
function profileOwner(profile: string): { host: string; pid: number } | undefined {
  try {
    const [, host = '', pid] =
      /^(.*)-(\d+)$/.exec(readlinkSync(join(profile, 'SingletonLock'))) ?? [];
    return { host, pid: Number(pid) };
  } catch {
    return undefined;
  }
}

/** "" for a process that has ended, also if it is still listed. */
async function commandOf(pid: number): Promise<string> {
  if (process.platform === 'linux') {
    const text = await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '');
    return text.replaceAll('\0', ' ');
  }
  const ran = await run('ps', ['-ww', '-o', 'command=', '-p', String(pid)], { seconds: 5 });
  return ran?.output.toString().trim() ?? '';
}

/** Waits until no browser uses the profile. A second one would hand its windows to the first and end. */
async function waitForProfile(profile: string): Promise<void> {
  for (const end = Date.now() + PROFILE_WAIT_MS; ; await pause(50)) {
    const owner = profileOwner(profile);
    if (!owner) return;
    if (owner.host !== hostname()) {
      throw new Error(
        `${profile} is in use on the computer ${owner.host}. If it is not, delete the file SingletonLock in it.`,
      );
    }
    if (!isRunning(owner.pid)) return;
    if (Date.now() < end) continue;
    const command = await commandOf(owner.pid);
    if (!command) return;
    // We hold the lock of this folder, so the app that started this browser has ended.
    const marks = [`--user-data-dir=${profile}`, '--remote-debugging-pipe'];
    if (!marks.every((mark) => command.includes(mark))) {
      throw new Error(
        `${profile} is in use by another browser, process ${owner.pid}. End it first.`,
      );
    }
    if (isRunning(owner.pid)) process.kill(owner.pid, 'SIGKILL');
  }
}

/** A sentence if the disk is full, because the browser's own message does not say so. */
export function lackOfRoom(profile: string): string | undefined {
  const { bavail, bsize } = statfsSync(profile);
  return bavail * bsize < NEEDED_BYTES
    ? `The disk is full; the browser found no room in ${profile}.`
    : undefined;
}

function reasonOf(result: string, errors: string): string {
  // "[process:thread:time:ERROR:source.cc:line] what happened"; the first one is the cause, save for usual noise.
  const said = errors
    .split('\n')
    .filter((line) => /:(ERROR|FATAL):/.test(line) && !/dbus|gpu|Broken pipe/i.test(line))
    .map((line) => line.replace(/^\[[^\]]*\]\s*/, '').trim())[0];
  return `The browser ended (${result})${said ? `: ${said}` : '.'}`;
}

export async function startBrowser(
  program: string,
  args: readonly string[],
  profile: string,
  env: NodeJS.ProcessEnv,
): Promise<BrowserProcess> {
  await waitForProfile(profile);
  const child = spawn(program, args, {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    env,
    // Ctrl+C in the terminal must reach only the app, which then closes its windows in order.
    detached: true,
  });
  let errors = '';
  child.stderr?.setEncoding('utf8').on('data', (text) => {
    errors = (errors + text).slice(-4000);
  });
  const ended = new Promise<string>((resolve) => {
    child.on('error', (error) => resolve(`${program} cannot be started: ${error.message}`));
    child.on('exit', (code, signal) =>
      // The last messages are still in the pipe.
      setTimeout(() => resolve(reasonOf(signal ?? `code ${code}`, errors)), 50),
    );
  });
  const pipe = new Pipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
  return {
    pid: child.pid,
    pipe,
    ended,
    async stop() {
      void pipe.browser.send('Browser.close').catch(() => undefined);
      const timer = setTimeout(() => child.kill('SIGKILL'), QUIT_WAIT_MS);
      await ended;
      clearTimeout(timer);
    },
  };
}
