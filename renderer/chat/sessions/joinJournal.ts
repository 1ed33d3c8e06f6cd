import type { ChatJournalEntry } from '@brenvik/shared-types';
import type { ChatMessageRecord } from '../chatMessage';
import { planFieldsFor } from '../runtime/planReader';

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
      return entry ? completed(message, entry) : message;
    }
    const text = message.content.trim();
    const entry = text ? unnamed.get(text) : undefined;
    if (!entry) return message;
    unnamed.delete(text);
    known.add(entry.requestId);
    return completed({ ...message, requestId: entry.requestId }, entry);
  });
  const missing = entries
    .filter((entry) => !known.has(entry.requestId) && hasSomethingToShow(entry))
    .toSorted((one, other) => one.settledAt - other.settledAt)
    .map(replyFrom);
  const isSame = missing.length === 0 && joined.every((message, at) => message === messages[at]);
  return isSame ? messages : [...joined, ...missing];
}

const hasSomethingToShow = ({ content, error, proposal, changed }: ChatJournalEntry) =>
  Boolean(content.trim() || error || proposal || changed?.length);

/** Fields without a value are left out, so that a record is equal to its stored form. */
const present = <T extends object>(fields: T): Partial<T> =>
  Object.fromEntries(
    Object.entries(fields).filter(([, value]) => value !== undefined),
  ) as Partial<T>;

function completed(message: ChatMessageRecord, entry: ChatJournalEntry): ChatMessageRecord {
  const { proposal, appliedChange, changed, error, usage, promptChars } = message;
  const missing = present({
    proposal: proposal || appliedChange ? undefined : entry.proposal,
    ...(!changed?.length && { changed: entry.changed, changedPatch: entry.changedPatch }),
    ...(!error &&
      entry.errorKind !== 'cancelled' && { error: entry.error, errorKind: entry.errorKind }),
    usage: usage ? undefined : entry.usage,
    promptChars: promptChars === undefined ? entry.promptChars : undefined,
    ...(!message.plan?.length && !message.planStep && planFieldsFor(entry)),
  });
  return Object.keys(missing).length > 0 ? { ...message, ...missing } : message;
}

function replyFrom(entry: ChatJournalEntry): ChatMessageRecord {
  const { requestId, content, settledAt } = entry;
  const { providerId, modelId, trace, segments, proposal, changed, changedPatch } = entry;
  const { usage, promptChars, error, errorKind } = entry;
  return {
    ...{ id: `journal-${requestId}`, role: 'assistant', createdAt: settledAt, content, requestId },
    ...present({
      ...{ providerId, modelId, trace, segments, proposal, changed, changedPatch },
      ...{ usage, promptChars, error, errorKind },
    }),
    ...planFieldsFor(entry),
  };
}
