/*
 * Sends a command to one window and waits for its result. `ask` stores an entry under a fresh id
 * in `waiting`, and `take` finds it again when a result with that id arrives. An answer, the time
 * limit, an abort, a closed window or `stop` ends the wait, whichever comes first. Failures of
 * this kind resolve with `ok: false` and do not reject, so callers read them like any answer.
 */
import { randomUUID } from 'node:crypto';
import {
  type AppCommand,
  type AppCommandResult,
  IPC,
  type Stop,
  stopAll,
  type WindowCommand,
  type WindowCommandResult,
} from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';

type Told = Omit<WindowCommandResult, 'id'>;
interface Waiting {
  readonly clientId: string;
  readonly settle: (told: Told) => void;
}

export const NO_WINDOW = 'No window of Brenvik is open, so nothing was done.';
const GONE = 'The window closed before it answered. Look whether it was done before you repeat it.';
const LATE = 'The window has not answered in time. Look whether it was done before you repeat it.';
const PATIENCE_MS = 20_000;
/** A push can take minutes. */
const GIT_PATIENCE_MS = 300_000;

/** Lets one window use its own controls and terminals. Each command has exactly one answer. */
export function createWindowAsker({ clients, events, messages }: HostCore) {
  const waiting = new Map<string, Waiting>();

  function ask(
    patienceMs: number,
    signal: AbortSignal,
    send: (clientId: string, id: string) => void,
  ): Promise<Told> {
    const clientId = clients.pick('ui')?.clientId;
    if (!clientId) return Promise.resolve({ ok: false, detail: NO_WINDOW });
    const id = randomUUID();
    return new Promise((resolve) => {
      const late = () => settle({ ok: false, detail: LATE });
      const timer = setTimeout(late, patienceMs);
      // Removing the entry makes the first outcome final: a result that comes later finds no id
      // and is ignored.
      function settle(told: Told): void {
        clearTimeout(timer);
        signal.removeEventListener('abort', late);
        waiting.delete(id);
        resolve(told);
      }
      signal.addEventListener('abort', late);
      // Stored before sending, so that even an immediate answer finds its entry.
      waiting.set(id, { clientId, settle });
      send(clientId, id);
    });
  }
  function take(clientId: string, result: AppCommandResult | WindowCommandResult): void {
    const asked = waiting.get(result.id);
    // Only the window that was asked can answer.
    if (asked?.clientId !== clientId) return;
    const { ok, detail } = result;
    const terminalId = 'terminalId' in result ? result.terminalId : undefined;
    // Only a true `ok` counts as success; any other value is a failure.
    asked.settle({ ok: ok === true, detail: String(detail), ...(terminalId && { terminalId }) });
  }

  const stop: Stop = stopAll([
    () => {
      // Each `settle` deletes its own entry during the loop, which a Map allows.
      for (const { settle } of waiting.values()) settle({ ok: false, detail: GONE });
    },
    messages.listen(IPC.assistant.appCommandResult, take),
    messages.listen(IPC.assistant.windowCommandResult, take),
    clients.onLeave((left) => {
      for (const { clientId, settle } of waiting.values()) {
        if (clientId === left) settle({ ok: false, detail: GONE });
      }
    }),
  ]);
  return {
    stop,
    app: (command: AppCommand['command'], signal: AbortSignal) =>
      ask(command.kind === 'git' ? GIT_PATIENCE_MS : PATIENCE_MS, signal, (clientId, id) =>
        events.emitTo(clientId, IPC.assistant.appCommand, { id, command }),
      ),
    terminals: (command: WindowCommand['command'], signal: AbortSignal) =>
      ask(PATIENCE_MS, signal, (clientId, id) =>
        events.emitTo(clientId, IPC.assistant.windowCommand, { id, command }),
      ),
  };
}
export type WindowAsker = ReturnType<typeof createWindowAsker>;
