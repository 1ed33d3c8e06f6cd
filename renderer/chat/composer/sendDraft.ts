/*
 * Decides whether a draft can be sent and hands it to the chat. `sendBlocker` only reads and gives
 * a reason to show, while `sendDraft` does not ask it, so callers check first. Sending gathers the
 * typed text, the pasted texts and the terminals into one prompt, empties the stored draft and
 * then starts or queues the turn.
 */
import { terminalContextPrompt } from '../../app/terminalContext';
import { takeTerminalRef } from '../../app/terminalRefs';
import { type ChatDraft, changeChatDraft, chatDraft } from '../runtime/chatDrafts';
import type { ChatRuntime } from '../runtime/chatRuntime';
import { attachmentState } from './attachments';
import { stripPlanCommand } from './composerText';
import type { ChatSetup } from './useChatSetup';

/**
 * Text of nothing but whitespace is no content, but a single attachment, reference, terminal or
 * paste is enough without text.
 */
export const hasContent = ({ text, attachments, references, terminals, pasted }: ChatDraft) =>
  /\S/.test(text) || attachments.length + references.length + terminals.length + pasted.length > 0;

/** Why the draft cannot be sent now. */
export function sendBlocker(
  draft: ChatDraft,
  { providerId, modelId }: Pick<ChatSetup, 'providerId' | 'modelId'>,
  isWaitingForAnswer: boolean,
): string | undefined {
  // The first reason that applies is the one shown, so the order is that of what the user has to
  // settle first.
  if (!providerId || !modelId) return 'Connect a provider to start';
  if (isWaitingForAnswer) return 'Approve or reject the pending change first';
  const { pending, blockingMessage } = attachmentState(draft.attachments, providerId);
  if (pending) return 'An image is still being read';
  if (blockingMessage) return blockingMessage;
  // An empty string means a plan command without a task, while undefined means no plan command at
  // all. Attachments do not make up for the missing task.
  if (stripPlanCommand(draft.text) === '') return 'Say what to plan';
  return hasContent(draft) ? undefined : 'Write a message first';
}

/** Answers what went wrong. What is sent leaves the draft; while a turn runs, it waits unless it is for `now`. */
export function sendDraft(
  chat: ChatRuntime,
  chatId: string,
  { now = false } = {},
): string | undefined {
  const draft = chatDraft(chatId).snapshot();
  const task = stripPlanCommand(draft.text);
  // A terminal may have been closed since it was attached. Those give undefined and are left out
  // of the prompt.
  const terminals = draft.terminals
    .map(({ id }) => takeTerminalRef(id))
    .filter((terminal) => terminal !== undefined)
    .map(terminalContextPrompt);
  const pasted = draft.pasted.map((one) => one.text);
  // Empty parts fall away before joining: the text "Why?" with one paste "log" becomes "Why?", a
  // blank line and "log".
  const text = [(task ?? draft.text).trim(), ...pasted, ...terminals].filter(Boolean).join('\n\n');
  // `status` and `previewUrl` serve the composer alone and are not sent on.
  const attachments = draft.attachments
    .filter((attachment) => attachment.status === 'ready')
    .map(({ status: _, previewUrl: __, ...attachment }) => attachment);
  const contextPaths = draft.references;
  // Returning before the draft is changed leaves it as it was for the user to correct.
  if (!text && attachments.length + contextPaths.length === 0)
    return 'The attached terminal is no longer open, so there is nothing to send.';

  changeChatDraft(chatId, {
    ...{ text: '', attachments: [], references: [], terminals: [], pasted: [] },
  });
  const mode = task === undefined ? undefined : 'plan';
  // Not awaited: undefined as the answer says that the draft was handed over, not that the turn
  // has ended.
  void chat.send(text, { mode, attachments, contextPaths, queue: !now });
  return undefined;
}
