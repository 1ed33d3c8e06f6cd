import type { TerminalRecord } from '@brenvik/remote-protocol';
import { readProcesses } from './processes';
import type { Terminals } from './terminals';

/*
 * What the background service asks of the terminals of the host that it runs. Without a host there are none.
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

/** What the app leaves behind at its prompt when it quits; answers how many there were. */
export function dropIdleTerminals(): number {
  // A server started in the background leaves the shell at its prompt, and is still work.
  const working = new Set(
    listTerminals().flatMap(({ sessionId, hasShellChildren }) =>
      hasShellChildren ? [sessionId] : [],
    ),
  );
  const idle = (terminals?.idle() ?? []).filter(({ info }) => !working.has(info.id));
  for (const session of idle) session.end();
  return idle.length;
}

/** Once, when the service has started its host: the terminals of the last service come back with new shells. */
export const reopenTerminals = async () => terminals?.reopen();

/** Before the service stops in order, so that the next one brings the terminals back as they were. */
export const prepareTerminalRestart = async (isHandedOver = false) =>
  terminals?.prepareRestart(isHandedOver);
