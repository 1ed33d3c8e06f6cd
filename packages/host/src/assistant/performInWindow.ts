import { type AssistantAction, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import { turnOfAction } from '../chat/startChatTurns';
import type { HostCore } from '../hostCore';
import { NO_WINDOW } from './askWindow';

/** Where an action has landed, or why it has not. */
export type Landing =
  | { readonly ok: true; readonly terminalId?: string; readonly requestId?: string }
  | { readonly ok: false; readonly reason: string };

interface Running {
  readonly clientId: string;
  readonly settle: (landing: Landing) => void;
}

const UNCERTAIN =
  'it is uncertain whether this has begun. Look at the terminals and chats before you repeat it.';
/** A window may first have to open the project and to wait for its shell. */
const PATIENCE_MS = 20_000;
/** A window reports only that it could not type. Most refusals come at once. */
const TYPED_MS = 800;

/** Lets one window carry out an action, once. What is uncertain is told, and never repeated. */
export function createPerformer({ clients, events, messages }: HostCore) {
  const running = new Map<string, Running>();
  const lateFailures = new Set<(id: string, reason: string) => void>();

  function perform(action: AssistantAction): Promise<Landing> {
    const clientId = clients.pick('ui')?.clientId;
    if (!clientId) return Promise.resolve({ ok: false, reason: NO_WINDOW });
    const { id, tool, terminalId } = action;
    return new Promise((resolve) => {
      const isTyping = tool === 'type_in_terminal';
      const timer = setTimeout(
        () =>
          settle(
            isTyping
              ? { ok: true, terminalId }
              : { ok: false, reason: `The window has not answered in time, so ${UNCERTAIN}` },
          ),
        isTyping ? TYPED_MS : PATIENCE_MS,
      );
      function settle(landing: Landing): void {
        clearTimeout(timer);
        running.delete(id);
        resolve(landing);
      }
      running.set(id, { clientId, settle });
      events.emitTo(clientId, IPC.assistant.performAction, action);
    });
  }

  const stop: Stop = stopAll([
    () => {
      for (const { settle } of running.values()) {
        settle({ ok: false, reason: `Brenvik ends, and ${UNCERTAIN}` });
      }
    },
    messages.listen(IPC.assistant.actionStarted, (clientId, id, terminalId) => {
      const one = running.get(id);
      if (one?.clientId === clientId) one.settle({ ok: true, terminalId });
    }),
    messages.listen(IPC.assistant.actionFailed, (clientId, id, reason) => {
      const one = running.get(id);
      if (one?.clientId === clientId) one.settle({ ok: false, reason });
      else for (const failed of lateFailures) failed(id, reason);
    }),
    // A sent task has landed when its chat turn begins.
    events.subscribe(({ channel, args: [event] }) => {
      if (channel !== IPC.assistant.feedEvent || running.size === 0) return;
      if ((event as { kind: string }).kind !== 'chat-turn-started') return;
      for (const [id, { settle }] of running) {
        const requestId = turnOfAction(id);
        if (requestId) settle({ ok: true, requestId });
      }
    }),
    clients.onLeave((left) => {
      for (const { clientId, settle } of running.values()) {
        if (clientId === left) {
          settle({ ok: false, reason: `The window has closed, and ${UNCERTAIN}` });
        }
      }
    }),
  ]);
  return {
    perform,
    stop,
    /** A terminal can refuse a task after it was opened for it. */
    onLateFailure: (failed: (id: string, reason: string) => void) => lateFailures.add(failed),
  };
}
export type Performer = ReturnType<typeof createPerformer>;
