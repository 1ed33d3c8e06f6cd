/*
 * Draws one send button while the chat is idle; while a turn runs, it offers queueing, sending at
 * once and stopping. Whether sending is possible comes from sendBlocker on the current draft, the
 * same test that send in the composer makes before a normal message goes out.
 */
import { ListPlus } from 'lucide-react';
import { IconButton } from '../../app/controls/IconButton';
import { useStorePart } from '../../app/store';
import { chatDraft } from '../runtime/chatDrafts';
import type { ChatRuntime } from '../runtime/chatRuntime';
import { useChatState } from '../runtime/useChatState';
import { hasContent, sendBlocker } from './sendDraft';
import type { ChatSetup } from './useChatSetup';

interface SendButtonsProps {
  chat: ChatRuntime;
  chatId: string;
  setup: ChatSetup;
  isWaitingForAnswer: boolean;
  onSend: (options: { now: boolean }) => void;
}

export function SendButtons({ chat, chatId, setup, isWaitingForAnswer, onSend }: SendButtonsProps) {
  const isBusy = useChatState(chat, (state) => state.isBusy);
  const draft = chatDraft(chatId);
  // The reason why sending is not possible, or undefined. It is passed on as the unavailable text,
  // so a blocked button stays in its place and can tell why.
  const blocker = useStorePart(draft, (now) => sendBlocker(now, setup, isWaitingForAnswer));
  const hasText = useStorePart(draft, hasContent);
  // With an empty box and a filled queue, "Send now" is still offered and acts on the first queued
  // message. The blocker concerns the draft, so it is ignored there.
  const isQueued = useStorePart(draft, ({ queue }) => queue.length > 0);
  if (!isBusy)
    return (
      <IconButton
        icon="arrow-up"
        kind={blocker ? 'plain' : 'primary'}
        label="Send message"
        unavailable={blocker}
        onClick={() => onSend({ now: false })}
      />
    );
  return (
    <>
      {hasText && (
        <IconButton
          icon={ListPlus}
          kind={blocker ? 'plain' : 'primary'}
          label="Send when this turn finishes"
          keys="↵"
          unavailable={blocker}
          onClick={() => onSend({ now: false })}
        />
      )}
      {(hasText || isQueued) && (
        <IconButton
          icon="arrow-up"
          kind="plain"
          label="Send now, alongside the running turn"
          keys="⌘↵"
          unavailable={hasText && blocker}
          onClick={() => onSend({ now: true })}
        />
      )}
      <IconButton
        icon="stop"
        kind="plain"
        label="Stop response"
        keys="⌘."
        onClick={() => chat.cancel()}
      />
    </>
  );
}
