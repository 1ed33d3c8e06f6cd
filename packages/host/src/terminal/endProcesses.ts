import { isAlive, type ProcessRow, processesOfShell } from './processes';

const GRACE_MS = 1500;
const doomed = new Set<number>();

function signal(pid: number, name: NodeJS.Signals): void {
  try {
    process.kill(pid, name);
  } catch {
    // It ended by itself in the meantime.
  }
}

function finish(pids: readonly number[]): void {
  for (const pid of pids) {
    if (doomed.delete(pid) && isAlive(pid)) signal(pid, 'SIGKILL');
  }
}

/** Whatever still stands when this process leaves gets a last moment, then goes with it. */
function finishAll(): void {
  const clock = new Int32Array(new SharedArrayBuffer(4));
  for (let waitedMs = 0; waitedMs < 500 && [...doomed].some(isAlive); waitedMs += 20) {
    Atomics.wait(clock, 0, 0, 20);
  }
  finish([...doomed]);
}

/**
 * Ends a shell with everything it started, the way a closed terminal does: shells write their history, editors keep
 * their swap files. What has not gone by then is killed.
 */
export function endShell(shell: number, rows?: ProcessRow[]): void {
  const started = processesOfShell(shell, rows).map(({ pid }) => pid);
  const pids = [...new Set([shell, ...started])];
  if (doomed.size === 0) process.once('exit', finishAll);
  for (const pid of pids) {
    doomed.add(pid);
    signal(pid, 'SIGHUP');
    // A stopped process hears nothing until it goes on.
    signal(pid, 'SIGCONT');
  }
  setTimeout(() => {
    finish(pids);
    if (doomed.size === 0) process.off('exit', finishAll);
  }, GRACE_MS).unref();
}
