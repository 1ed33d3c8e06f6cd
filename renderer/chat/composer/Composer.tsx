import { useImperativeHandle, useRef } from 'react';
import { useStorePart } from '../../app/store';
import { chatDraft } from '../runtime/chatDrafts';
import { useChatState } from '../runtime/useChatState';
import { findPendingApproval, showsInlineApproval } from '../thread/chatMessages';
import './Composer.css';
import { stripPlanCommand } from './composerText';
import { MessageField, type MessageFieldHandle } from './MessageField';
import { ModelChip } from './ModelChip';
import { PermissionChip } from './PermissionChip';
import type { ComposerProps } from './props';
import { SendButtons } from './SendButtons';
import { hasContent, sendBlocker, sendDraft } from './sendDraft';

/** The message box of a chat. A key that is typed draws only the field and the buttons that depend on the text. */
export function Composer({
  chat,
  chatId,
  session,
  setup,
  onDraftStart,
  startEdit,
  handle,
}: ComposerProps) {
  const field = useRef<MessageFieldHandle>(null);
  const modelChip = useRef<HTMLButtonElement>(null);
  const { permission, providerId, modelId } = setup;
  const isWaitingForAnswer = useChatState(chat, ({ messages }) =>
    showsInlineApproval(permission, findPendingApproval(messages)),
  );
  const isPlan = useStorePart(
    chatDraft(chatId),
    ({ text }) => stripPlanCommand(text) !== undefined,
  );
  useImperativeHandle(
    handle,
    () => ({
      focus: () => field.current?.focus(),
      openModelPicker: () => modelChip.current?.click(),
    }),
    [],
  );

  function send({ now }: { now: boolean }) {
    const draft = chatDraft(chatId).snapshot();
    const [first] = draft.queue;
    if (now && first && !hasContent(draft)) chat.sendQueuedNow(first.id);
    else if (!sendBlocker(draft, setup, isWaitingForAnswer)) sendDraft(chat, chatId, { now });
  }

  return (
    <section className="composer" aria-label="Message box" data-plan={isPlan || undefined}>
      <MessageField
        {...{ chat, chatId, isWaitingForAnswer, startEdit }}
        hasModel={Boolean(providerId && modelId)}
        onFirstText={session ? undefined : onDraftStart && (() => onDraftStart(permission))}
        onSend={send}
        handle={field}
      />
      <div className="composer-tools">
        <ModelChip setup={setup} chip={modelChip} />
        <PermissionChip setup={setup} />
        <span className="composer-gap" />
        <SendButtons {...{ chat, chatId, setup, isWaitingForAnswer }} onSend={send} />
      </div>
    </section>
  );
}
