/*
 * Shortens the open history of a chat by having a model sum up its older messages. `compactChat`
 * picks them and returns a sentence for the user; `foldHistory` sends them together with the
 * earlier summary, then stores the new one in the context and reports it through `onSummary`. The
 * messages in the thread are not changed.
 */
import { ask } from '../../app/ask';
import { bridge } from '../../app/bridge';
import { counted } from '../../app/format';
import type { ChatMessageRecord } from '../chatMessage';
import type { ChatContext } from './chatContext';
import { foldTranscript, type OpenHistory, openHistory, summaryAfterFold } from './historyWindow';

const FAILED = 'The summary could not be written.';

/** Has the messages summed up, and hands the new summary to the chat. */
export async function foldHistory(
  { setup, summary, onSummary }: ChatContext,
  before: OpenHistory['summary'],
  folded: readonly ChatMessageRecord[],
  signal?: AbortSignal,
) {
  const { providerId, modelId, cwd } = setup();
  const transcript = foldTranscript(before, folded);
  const answer = await ask(
    bridge.providers.summarizeChat?.({ providerId, modelId, cwd, transcript }),
    FAILED,
  );
  if (!answer.success) return { success: false, error: answer.error || FAILED } as const;
  // A blank text or an abort during the call leaves the earlier summary in force.
  if (!answer.text.trim() || signal?.aborted) return { success: false, error: FAILED } as const;
  const next = summaryAfterFold(answer.text, before, folded);
  summary.set(next);
  onSummary(next);
  return { success: true, summary: next } as const;
}

/** Messages that stay when the user asks for a summary. */
const KEPT = 2;

export async function compactChat(chat: ChatContext): Promise<string> {
  const { providerId, modelId } = chat.setup();
  if (chat.thread.isBusy) return 'Wait for the running turn to finish first.';
  if (!providerId || !modelId) return 'Choose a model first.';
  const { summary, open } = openHistory(chat.thread.messages, chat.summary.get());
  // With five open messages the first three are folded. With two or fewer the slice is empty.
  const folded = open.slice(0, -KEPT);
  if (folded.length === 0) return 'Nothing to fold yet — the thread is already short.';
  const answer = await foldHistory(chat, summary, folded);
  return answer.success
    ? `Folded ${counted(folded.length, 'earlier message')} into a summary.`
    : answer.error;
}
