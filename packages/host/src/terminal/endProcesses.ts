import { isAlive, type ProcessRow, processesOfShell } from './processes';

const GRACE_MS = 1500;
/** Processes that were told to end and have not been checked since. */
const ending = new Set<number>();

function signal(pid: number, name: NodeJS.Signals): void {
  try {
    process.kill(pid, name);
  } catch {
    // It ended by itself in the meantime.
  }
}

function finish(pids: readonly number[]): void {
  for (const pid of pids) {
    if (ending.delete(pid) && isAlive(pid)) signal(pid, 'SIGKILL');
  }
}

/** When this process exits, those that are still ending get half a second. Then they are killed. */
function finishAll(): void {
  const clock = new Int32Array(new SharedArrayBuffer(4));
  for (let waitedMs = 0; waitedMs < 500 && [...ending].some(isAlive); waitedMs += 20) {
    Atomics.wait(clock, 0, 0, 20);
  }
  finish([...ending]);
}

/**
 * Ends a shell and everything it started with the signal of a closed terminal: shells write their history, editors keep
 * their swap files. What still runs after the grace time is killed.
 */
export function endShell(shell: number, rows?: ProcessRow[]): void {
  const started = processesOfShell(shell, rows).map(({ pid }) => pid);
  const pids = [...new Set([shell, ...started])];
  if (ending.size === 0) process.once('exit', finishAll);
  for (const pid of pids) {
    ending.add(pid);
    signal(pid, 'SIGHUP');
    // A stopped process gets the signal only when it continues.
    signal(pid, 'SIGCONT');
  }
  setTimeout(() => {
    finish(pids);
    if (ending.size === 0) process.off('exit', finishAll);
  }, GRACE_MS).unref();
}
