/*
 * Draws the message box of a chat and joins its parts: the text field, the attached context, the
 * chips for model, permission and branch, and the send buttons. What is written lives in the draft
 * store under chatId, not in React state, so the parts read the same draft without handing it
 * around. A typed key goes from MessageField through write into that draft; Enter or a send button
 * calls send, which chooses between a slash command, a queued message and a normal send. Images
 * and files from the picker, a paste or a drop pass through attach, which keeps one fault text for
 * them.
 */
import { useEffect, useId, useImperativeHandle, useRef, useState } from 'react';
import { useCommandHandlers } from '../../app/commandBus';
import { useCompactLayout } from '../../app/compactLayout';
import { Icon } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import type { FinalFocus } from '../../app/controls/Menu';
import { useStorePart } from '../../app/store';
import { useDictation } from '../../app/useDictation';
import { changeChatDraft, chatDraft } from '../runtime/chatDrafts';
import { useChatState } from '../runtime/useChatState';
import { findPendingApproval, showsInlineApproval } from '../thread/chatMessages';
import { AttachedContext } from './AttachedContext';
import { dropFiles, pasteImage, pickImages } from './attachFiles';
import { BranchChip } from './BranchChip';
import './Composer.css';
import { ContextRing } from './ContextRing';
import { parseSlashCommand, stripPlanCommand } from './composerText';
import { DictationButton } from './DictationButton';
import { MessageField, type MessageFieldHandle } from './MessageField';
import { ModelChip } from './ModelChip';
import { PermissionChip } from './PermissionChip';
import type { ComposerProps } from './props';
import { SendButtons } from './SendButtons';
import { hasContent, sendBlocker, sendDraft } from './sendDraft';
import { useChatCommands } from './useChatCommands';
import { useComposerDrops } from './useComposerDrops';
import { useComposerKeys } from './useComposerKeys';

const DROP_HINTS = {
  terminal: 'Drop to attach this terminal — its output is captured when you send',
  files: 'Drop images to attach · other project files become references',
};

/**
 * The containers themselves. The click handler tests the clicked element and not its ancestors, so
 * a click on a button or an icon inside them does not pull the focus into the text.
 */
const EMPTY_PARTS = '.composer, .composer-tools, .composer-send';

