import { type KeyboardEvent, type Ref, useImperativeHandle, useRef } from 'react';
import { useCompactLayout } from '../../app/compactLayout';
import { useStorePart } from '../../app/store';
import { changeChatDraft, chatDraft } from '../runtime/chatDrafts';
import type { ChatRuntime } from '../runtime/chatRuntime';
import { useChatState } from '../runtime/useChatState';

export interface MessageFieldHandle {
  readonly focus: () => void;
}

interface MessageFieldProps {
  chat: ChatRuntime;
  chatId: string;
  hasModel: boolean;
  isWaitingForAnswer: boolean;
  /** Stores the new chat, when the first text is typed. */
  onFirstText: (() => void) | undefined;
  onSend: (options: { now: boolean }) => void;
  startEdit: (messageId: string, text: string) => void;
  handle: Ref<MessageFieldHandle>;
}

export function MessageField({
  chat,
  chatId,
  hasModel,
  isWaitingForAnswer,
  onFirstText,
  onSend,
  startEdit,
  handle,
}: MessageFieldProps) {
  const text = useStorePart(chatDraft(chatId), (draft) => draft.text);
  const isBusy = useChatState(chat, (state) => state.isBusy);
  const isCompact = useCompactLayout();
  const field = useRef<HTMLTextAreaElement>(null);
  useImperativeHandle(handle, () => ({ focus: () => field.current?.focus() }), []);

  function change(next: string) {
    if (onFirstText && next.trim()) onFirstText();
    changeChatDraft(chatId, { text: next });
  }
  function editLast(): boolean {
    const last = chat.state
      .snapshot()
      .messages.findLast(({ role, hidden }) => role === 'user' && !hidden);
    if (last) startEdit(last.id, last.content);
    return last !== undefined;
  }
  function press(event: KeyboardEvent) {
    // Enter and the arrows belong to the input method while it composes.
    if (event.nativeEvent.isComposing) return;
    const { key, shiftKey, altKey, metaKey, ctrlKey } = event;
    if (key === 'ArrowUp' && !text && !shiftKey && !altKey && !isBusy) {
      if (editLast()) event.preventDefault();
    } else if (key === 'Enter' && !shiftKey) {
      event.preventDefault();
      onSend({ now: isBusy && (metaKey || ctrlKey) });
    }
  }

  const invitation = isCompact ? 'Ask anything' : 'Ask anything — @ for files, / for commands';
  const ahead = isCompact ? 'Type ahead…' : 'Type ahead — it goes out when this turn finishes';
  return (
    <textarea
      ref={field}
      rows={1}
      aria-label="Message"
      enterKeyHint="send"
      disabled={!hasModel || isWaitingForAnswer}
      placeholder={
        isWaitingForAnswer
          ? 'Approve or reject the pending change first'
          : !hasModel
            ? 'Connect a provider to start'
            : isBusy
              ? ahead
              : invitation
      }
      value={text}
      onChange={(event) => change(event.target.value)}
      onKeyDown={press}
    />
  );
}
