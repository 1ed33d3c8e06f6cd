import type { ChatSessionRecord, ChatSessionsChange } from '@brenvik/shared-types';
import type { ChatMessageRecord } from '../chatMessage';
import { joinThreads } from '../joinThreads';
import type { Sessions } from './sessionList';

type ById = ReadonlyMap<string, ChatSessionRecord>;

const messagesOf = (session: ChatSessionRecord | undefined) =>
  (session?.messages ?? []) as readonly ChatMessageRecord[];

/**
 * Joins what another window has changed. What this window has changed and not saved yet stays. `saved` holds the records
 * as the host has them.
 */
export function joinRemoteChanges(
  sessions: Sessions,
  saved: ById,
  loaded: ById,
  { upserted, removed }: Pick<ChatSessionsChange, 'upserted' | 'removed'>,
): { readonly sessions: Sessions; readonly saved: ById } {
  const gone = new Set(removed);
  const booked = new Map([...saved].filter(([id]) => !gone.has(id)));
  const kept = sessions.filter(({ id }) => !gone.has(id));
  let next = kept.length < sessions.length ? kept : sessions;

  for (const id of upserted) {
    const theirs = loaded.get(id);
    const ours = next.find((session) => session.id === id);
    if (!theirs || gone.has(id)) continue;
    if (!ours) {
      // It is still booked when this window has just deleted it.
      if (booked.has(id)) continue;
      next = [theirs, ...next];
    } else if (JSON.stringify(ours) === JSON.stringify(theirs)) continue;
    else {
      const before = booked.get(id);
      // When both windows have changed the chat, no message of either may be lost.
      const messages = joinThreads(messagesOf(before), messagesOf(ours), messagesOf(theirs));
      const joined = ours === before ? theirs : { ...ours, messages };
      next = next.map((session) => (session.id === id ? joined : session));
    }
    booked.set(id, theirs);
  }
  return { sessions: next, saved: booked };
}
