import type { ChatSessionRecord } from '@brenvik/shared-types';
import type { ChatMessageRecord } from '../chatMessage';
import { readMessage } from '../storedMessages';

/** A change replaces the changed record and keeps all others, so what must be saved is found by identity. */
export type Sessions = readonly ChatSessionRecord[];

export const NEW_CHAT_TITLE = 'New chat';
const DAY_MS = 24 * 60 * 60 * 1000;
const LONGEST_AUTO_TITLE = 48;
const LONGEST_TITLE = 500;
/** A copy of a chat does not go on with the plan. */
const UNFINISHED_PLANS: readonly (string | undefined)[] = [
  ...['pending', 'running', 'awaiting-approval', 'paused', 'failed'],
];

/** A time counts only when it is a number above 0. */
const validStamp = (stamp: unknown) =>
  typeof stamp === 'number' && Number.isFinite(stamp) && stamp > 0 ? stamp : undefined;
export const pinnedSince = ({ pinnedAt }: ChatSessionRecord) => validStamp(pinnedAt);
export const isArchived = ({ archivedAt }: ChatSessionRecord) =>
  validStamp(archivedAt) !== undefined;

const TEXTS = {
  ...{ title: NEW_CHAT_TITLE, providerId: '', modelId: '' },
  ...{ worktreePath: '', permissionMode: '' },
};
/** Another device can store anything. One odd record must not keep the project from opening. */
function repaired(session: ChatSessionRecord): ChatSessionRecord {
  const stored: Readonly<Record<string, unknown>> = { ...session };
  const thread = Array.isArray(session.messages) ? session.messages : [];
  const messages = thread.flatMap((message) => readMessage(message) ?? []);
  const isWhole =
    messages.length === session.messages?.length &&
    messages.every((message, index) => message === session.messages[index]);
  const repairs = {
    ...Object.fromEntries(
      Object.entries(TEXTS).filter(([name]) => typeof stored[name] !== 'string'),
    ),
    ...Object.fromEntries(
      ['createdAt', 'updatedAt'].flatMap((name) =>
        Number.isFinite(stored[name]) ? [] : [[name, 0]],
      ),
    ),
    ...(!isWhole && { messages }),
  };
  return Object.keys(repairs).length > 0 ? { ...session, ...repairs } : session;
}

/** Drops deleted chats, and repairs the others. Returns the same list when nothing was wrong. */
export function cleanSessions(sessions: Sessions): Sessions {
  const clean = sessions.map(repaired).flatMap((session) => {
    const { deletedAt, pinnedAt, archivedAt, ...rest } = session;
    if (validStamp(deletedAt)) return [];
    const isFine =
      !('deletedAt' in session) &&
      [pinnedAt, archivedAt].every((stamp) => stamp === undefined || validStamp(stamp));
    if (isFine) return session;
    const stamps = { pinnedAt: validStamp(pinnedAt), archivedAt: validStamp(archivedAt) };
    return { ...rest, ...JSON.parse(JSON.stringify(stamps)) };
  });
  const isSame = clean.length === sessions.length && clean.every((one, i) => one === sessions[i]);
  return isSame ? sessions : clean;
}

export const changeSession = (
  sessions: Sessions,
  id: string,
  change: (session: ChatSessionRecord) => ChatSessionRecord,
): Sessions => sessions.map((session) => (session.id === id ? change(session) : session));

/** Pinned chats first, the latest pin before the others; then the chats that changed last. */
export const sortSessions = (sessions: Sessions): Sessions =>
  sessions.toSorted(
    (one, other) =>
      (pinnedSince(other) ?? 0) - (pinnedSince(one) ?? 0) || other.updatedAt - one.updatedAt,
  );

/** The chat to show when the shown one was archived or deleted. */
export const latestSession = (sessions: Sessions): string | null =>
  sortSessions(sessions.filter((session) => !isArchived(session)))[0]?.id ?? null;

