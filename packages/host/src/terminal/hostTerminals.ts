import type { TerminalRecord } from '@brenvik/remote-protocol';
import { readProcesses } from './processes';
import type { Terminals } from './terminals';

/*
 * The background service reaches the terminals of its host through these functions. Without a host there are none.
 */

let terminals: Terminals | undefined;

export function setHostTerminals(given: Terminals | undefined): void {
  terminals = given;
}

export function listTerminals(): TerminalRecord[] {
  const sessions = terminals?.all() ?? [];
  if (sessions.length === 0) return [];
  const parents = new Set(readProcesses().map(({ parent }) => parent));
  return sessions.map(({ info, pid, watch, pinned }) => ({
    sessionId: info.id,
    hasShellChildren: parents.size === 0 || parents.has(pid),
    lastActivityAt: watch.lastOutputAt,
    lastCommand: watch.lastCommand,
    pinned,
  }));
}

export const getTerminalIds = () => (terminals?.all() ?? []).map(({ info }) => info.id);

/** A pinned terminal stays when the app quits. */
export function pinTerminal(id: string, pinned: boolean): boolean {
  const session = terminals?.get(id);
  if (session) session.pinned = pinned;
  return session !== undefined;
}

/** Ends the shells that only wait at their prompt when the app quits, and answers how many there were. */
export function dropIdleTerminals(): number {
  // A shell at its prompt can have a server in the background.
  const working = new Set(
    listTerminals().flatMap(({ sessionId, hasShellChildren }) =>
      hasShellChildren ? [sessionId] : [],
    ),
  );
  const idle = (terminals?.idle() ?? []).filter(({ info }) => !working.has(info.id));
  for (const session of idle) session.end();
  return idle.length;
}

/** Brings back the terminals of the last service, with new shells. Called once, when the service has started its host. */
export const reopenTerminals = async () => terminals?.reopen();

/** Saves all terminals before a planned stop of the service, so that the next one brings them back as they were. */
export const prepareTerminalRestart = async (isHandedOver = false) =>
  terminals?.prepareRestart(isHandedOver);

/** What every terminal does now. */
export const describeTerminals = () =>
  (terminals?.all() ?? []).map(({ info, watch }) => ({
    ...info,
    isBusy: watch.isBusy(),
    lastCommand: watch.lastCommand,
    program: watch.program(),
    question: watch.waitsFor,
    task: watch.taskTitle,
  }));

/** The last lines of a terminal that are not empty. Undefined when there is no such terminal. */
export const terminalLines = async (id: string, count: number) =>
  terminals?.get(id)?.screen.lastLines(count);

/** Interrupts what runs in a terminal. False when it has gone. */
export function interruptTerminal(id: string): boolean {
  const session = terminals?.get(id);
  session?.write('\x03');
  return session !== undefined;
}

/** Ends a terminal, and tells all windows. */
export const closeTerminal = (id: string) => terminals?.kill('host', id);
