import type { ChatJournalEntry } from '@brenvik/shared-types';
import type { ChatMessageRecord } from '../chatMessage';
import { planFieldsFor } from '../runtime/planReader';
import { completeReply, hasSomethingToShow, journalFields } from '../runtime/recoveredReplies';

type Messages = readonly ChatMessageRecord[];

/**
 * The stored thread with the turns that ended while no page showed the chat. Replies get only what they lack. Returns
 * the same list when nothing was missing.
 */
export function joinJournal(messages: Messages, entries: readonly ChatJournalEntry[]): Messages {
  const byRequest = new Map(entries.map((entry) => [entry.requestId, entry]));
  const known = new Set(messages.map(({ requestId }) => requestId));
  /** Older threads do not name the turns of their replies. A proposal is recognised by the text around it. */
  const unnamed = new Map(
    entries.flatMap((entry) =>
      entry.proposal && !known.has(entry.requestId) ? [[entry.content.trim(), entry] as const] : [],
    ),
  );
  const joined = messages.map((message) => {
    if (message.role !== 'assistant') return message;
    if (message.requestId !== undefined) {
      const entry = byRequest.get(message.requestId);
      return entry ? completeReply(message, fieldsOf(entry)) : message;
    }
    const text = message.content.trim();
    const entry = text ? unnamed.get(text) : undefined;
    if (!entry) return message;
    unnamed.delete(text);
    known.add(entry.requestId);
    return completeReply({ ...message, requestId: entry.requestId }, fieldsOf(entry));
  });
  const missing = entries
    .filter((entry) => !known.has(entry.requestId) && hasSomethingToShow(entry))
    .toSorted((one, other) => one.settledAt - other.settledAt)
    .map(replyFrom);
  const isSame = missing.length === 0 && joined.every((message, at) => message === messages[at]);
  return isSame ? messages : [...joined, ...missing];
}

const fieldsOf = (entry: ChatJournalEntry) => ({
  ...journalFields(entry),
  ...planFieldsFor(entry),
});

const replyFrom = (entry: ChatJournalEntry): ChatMessageRecord => ({
  // As the page names it that sees the turn.
  ...{ id: entry.requestId, requestId: entry.requestId, role: 'assistant' },
  ...{ createdAt: entry.settledAt, content: '', ...fieldsOf(entry) },
});