interface SessionGroup {
  readonly label: string;
  readonly sessions: Sessions;
}

/** Without the archived ones. */
export function groupSessionsByDate(sessions: Sessions, now = Date.now()): SessionGroup[] {
  const midnight = new Date(now).setHours(0, 0, 0, 0);
  function labelOf(session: ChatSessionRecord): string {
    if (pinnedSince(session)) return 'Pinned';
    if (session.updatedAt > midnight) return 'Today';
    return midnight - session.updatedAt < 7 * DAY_MS ? 'Previous 7 days' : 'Older';
  }
  const groups = new Map<string, ChatSessionRecord[]>();
  for (const session of sortSessions(sessions.filter((listed) => !isArchived(listed)))) {
    const label = labelOf(session);
    groups.set(label, [...(groups.get(label) ?? []), session]);
  }
  return [...groups].map(([label, group]) => ({ label, sessions: group }));
}

/** The first line of a text, as the title of its chat. */
export function chatTitleFrom(text: string): string {
  const [line = ''] = text.trim().split('\n');
  const title = line.trim();
  if (title.length > LONGEST_AUTO_TITLE) return `${title.slice(0, LONGEST_AUTO_TITLE - 1)}…`;
  return title || NEW_CHAT_TITLE;
}

/** Returns the same record when nothing of the title is left. */
export function renamed(session: ChatSessionRecord, text: string): ChatSessionRecord {
  const title = text.trim().slice(0, LONGEST_TITLE);
  return title ? { ...session, title } : session;
}

const isSameRecord = (one: unknown, other: unknown) =>
  one === other || JSON.stringify(one) === JSON.stringify(other);

/** The chat with its thread. Returns the same record when the thread has not changed. */
export function withMessages(
  session: ChatSessionRecord,
  messages: readonly ChatMessageRecord[],
): ChatSessionRecord {
  const { messages: before, updatedAt, title } = session;
  const isSame =
    before.length === messages.length &&
    messages.every((message, index) => isSameRecord(message, before[index]));
  if (isSame) return session;
  return {
    ...session,
    messages,
    updatedAt: Math.max(updatedAt, messages.at(-1)?.createdAt ?? 0),
    title: title === NEW_CHAT_TITLE ? firstTitle(messages[0]) : title,
  };
}
function firstTitle(first: ChatMessageRecord | undefined): string {
  if (first?.role !== 'user') return NEW_CHAT_TITLE;
  if (first.content.trim()) return chatTitleFrom(first.content);
  return first.attachments?.length ? 'Image' : NEW_CHAT_TITLE;
}

/** A new chat with everything up to that message. What waited for an answer there is dropped. */
export function branchOf(
  source: ChatSessionRecord,
  messageId: string,
  id: string,
  now: number,
): ChatSessionRecord | undefined {
  const messages = source.messages as readonly ChatMessageRecord[];
  const end = messages.findIndex((message) => message.id === messageId);
  if (end < 0) return undefined;
  const { pinnedAt: _pin, archivedAt: _archive, cliSession: _cli, ...kept } = source;
  return {
    ...kept,
    id,
    parentSessionId: source.id,
    branchedFromMessageId: messageId,
    createdAt: now,
    updatedAt: now,
    messages: messages.slice(0, end + 1).map(withoutPending),
  };
}
function withoutPending(message: ChatMessageRecord): ChatMessageRecord {
  const { proposal, requestedAction, plan, planState, planKeepAll, ...rest } = message;
  const isProposed = requestedAction?.status === 'proposed';
  const isUnfinished = Boolean(plan?.length) && UNFINISHED_PLANS.includes(planState);
  if (!proposal && !isProposed && !isUnfinished) return message;
  return {
    ...rest,
    ...(requestedAction && !isProposed && { requestedAction }),
    ...(plan && { plan }),
    ...(isUnfinished
      ? { planState: 'discarded' as const }
      : { ...(planState && { planState }), ...(planKeepAll && { planKeepAll }) }),
  };
}
