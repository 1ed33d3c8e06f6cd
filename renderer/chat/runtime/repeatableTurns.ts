import type { ChatMessageRecord } from '../chatMessage';

type Messages = readonly ChatMessageRecord[];

/** Files or plans hang on such a message, so it must stay in the thread. */
const hasConsequences = ({
  appliedChange,
  requestedAction,
  proposal,
  changed,
}: ChatMessageRecord): boolean =>
  Boolean(appliedChange || requestedAction || proposal || changed?.length);

/** A message of the user, and the thread before it. */
export interface Cut {
  readonly before: Messages;
  readonly target: ChatMessageRecord;
}

/** The newest message of the user, when sending it again loses nothing but text. */
export function lastUserTurn(thread: Messages): Cut | undefined {
  const index = thread.findLastIndex(({ role }) => role === 'user');
  const target = thread[index];
  const after = thread.slice(index + 1);
  const isFixed = after.some(
    (reply) => hasConsequences(reply) || reply.planStep || reply.plan?.length,
  );
  return target && !isFixed ? { before: thread.slice(0, index), target } : undefined;
}

/** The messages of the user that may be sent anew. */
export function repeatableIds(thread: Messages): ReadonlySet<string> {
  const free = thread.slice(thread.findLastIndex(hasConsequences) + 1);
  return new Set(free.flatMap(({ id, role }) => (role === 'user' ? [id] : [])));
}

export function editTarget(thread: Messages, messageId: string): Cut | undefined {
  if (!repeatableIds(thread).has(messageId)) return undefined;
  const index = thread.findIndex(({ id }) => id === messageId);
  const target = thread[index];
  return target && { before: thread.slice(0, index), target };
}

export const lastReply = (thread: Messages) => thread.findLast(({ role }) => role === 'assistant');

function lastStepFailed(thread: Messages): boolean {
  const last = lastReply(thread);
  return Boolean(last?.planStep && (last.error || last.errorKind === 'cancelled'));
}

export const canRepeatLast = (thread: Messages): boolean =>
  lastUserTurn(thread) !== undefined || lastStepFailed(thread);
