import { useEffect, useEffectEvent, useState } from 'react';
import { bridge } from '../../app/bridge';
import { takeChatPrefill } from '../../app/chatPrefill';
import { dispatchAppCommand, useCommandHandlers } from '../../app/commandBus';
import { copyText } from '../../app/copyText';
import { useIsCovered } from '../../app/coveredScreen';
import { useWindowEvent } from '../../app/windowEvents';
import { chatDraft } from '../runtime/chatDrafts';
import type { ChatRuntime } from '../runtime/chatRuntime';
import { isAssistantTaskChat, markAssistantTaskChat } from '../thread/chatMessages';
import type { ChatCommand } from './composerText';
import { exportChatMarkdown } from './exportChatMarkdown';

const NOTE_MS = 5000;

interface ChatCommandOptions {
  chat: ChatRuntime;
  chatId: string;
  title: string;
  active: boolean;
  onWrite: (text: string) => void;
  openModelPicker: () => void;
}

/** The commands that a chat runs itself, and the texts and tasks that reach it from elsewhere. */
export function useChatCommands({
  chat,
  chatId,
  title,
  active,
  onWrite,
  openModelPicker,
}: ChatCommandOptions) {
  // An object, so that the same note again is shown as long as a new one.
  const [note, setNote] = useState<{ readonly text: string }>();
  useEffect(() => {
    if (!note) return;
    const timer = setTimeout(() => setNote(undefined), NOTE_MS);
    return () => clearTimeout(timer);
  }, [note]);

  async function run(command: ChatCommand): Promise<void> {
    onWrite('');
    if (command === 'clear') dispatchAppCommand('chat.new');
    else if (command === 'model') openModelPicker();
    else if (command === 'export') {
      const isCopied = await copyText(exportChatMarkdown(title, chat.state.snapshot().messages));
      const text = isCopied ? 'Copied this chat as Markdown.' : 'Could not reach the clipboard.';
      setNote({ text });
    } else {
      setNote({ text: 'Folding earlier turns…' });
      setNote({ text: await chat.compactNow() });
    }
  }

  /** Another chat may be behind this screen, and must not take what is for the one in front. */
  const isCovered = useIsCovered();
  const isInFront = active && !isCovered;
  function takePrefill() {
    const text = isInFront ? takeChatPrefill() : undefined;
    const draft = chatDraft(chatId).snapshot().text;
    if (text) onWrite(draft.trim() ? `${draft}\n\n${text}` : text);
  }
  useWindowEvent('brenvik:chat-prefill', takePrefill);
  const takeFirst = useEffectEvent(takePrefill);
  useEffect(() => {
    if (isInFront) takeFirst();
  }, [isInFront]);

  async function takeTask(text: string, actionId: string | undefined): Promise<void> {
    markAssistantTaskChat(undefined);
    if (!text.trim()) return;
    const fail = (reason: string) => {
      if (actionId) bridge.assistant?.actionFailed?.(actionId, reason);
    };
    try {
      const outcome = await chat.send(text.trim(), { assistantActionId: actionId });
      if (outcome === 'ignored' || outcome === 'failed' || outcome === 'cancelled')
        fail(`Project chat ${outcome} the task.`);
    } catch {
      fail('The project chat could not start the task.');
    }
  }
  useCommandHandlers({
    get 'chat.send'() {
      const { messages, isBusy } = chat.state.snapshot();
      const isMine = active && isAssistantTaskChat(chatId) && messages.length === 0 && !isBusy;
      return isMine
        ? (text: unknown, actionId?: string) =>
            void takeTask(typeof text === 'string' ? text : '', actionId)
        : undefined;
    },
    'chat.cancel': active
      ? () => {
          if (chat.state.snapshot().isBusy) chat.cancel();
        }
      : undefined,
  });

  return { note: note?.text, run };
}
