/*
 * Starts the built service as a child process in a home folder of its own, waits until it answers,
 * and ends it again. A test passes a folder from `temporaryHome` to `runService` and connects with
 * the port and token that it gets back. The service's own files carry those facts, so nothing is
 * read from its output. `endService` settles once the process has gone, after which `removeHome`
 * can delete the folder.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';

export const serviceEntry = fileURLToPath(new URL('../../dist/index.js', import.meta.url));

/** The built service, started as the app starts it, with a home folder of its own. */
export interface RunningService {
  readonly process: ChildProcess;
  readonly pid: number;
  readonly port: number;
  readonly token: string;
  readonly stateDir: string;
}

export function temporaryHome(): string {
  // On macOS the temporary folder lies behind a symbolic link. The resolved path equals the one
  // that a process started in this folder reports.
  return realpathSync(mkdtempSync(join(tmpdir(), 'brenvik-service-')));
}
export function removeHome(home: string): void {
  // Deleting can fail for a moment while files are still in use, so Node tries again up to 20
  // times.
  rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
}

export function serviceEnv(home: string): NodeJS.ProcessEnv {
  // Taken out so that settings from the developer's shell don't reach the service. `own` is spread
  // last and therefore wins over inherited values.
  const { BRENVIK_DEV, BRENVIK_PROFILE, BRENVIK_HOME, ...env } = process.env;
  const own = { HOME: home, BRENVIK_STATE_DIR: join(home, 'state'), BRENVIK_APP_VERSION: '1.2.3' };
  return { ...env, SHELL: '/bin/bash', ...own };
}

export function spawnService(home: string): ChildProcess {
  if (!existsSync(serviceEntry)) throw new Error('Build first: node scripts/build.mjs');
  mkdirSync(home, { recursive: true });
  return spawn(process.execPath, [serviceEntry], {
    cwd: home,
    env: serviceEnv(home),
    stdio: ['ignore', 'ignore', process.env.SHOW_SERVICE ? 'inherit' : 'ignore'],
  });
}

/** The service is ready when the files contain its process id. An older service may have left its own files. */
export async function runService(home: string): Promise<RunningService> {
  const service = spawnService(home);
  const stateDir = join(home, 'state');
  // A missing file reads as empty text, which equals no process id, so the loop simply goes on.
  const read = (name: string) => {
    const file = join(stateDir, name);
    return existsSync(file) ? readFileSync(file, 'utf8') : '';
  };
  for (let tries = 0; tries < 400; tries += 1) {
    if (service.exitCode !== null) throw new Error(`The service ended with ${service.exitCode}.`);
    // The port is written last.
    const isOurs = read('daemon.pid') === String(service.pid);
    // Between the writes of the process id and the port, the port file may still be an older
    // service's. The answer at that port must therefore name our process as well. The token is
    // written before both, so by now it is ours.
    if (isOurs && (await answersAt(read('daemon.port'), service.pid))) {
      const [port, token] = [Number(read('daemon.port')), read('daemon.token')];
      return { process: service, pid: Number(service.pid), port, token, stateDir };
    }
    await wait(25);
  }
  throw new Error('The service did not come up.');
}

/**
 * A refused connection counts as "not yet" and leads to another try.
 */
async function answersAt(port: string, pid: number | undefined): Promise<boolean> {
  const answer = await fetch(`http://127.0.0.1:${port}/health`).catch(() => undefined);
  return ((await answer?.json()) as { pid?: number } | undefined)?.pid === pid;
}

export async function endService(
  { process: service }: Pick<RunningService, 'process'>,
  signal: NodeJS.Signals = 'SIGTERM',
): Promise<void> {
  // A process that has ended emits no second `exit`, so waiting for one would never finish. After
  // a signal `exitCode` stays null and only `signalCode` is set.
  if (service.exitCode !== null || service.signalCode !== null) return;
  service.kill(signal);
  await once(service, 'exit');
}
