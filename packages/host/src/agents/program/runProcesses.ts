import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { readdir, readFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { isAlive } from '../../terminal/processes';

/**
 * Every process of a run carries this variable. Agents start commands in process groups of their own, and a command
 * whose agent was killed has no known parent. Its environment still tells where it belongs.
 */
export const RUN_VARIABLE = 'BRENVIK_RUN';
const GRACE_MS = 1000;

/** It names this process, so that the next one knows which runs were left behind. */
export const newRun = () => `${process.pid}-${randomUUID()}`;

async function environments(): Promise<(readonly [pid: number, environment: string])[]> {
  if (process.platform === 'win32') return [];
  if (process.platform === 'linux') {
    const pids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name));
    // The processes of other users cannot be read, and some end in the meantime.
    const read = (pid: string) => readFile(`/proc/${pid}/environ`, 'latin1').catch(() => '');
    return Promise.all(pids.map(async (pid) => [Number(pid), await read(pid)] as const));
  }
  const options = { maxBuffer: 64 * 1024 * 1024 };
  const { stdout } = await promisify(execFile)('ps', ['-axEww', '-o', 'pid=,command='], options);
  return stdout.split('\n').map((line) => [Number.parseInt(line, 10), line] as const);
}

/** A run can have parts, "run/part". They belong to it. */
async function processesOf(run: string): Promise<number[]> {
  const mark = `${RUN_VARIABLE}=${run}`;
  const found = (await environments()).filter(([, environment]) => environment.includes(mark));
  return found.map(([pid]) => pid).filter((pid) => pid !== process.pid);
}

function signalAll(pids: readonly number[], signal: NodeJS.Signals): void {
  for (const pid of pids) {
    try {
      process.kill(pid, signal);
    } catch {
      // It ended by itself in the meantime.
    }
  }
}

/** Ends all processes of a run, politely at first. Afterwards none of them is left that could still write. */
export async function endProcessesOf(run: string): Promise<void> {
  // A process can start another one just before it ends, so this looks again until there is none.
  for (const signal of ['SIGTERM', 'SIGKILL', 'SIGKILL', 'SIGKILL'] as const) {
    const pids = await processesOf(run);
    if (pids.length === 0) return;
    signalAll(pids, signal);
    for (let waitedMs = 0; waitedMs < GRACE_MS && pids.some(isAlive); waitedMs += 20)
      await wait(20);
  }
}

/** Ends what is left of runs whose host was killed. */
export async function endAbandonedRuns(): Promise<void> {
  const form = new RegExp(`${RUN_VARIABLE}=((\\d+)-[\\da-f-]{36})`);
  const runs = new Map<string, number>();
  for (const [, environment] of await environments()) {
    const [, run, host] = form.exec(environment) ?? [];
    if (run) runs.set(run, Number(host));
  }
  const abandoned = [...runs].filter(([, host]) => !isAlive(host));
  await Promise.all(abandoned.map(([run]) => endProcessesOf(run)));
}
