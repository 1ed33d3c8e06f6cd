/*
 * Keeps a copy of the conversation in a store and brings it in line with the host. Events patch
 * the copy as they arrive, and those of kind done, error or history also trigger a full reading,
 * which replaces the messages, the partial text and the running state. Asking, clearing and
 * undoing change the copy at once, before the host has answered. Two counters guard this: one
 * drops a reading that a later one has overtaken, the other repeats a reading during which the
 * user acted. Readings are accepted only between `start` and its stop.
 */
import type {
  AssistantAction,
  AssistantAttachment,
  AssistantChatEvent,
  AssistantChatState,
  AssistantMessage,
  AssistantUndoable,
  Stop,
} from '@brenvik/shared-types';
import { ask as answerOf } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { createStore } from '../../app/store';

/** The page's copy of the assistant's conversation. The host owns it, and every window sees the same. */
export interface ChatCopy {
  readonly messages: readonly AssistantMessage[];
  /** How many older messages the host has left out since the first reading. */
  readonly leftOut: number;
  /** The answer that is being streamed. */
  readonly partial: string;
  readonly running: boolean;
  readonly error: string;
  readonly pendingActions: readonly AssistantAction[];
  readonly undoable: readonly AssistantUndoable[];
}

const EMPTY: ChatCopy = {
  messages: [],
  leftOut: 0,
  partial: '',
  running: false,
  error: '',
  pendingActions: [],
  undoable: [],
};

const UNREACHED = 'The assistant could not be reached. Ask again in a moment.';

/**
 * The list wins even when it is empty. The single action counts only when the host sends no list.
 */
const pendingOf = ({ pendingActions, pendingAction }: AssistantChatState) =>
  pendingActions ?? (pendingAction ? [pendingAction] : []);

function readInto(copy: ChatCopy, state: AssistantChatState): ChatCopy {
  const { messages, partial, running, undoable = [] } = state;
  // The error is kept from the copy, so that the reading which follows an error event does not
  // wipe its text.
  const { error } = copy;
  // The host's first message is looked up by its time in the old list. If the copy holds the times
  // 1, 2, 3, 4 and the host now begins at 3, the index is 2 and `leftOut` grows by 2. No match
  // gives -1, which counts as 0.
  const first = copy.messages.findIndex(({ at }) => at === messages[0]?.at);
  const leftOut = copy.leftOut + Math.max(first, 0);
  return { messages, leftOut, partial, running, error, undoable, pendingActions: pendingOf(state) };
}

const without = <T extends { readonly id: string }>(list: readonly T[], id: string) =>
  list.filter((item) => item.id !== id);

function applyChatEvent(copy: ChatCopy, event: AssistantChatEvent): ChatCopy {
  switch (event.kind) {
    case 'text':
      if (!event.text) return copy;
      return { ...copy, partial: copy.partial + event.text, running: true };
    case 'action': {
      const { action } = event;
      // An action whose id is already waiting, perhaps from a reading, is not added twice.
      if (copy.pendingActions.some(({ id }) => id === action.id)) return copy;
      return { ...copy, pendingActions: [...copy.pendingActions, action] };
    }
    case 'undoable': {
      const { undo } = event;
      // An entry with the same id is replaced and moves to the end.
      return { ...copy, undoable: [...without(copy.undoable, undo.id), undo] };
    }
    case 'undoGone':
      return { ...copy, undoable: without(copy.undoable, event.id) };
    case 'error':
      return { ...copy, error: event.message };
    case 'done':
      // `partial` and `running` stay as they are here. The reading that this event triggers brings
      // both.
      return { ...copy, error: '' };
    default:
      return copy;
  }
}

const endsAnswer = ({ kind }: AssistantChatEvent) =>
  kind === 'done' || kind === 'error' || kind === 'history';

/** A copy that follows the host from `start` on, and what the user can do with the conversation. */
export function createAssistantChat() {
  const copy = createStore(EMPTY);
  const change = (part: Partial<ChatCopy>) => copy.set({ ...copy.snapshot(), ...part });
  const host = () => bridge.assistant;
  /** Counts what the user has done here. */
  let acts = 0;
  let latestReading = 0;
  let isHeard = false;

  async function read(): Promise<void> {
    latestReading += 1;
    const [reading, actsBefore] = [latestReading, acts];
    const state = await host()
      ?.chatState?.()
      .catch(() => undefined);
    // A failed call, a stopped listener or a newer reading ends this one without touching the
    // copy.
    if (!state || !isHeard || reading !== latestReading) return;
    // The answer may be older than what the user did meanwhile, and would undo it on the screen.
    if (acts !== actsBefore) return read();
    copy.set(readInto(copy.snapshot(), state));
  }

  return {
    copy,
    start(): Stop {
      isHeard = true;
      // Listening begins before the first reading, so that an event during that reading is not
      // missed.
      const stop = host()?.onChatEvent?.((event) => {
        copy.set(applyChatEvent(copy.snapshot(), event));
        if (endsAnswer(event)) void read();
      });
      void read();
      return () => {
        isHeard = false;
        stop?.();
      };
    },
    async ask(
      question: string,
      projectPath: string,
      attachments: readonly AssistantAttachment[] = [],
    ): Promise<void> {
      acts += 1;
      const { running, partial, messages } = copy.snapshot();
      const content = question || `(${attachments.length} attached)`;
      change({
        error: '',
        running: true,
        // A question during an answer joins the task under way.
        partial: running ? partial : '',
        messages: [...messages, { role: 'user', content, at: Date.now() }],
      });
      const answer = await answerOf(host()?.ask?.(question, projectPath, attachments), UNREACHED);
      // Success leaves `running` set, because the end of the answer comes through events and
      // readings. Only a failure ends it here.
      if (!answer.success) change({ running: false, error: answer.error });
    },
    /** What was already said stays in the conversation. The end comes as an event. */
    cancel(): void {
      void host()
        ?.cancel?.()
        .catch(() => undefined);
    },
    clear(): void {
      // The count makes a reading under way start over, so that its older state cannot bring the
      // cleared messages back.
      acts += 1;
      copy.set(EMPTY);
      void host()
        ?.clearChat?.()
        .catch(() => undefined);
    },
    async resolveAction(id: string, approve: boolean): Promise<void> {
      await host()
        ?.resolveAction?.(id, approve)
        .catch(() => undefined);
      const state = await host()
        ?.chatState?.()
        .catch(() => undefined);
      if (!state || !isHeard) return;
      // Only these three are taken over. `partial` and `running` stay as the events have left
      // them, also in the middle of an answer.
      const { messages, leftOut, pendingActions } = readInto(copy.snapshot(), state);
      change({ messages, leftOut, pendingActions });
    },
    async undo(id: string): Promise<void> {
      acts += 1;
      change({ undoable: without(copy.snapshot().undoable, id) });
      const answer = await answerOf(host()?.undoAction?.(id), '');
      if (!answer.success && answer.error) change({ error: answer.error });
    },
    dismissUndo(id: string): void {
      acts += 1;
      change({ undoable: without(copy.snapshot().undoable, id) });
      void host()
        ?.dismissUndo?.(id)
        .catch(() => undefined);
    },
  };
}

export type AssistantChat = ReturnType<typeof createAssistantChat>;
