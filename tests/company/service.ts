/*
 * Forks a service program and talks to it by numbered messages. A call goes out as id, channel and
 * arguments; the message that comes back with the same id settles its promise, which fails instead
 * once the process exits. Processes that a service started are found through /proc, by a variable
 * in their environment, and can be killed even when the service is dead.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import type { Requests } from '@brenvik/shared-types';

type Invoke = <C extends keyof Requests>(
  channel: C,
  ...args: Parameters<Requests[C]>
) => Promise<Awaited<ReturnType<Requests[C]>>>;

export interface Service {
  readonly process: ChildProcess;
  /** Fails when the service dies. */
  readonly invoke: Invoke;
  readonly ended: Promise<void>;
}

export function startService(program: string, stateDir: string, kind: string): Service {
  const env = { ...process.env, SHELL: '/bin/sh' };
  const service = fork(program, [stateDir, kind], { execArgv: [], env });
  const waiting = new Map<number, (answer: unknown) => void>();
  // Id 0 is kept for the message by which the service says it is ready, so calls count from 1.
  let last = 0;
  const ready = new Promise((resolve) => waiting.set(0, resolve));
  service.on('message', ([id, answer]: [number, unknown]) => waiting.get(id)?.(answer));
  const ended = new Promise<void>((resolve) => service.on('exit', () => resolve()));
  const death = ended.then(() => Promise.reject(new Error('The service has died.')));
  // Without this handler, a death while no call is waiting would be an unhandled rejection.
  death.catch(() => {});

  const invoke = async (channel: string, ...args: readonly unknown[]) => {
    await Promise.race([ready, death]);
    const id = ++last;
    const answer = new Promise((resolve) => waiting.set(id, resolve));
    service.send([id, channel, ...args], () => {}); // it may have died just now
    return Promise.race([answer, death]);
  };
  return { process: service, invoke: invoke as Invoke, ended };
}

/** Processes that were started by these services, also by those that are dead. */
export function startedBy(services: ReadonlySet<number | undefined>): number[] {
  return readdirSync('/proc').flatMap((name) => {
    try {
      if (!/^\d+$/.test(name)) return [];
      const environment = readFileSync(`/proc/${name}/environ`, 'latin1');
      // The digits before the dash are looked up among the services: BRENVIK_RUN=4711-x counts
      // when the set holds 4711.
      const [, service] = /BRENVIK_RUN=(\d+)-/.exec(environment) ?? [];
      return service && services.has(Number(service)) ? [Number(name)] : [];
    } catch {
      return []; // it ended while we looked
    }
  });
}

export function killAll(pids: readonly number[]): void {
  for (const pid of pids) {
    try {
      process.kill(pid, 'SIGKILL');
    } catch {
      // It ended by itself.
    }
  }
}
