import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

/** What runs for this script. Ctrl+C reaches them by itself; npm then takes back what it has half installed. */
const running = new Set();
let isInterrupted = false;
process.on('SIGINT', () => {
  isInterrupted = true;
  exitWhenAlone();
});
const exitWhenAlone = () => running.size === 0 && process.exit(130);

function start(command, args, options) {
  const child = spawn(command, args, options);
  running.add(child);
  child.on('close', () => running.delete(child));
  return child;
}

/** Runs a program to its end. `quiet` keeps its output back and hands it over with the exit code. */
export function run(command, args, { cwd = root, env = {}, quiet = false } = {}) {
  return new Promise((resolve) => {
    const child = start(command, args, {
      cwd,
      env: { ...process.env, ...env },
      stdio: ['ignore', quiet ? 'pipe' : 'inherit', quiet ? 'pipe' : 'inherit'],
    });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream?.setEncoding('utf8').on('data', (text) => {
        output += text;
      });
    }
    child.on('error', (error) => {
      output += `${error.message}\n`;
    });
    child.on('close', (code, signal) => {
      if (isInterrupted) exitWhenAlone();
      else resolve({ code: code ?? (signal ? 1 : 0), output });
    });
  });
}

export async function mustRun(what, command, args, options) {
  const { code, output } = await run(command, args, { quiet: true, ...options });
  if (code === 0) return output;
  process.stderr.write(output);
  throw new Error(`${what} failed (exit code ${code}).`);
}

/** Fails when one of them has failed, but leaves none running. */
export async function together(...steps) {
  const ends = await Promise.allSettled(steps);
  for (const { reason } of ends) if (reason) throw reason;
}

const parent = process.ppid;

/** Runs the built app until it ends, and this process with it. */
export function runApp(env = {}) {
  const app = start(
    process.execPath,
    [join(root, 'dist/main/index.js'), ...process.argv.slice(2)],
    {
      // A relative path on the command line means the folder in which the user typed it.
      cwd: process.env.INIT_CWD ?? process.cwd(),
      env: { ...process.env, ...env },
      stdio: 'inherit',
    },
  );
  for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => app.kill(signal));
  // When npm is told to end, it ends its own shell and passes nothing on.
  const watch = setInterval(() => {
    if (!process.env.npm_lifecycle_event || process.ppid === parent) return;
    clearInterval(watch);
    app.kill('SIGTERM');
  }, 500);
  app.on('close', (code) => process.exit(code ?? 1));
}

let hasTold = false;

/**
 * Of several starts at once, one does this piece of work in this checkout and the others wait. What they listen on has
 * a name that the system forgets with the process, however it ends; macOS has none of that kind.
 */
export async function alone(work, act) {
  const name = `brenvik-${createHash('sha256').update(`${root}\0${work}`).digest('hex').slice(0, 16)}`;
  const path = { linux: `\0${name}`, win32: `\\\\.\\pipe\\${name}` }[process.platform];
  const lock = createServer();
  while (path && !(await isFree(lock, path))) {
    if (!hasTold) console.error('Another start is preparing Brenvik; this one waits for it.');
    hasTold = true;
    await pause(200);
  }
  try {
    return await act();
  } finally {
    lock.close();
  }
}

async function isFree(lock, path) {
  const listening = once(lock, 'listening');
  lock.listen(path);
  try {
    await listening;
    return true;
  } catch (error) {
    if (error.code === 'EADDRINUSE') return false;
    throw error;
  }
}
