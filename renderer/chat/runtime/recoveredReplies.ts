/*
 * Brings replies back into a chat thread from three sources: turns the host still has, journal
 * entries of ended turns, and a stored thread. Each source is first reduced to partial message
 * fields, matched to a reply by request id, and merged by completeReply, which fills gaps and does
 * not replace what the reply already settled. A running turn is the exception, since takeLive lets
 * the host's fields win. Nothing here changes its input, and an unchanged reply or adopted thread
 * keeps its identity, which isUnadopted and adoptReplies rely on to detect that there is nothing
 * new.
 */
import {
  type ChatJournalEntry,
  type ChatSnapshotTurn,
  isChatTurnLive,
} from '@brenvik/shared-types';
import type { ChatMessageRecord } from '../chatMessage';
import { planFieldsFor } from './planReader';
import { findPlanStepByRequest } from './planSteps';

type Messages = readonly ChatMessageRecord[];

const replyTo = (thread: Messages, requestId: string) =>
  thread.find((message) => message.role === 'assistant' && message.requestId === requestId);

/** The turns of the host that belong into the thread. */
export function recoverableTurns(
  thread: Messages,
  turns: readonly ChatSnapshotTurn[],
  isKnown: (requestId: string) => boolean,
): readonly ChatSnapshotTurn[] {
  // Messages of other roles put false into the set, which can't equal the text of a turn.
  const texts = new Set(thread.map(({ role, content }) => role === 'assistant' && content));
  return turns.filter((turn) => {
    const { requestId, content, error, errorKind } = turn;
    // The order of these checks matters: a known request is out even while it runs, and a running
    // turn is in even before it has any text.
    if (isKnown(requestId)) return false;
    if (isChatTurnLive(turn)) return true;
    if (errorKind === 'cancelled' || !(content.trim() || error)) return false;
    // The comparison of texts catches replies that carry no request id. It is skipped when the
    // thread names the request, since that reply may still lack other fields, and when the turn
    // has no text, since an empty string would match any other empty reply.
    return Boolean(replyTo(thread, requestId)) || !content || !texts.has(content);
  });
}

/** What a turn of the host says about its reply. */
function replyFieldsOf(thread: Messages, turn: ChatSnapshotTurn): Partial<ChatMessageRecord> {
  const { requestId, providerId, modelId, content, segments, steps, startedAt } = turn;
  const isLive = isChatTurnLive(turn);
  // A turn that worked on a step of a plan is tied to that step, and then brings no plan of its
  // own.
  const planStep = findPlanStepByRequest(thread, requestId);
  const error = turn.errorKind === 'cancelled' ? undefined : turn.error;
  // While the turn runs, error is written even when it is undefined, so that spreading these
  // fields clears a failure noted earlier. For an ended turn the key is left out when there is no
  // error.
  return {
    ...{ content, segments, requestId, providerId, modelId, mode: turn.permissionMode },
    ...(planStep && { planStep }),
    // A page that had lost the host has noted that as a failure.
    ...((error || isLive) && { error, errorKind: turn.errorKind }),
    trace: { startedAt, steps, ...(!isLive && { endedAt: turn.settledAt }) },
    ...(!planStep && planOf(turn, isLive)),
  };
}

function planOf(turn: ChatSnapshotTurn, isLive: boolean): Partial<ChatMessageRecord> {
  // A plan read from the finished turn goes before the list of tasks the agent reported. While the
  // turn runs, its text isn't read for a plan.
  const written = isLive ? {} : planFieldsFor(turn);
  if (written.plan) return written;
  if (!turn.plan?.length) return {};
  // In plan mode the list waits for the user as a pending plan. In other modes it just mirrors the
  // agent's work: observing while the turn runs, completed afterwards.
  if (turn.permissionMode === 'plan') return { plan: turn.plan, planState: 'pending' };
  return { plan: turn.plan, planState: isLive ? 'observing' : 'completed' };
}

/** The reply with what another source knows more. The same one when that is nothing. */
export function completeReply(
  reply: ChatMessageRecord,
  source: Partial<ChatMessageRecord>,
): ChatMessageRecord {
  const { content = '', segments, trace, proposal, requestedAction, changed, plan } = source;
  // Text is replaced when the new one continues the old one. "Hi" becomes "Hi there", but "Ho"
  // stays, because "Hi there" does not start with it.
  const isLonger = content.length > reply.content.length && content.startsWith(reply.content);
  // Segments belong to one exact text, so they are taken over either together with the longer text
  // or when both texts are equal.
  const lacksSegments = !reply.segments?.length && content === reply.content;
  // A trace that has ended replaces one that has not. If the newer trace lists no steps, the merge
  // below keeps the steps of the old one.
  const isTraceNewer = trace && (!reply.trace || (!reply.trace.endedAt && trace.endedAt));
  // After a change was applied or approved, a proposal or requested action from the source must
  // not come back as if it were still open.
  const isUndecided = !reply.appliedChange && !reply.approved;
  const missing: Partial<ChatMessageRecord> = {
    ...(isLonger && { content }),
    ...(segments?.length && (isLonger || lacksSegments) && { segments }),
    ...(isTraceNewer && {
      trace: { ...trace, steps: trace.steps.length > 0 ? trace.steps : (reply.trace?.steps ?? []) },
    }),
    ...(proposal && !reply.proposal && isUndecided && { proposal }),
    ...(requestedAction && !reply.requestedAction && isUndecided && { requestedAction }),
    ...(changed?.length && !reply.changed?.length && pick(source, 'changed', 'changedPatch')),
    ...(source.error && !reply.error && pick(source, 'error', 'errorKind')),
    ...(plan?.length &&
      !(reply.plan?.length || reply.planStep) &&
      pick(source, 'plan', 'planState', 'planOverflow')),
  };
  // Tests for undefined and not for falsy values, so a 0 or an empty string in the reply counts as
  // known and stays.
  for (const name of PLAIN_FIELDS)
    if (reply[name] === undefined && source[name] !== undefined)
      Object.assign(missing, pick(source, name));
  // Callers compare the result with the reply by identity, so a copy may be made only when
  // something was missing.
  return Object.keys(missing).length > 0 ? { ...reply, ...missing } : reply;
}
const PLAIN_FIELDS = [
  ...(['requestId', 'providerId', 'modelId', 'usage', 'promptChars'] as const),
  ...(['checkpoint', 'worktreePath'] as const),
];
/**
 * Copies a name even when its value is undefined. Fields that belong together, such as plan and
 * planState, thus move as one and no old partner is left behind.
 */
