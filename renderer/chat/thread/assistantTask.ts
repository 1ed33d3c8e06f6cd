/*
 * Lets one marked chat take a single task through the 'chat.send' command and reports a task that
 * did not succeed back to the assistant. The mark is module state, shared by all chats in the
 * window, and the first call uses it up.
 */
import { bridge } from '../../app/bridge';
import { useCommandHandlers } from '../../app/commandBus';
import type { ChatRuntime, ChatTurnOutcome } from '../runtime/chatRuntime';
import { useChatState } from '../runtime/useChatState';

/**
 * Holds one chat at a time; a later mark replaces the earlier one.
 */
let taskChatId: string | undefined;
/** Names the new chat that is to take the voice assistant's task. */
export const markAssistantTaskChat = (sessionId: string | undefined): void => {
  taskChatId = sessionId;
};

interface AssistantTaskOptions {
  readonly chat: ChatRuntime;
  readonly chatId: string;
  readonly active: boolean;
}

const FAILED: readonly ChatTurnOutcome[] = ['ignored', 'failed', 'cancelled'];

/** Takes a task that the voice assistant hands to this new chat. */
export function useAssistantTask({ chat, chatId, active }: AssistantTaskOptions): void {
  const isFree = useChatState(chat, ({ messages, isBusy }) => messages.length === 0 && !isBusy);

  async function take(text: string, actionId: string | undefined): Promise<void> {
    // Without an action id there is nobody to tell, and the outcome is dropped.
    const tell = (problem: string) =>
      actionId !== undefined && bridge.assistant?.actionFailed?.(actionId, problem);
    try {
      const options = actionId === undefined ? {} : { assistantActionId: actionId };
      const outcome = await chat.send(text, options);
      if (FAILED.includes(outcome)) tell(`Project chat ${outcome} the task.`);
    } catch {
      tell('The project chat could not start the task.');
    }
  }
  useCommandHandlers({
    // A getter, because a change of the mark causes no render. The conditions are checked when the
    // property is read, and undefined means that this chat offers no handler.
    get 'chat.send'() {
      if (!active || !isFree || taskChatId !== chatId) return undefined;
      return (text?: unknown, actionId?: string) => {
        // Cleared before sending, so a second command cannot start another task here. Blank text
        // uses up the mark too.
        taskChatId = undefined;
        if (typeof text === 'string' && text.trim()) void take(text.trim(), actionId);
      };
    },
  });
}