/** The message box of a chat. A key that is typed draws only the field and the buttons that depend on the text. */
export function Composer({
  chat,
  chatId,
  session,
  projectPath,
  setup,
  active,
  onDraftStart,
  startEdit,
  handle,
}: ComposerProps) {
  const planId = useId();
  const frame = useRef<HTMLElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const message = useRef<MessageFieldHandle>(null);
  const modelChip = useRef<HTMLButtonElement>(null);
  const isCompact = useCompactLayout();
  const { cwd, permission, providerId, modelId, model } = setup;
  const hasModel = Boolean(providerId && modelId);
  const isBusy = useChatState(chat, (state) => state.isBusy);
  // While this holds, the field is disabled, attaching is refused and sendBlocker is told of it.
  // The permission mode counts too, since it decides whether the pending approval is shown inline.
  const isWaitingForAnswer = useChatState(chat, ({ messages }) =>
    showsInlineApproval(permission, findPendingApproval(messages)),
  );
  const draft = chatDraft(chatId);
  // Picks a boolean out of the draft rather than its text, so ordinary typing leaves the result
  // the same and the whole composer need not be drawn again.
  const isPlan = useStorePart(draft, ({ text }) => stripPlanCommand(text) !== undefined);
  const [attachmentFault, setAttachmentFault] = useState<string>();
  const [branchFault, setBranchFault] = useState<string>();

  const focus = () => message.current?.focus();
  const openModelPicker = () => modelChip.current?.click();
  /** After a choice one writes on. A finger does not want the keyboard for that. */
  const finalFocus: FinalFocus = (closedBy) =>
    closedBy === 'touch' || field.current?.disabled ? true : field.current;
  useImperativeHandle(handle, () => ({ focus, openModelPicker }));
  // The field of a chat that is no longer active gives up the focus, or further keys would still
  // go into its draft.
  useEffect(() => {
    if (!active) field.current?.blur();
  }, [active]);

  // Until a session exists, text that is not blank is reported with onDraftStart. That happens on
  // every such change and not just the first, so the callback has to bear repeated calls. Blank
  // text goes into the draft without a report.
  function write(text: string) {
    if (!session && text.trim()) onDraftStart?.(permission);
    changeChatDraft(chatId, { text });
  }
  const commands = useChatCommands({
    ...{ chat, chatId, openModelPicker },
    title: session?.title ?? '',
  });
  // Works on the draft as it is at this moment, and the order of the cases matters. A slash
  // command runs even where a message would be blocked. With an empty box, "now" sends the first
  // queued message: with two in the queue, only the id of the first is passed on. Otherwise the
  // draft goes out if sendBlocker has no objection.
  function send({ now }: { now: boolean }) {
    const prepared = draft.snapshot();
    const command = parseSlashCommand(prepared.text);
    const [first] = prepared.queue;
    if (command) void commands.run(command);
    else if (now && first && !hasContent(prepared)) chat.sendQueuedNow(first.id);
    else if (!sendBlocker(prepared, setup, isWaitingForAnswer)) {
      // A new chat may begin with an image alone.
      if (!session) onDraftStart?.(permission);
      // The result replaces the fault shown before, so undefined clears it.
      setAttachmentFault(sendDraft(chat, chatId, { now }));
    }
  }

  // The first reason that applies is the one shown. The same value disables the attach button and
  // turns off file drops; undefined means that attaching is allowed.
  const attachRefusal = isWaitingForAnswer
    ? 'Approve or reject the pending change before attaching files.'
    : isBusy
      ? 'Wait for the current response to finish before attaching files.'
      : hasModel
        ? undefined
        : 'Connect a provider before attaching files.';
  // Takes a function and not a promise, so that nothing is picked, saved or uploaded when
  // attaching is refused. The first assignment also clears an old fault before the new attempt
  // starts.
  async function attach(add: () => Promise<string | undefined>) {
    setAttachmentFault(attachRefusal);
    if (!attachRefusal) setAttachmentFault(await add());
  }
  const drops = useComposerDrops(chatId, !attachRefusal, (files) =>
    attach(() => dropFiles(chatId, cwd, files)),
  );

  const dictation = useDictation((words) => message.current?.insertSpoken(words));
  // A getter, because moving the focus does not draw the composer again: where the focus is has to
  // be looked up when the handler is read.
  useCommandHandlers({
    get 'terminal.dictate'() {
      // While it listens, the command works even if the focus has left the box, so that dictation
      // can still be stopped.
      const isHere =
        dictation.phase === 'listening' || frame.current?.contains(document.activeElement);
      return active && dictation.available && isHere ? dictation.toggle : undefined;
    },
  });
  const canType = hasModel && !isWaitingForAnswer;
  useComposerKeys({ chat, active, canType, focus });

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: a click into the empty part of the box is one into its text
    <section
      ref={frame}
      className="composer"
      aria-label="Message box"
      data-compact={isCompact || undefined}
      data-plan={isPlan || undefined}
      data-drop={drops.target}
      data-dictation
      onClick={({ target }) => {
        if (target instanceof Element && target.matches(EMPTY_PARTS)) focus();
      }}
      {...drops.handlers}
    >
      {drops.target && (
        <p className="composer-note" role="status">
          {DROP_HINTS[drops.target]}
        </p>
      )}
      {branchFault && (
        <p className="composer-note" role="alert" data-tone="warn">
          {branchFault}
        </p>
      )}
      {hasModel && !model && !setup.models.isLoading && (
        <p className="composer-note">
          This chat is pinned to {providerId} · {modelId}, which is not currently connected.
        </p>
      )}
      <AttachedContext {...{ chatId, providerId }} fault={attachmentFault} />
      {commands.note && (
        <p className="composer-note" role="status">
          {commands.note}
        </p>
      )}
      {isPlan && (
        <p id={planId} className="composer-note composer-plan">
          <Icon name="list" />
          <b>Plan mode</b> Read-only until you review and start the plan
        </p>
      )}
      <MessageField
        {...{ chat, chatId, cwd, hasModel, isWaitingForAnswer, startEdit }}
        describedBy={isPlan ? planId : undefined}
        onWrite={write}
        onSend={send}
        onPasteImage={(image) => void attach(() => pasteImage(chatId, cwd, image))}
        onPasteLong={(text) => {
          // A long paste goes past write, so a new chat has to be reported here as well.
          if (!session) onDraftStart?.(permission);
          const pasted = [...draft.snapshot().pasted, { id: crypto.randomUUID(), text }];
          changeChatDraft(chatId, { pasted });
        }}
        field={field}
        handle={message}
      />
      <div className="composer-tools">
        <IconButton
          icon="attach"
          small
          label="Attach images"
          tip="Attach images — PNG, JPEG, WebP, or GIF"
          unavailable={attachRefusal}
          onClick={() => void attach(() => pickImages(chatId, cwd))}
        />
        <ModelChip {...{ setup, finalFocus }} chip={modelChip} />
        <PermissionChip {...{ setup, finalFocus }} />
        <BranchChip {...{ chat, setup, projectPath, finalFocus }} onFault={setBranchFault} />
      </div>
      <div className="composer-send">
        {dictation.available && <DictationButton dictation={dictation} isDisabled={!canType} />}
        <ContextRing {...{ chat, chatId, setup }} summary={session?.summary} />
        <SendButtons {...{ chat, chatId, setup, isWaitingForAnswer }} onSend={send} />
      </div>
    </section>
  );
}