const pick = <Name extends keyof ChatMessageRecord>(
  source: Partial<ChatMessageRecord>,
  ...names: readonly Name[]
) => Object.fromEntries(names.map((name) => [name, source[name]]));

/** The reply to a running turn, as the host has it now. */
function takeLive(reply: ChatMessageRecord, fields: Partial<ChatMessageRecord>): ChatMessageRecord {
  const { plan, planState } = reply;
  // A plan that has gone beyond observing, for example to paused, carries the user's progress, so
  // the host's list must not overwrite it.
  const ownPlan = planState && planState !== 'observing' ? { plan, planState } : {};
  return { ...reply, ...fields, ...ownPlan, planStep: reply.planStep ?? fields.planStep };
}

/** The thread with the turns of the host. Replies that are new to it come last. */
export function withSnapshotTurns(thread: Messages, turns: readonly ChatSnapshotTurn[]): Messages {
  const messages = [...thread];
  for (const turn of turns) {
    const { requestId: id, startedAt: createdAt } = turn;
    // Reads the thread as it was passed in, not the copy being filled, so replies added in this
    // loop don't influence later turns.
    const fields = replyFieldsOf(thread, turn);
    const known = replyTo(thread, id);
    // A new reply takes the request id as its message id. The empty content is a default that the
    // fields after it replace.
    if (!known) messages.push({ id, role: 'assistant', createdAt, content: '', ...fields });
    else
      messages[messages.indexOf(known)] = (isChatTurnLive(turn) ? takeLive : completeReply)(
        known,
        fields,
      );
  }
  return messages;
}

/** What the journal has of an ended turn. */
export function journalFields(entry: ChatJournalEntry): Partial<ChatMessageRecord> {
  // Empty values are left out, so completeReply doesn't see them as knowledge. A cancelled turn
  // passes on no error.
  const { content, proposal, changed, changedPatch, usage, promptChars, segments, trace } = entry;
  const { requestedAction, checkpoint, worktreePath, error, errorKind } = entry;
  const { providerId, modelId } = entry;
  return {
    ...(providerId && { providerId }),
    ...(modelId && { modelId }),
    ...(content.trim() && { content }),
    ...(proposal && { proposal }),
    ...(changed?.length && { changed }),
    ...(changedPatch && { changedPatch }),
    ...(requestedAction && { requestedAction }),
    ...(checkpoint && { checkpoint }),
    ...(worktreePath && { worktreePath }),
    ...(usage && { usage }),
    ...(promptChars && { promptChars }),
    ...(segments?.length && { segments }),
    ...(trace && { trace }),
    ...(error && errorKind !== 'cancelled' && { error, errorKind }),
  };
}

/** The user would see something of it. */
export const hasSomethingToShow = (entry: ChatJournalEntry): boolean =>
  Boolean(
    entry.content.trim() ||
      entry.proposal ||
      entry.requestedAction ||
      entry.error ||
      entry.changed?.length,
  );

/** Whether the thread lacks something of an ended turn. */
export function isUnadopted(thread: Messages, entry: ChatJournalEntry): boolean {
  // Without a reply, the entry counts when it has something visible. With one, a trial merge
  // decides: a new object means that the entry knew more.
  const reply = replyTo(thread, entry.requestId);
  if (!reply) return hasSomethingToShow(entry);
  return completeReply(reply, journalFields(entry)) !== reply;
}

/** The thread, with what the stored one has more: whole replies, and what single replies lack. */
export function adoptReplies(thread: Messages, stored: Messages): Messages {
  // Stored messages without a request id can't be matched and are skipped. If two share an id, the
  // later one wins.
  const byRequest = new Map(
    stored.flatMap((message) => (message.requestId ? [[message.requestId, message] as const] : [])),
  );
  const known = new Set(thread.map(({ requestId }) => requestId));
  const filled = thread.map((reply) => {
    const source = reply.requestId ? byRequest.get(reply.requestId) : undefined;
    return source ? completeReply(reply, source) : reply;
  });
  const added = [...byRequest.values()].filter(({ requestId }) => !known.has(requestId));
  // Returning the same array tells the caller that nothing changed.
  if (added.length === 0 && filled.every((reply, index) => reply === thread[index])) return thread;
  // The sort is stable, so at equal times the thread's own messages stay ahead of the added ones.
  return [...filled, ...added].toSorted((one, other) => one.createdAt - other.createdAt);
}
