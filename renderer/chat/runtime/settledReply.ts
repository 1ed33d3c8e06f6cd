/*
 * Turns the end of a chat turn into the reply that is stored, and says how the turn counts.
 * settledReply joins the streamed turn with the provider's result and then tries the cases in
 * order: stopped, failed, empty, answered. journalReply shapes a journal entry like a result and
 * takes the same path, so both sources give the same kind of reply. outcomeOf goes the other way
 * and reads the outcome back from a settled reply. The functions return new records and leave the
 * ones they are given unchanged.
 */
import {
  type ChatJournalEntry,
  type ChatSnapshotTurn,
  type ChatTrace,
  type ChatTurnMode,
  type ChatTurnResult,
  foldChatTurn,
  type RequestedAction,
  type TraceActivityStep,
} from '@brenvik/shared-types';
import { counted } from '../../app/format';
import { chatErrorText } from '../chatErrors';
import type { ActionEvent, ChatMessageRecord } from '../chatMessage';
import type { ChatTurnOutcome } from './chatRuntime';
import { planFieldsFor } from './planReader';

interface TurnEnd {
  readonly result: ChatTurnResult;
  /** The turn as its events have left it. */
  readonly turn: ChatSnapshotTurn;
  readonly mode: ChatTurnMode;
  readonly isStopped: boolean;
  /** What the result leaves out is the chat's own. */
  readonly chat: {
    readonly cwd: string;
    readonly providerId: string;
    readonly modelId: string;
  };
}

/** The steps as they are stored. File changes are shown from the patch. */
export const traceOf = ({ startedAt, steps }: ChatSnapshotTurn): ChatTrace => ({
  startedAt,
  endedAt: Date.now(),
  steps: steps.map(({ edit: _edit, ...step }) => step),
});

function actionDetail({ kind, mode, targetPath, lineNumber }: RequestedAction): string {
  if (kind === 'file-write') return `Write ${targetPath}`;
  return mode === 'line' ? `Remove line ${lineNumber} from ${targetPath}` : `Delete ${targetPath}`;
}

function emptyReplyText(steps: readonly TraceActivityStep[]): string {
  // Thinking steps are no tool calls. Two of them and one other step count as 1.
  const calls = steps.filter(({ tool }) => tool !== 'Thinking').length;
  return calls > 0
    ? `The model stopped without a reply after ${counted(calls, 'tool call')}. See what it ran above, or ask it to continue.`
    : 'The model returned an empty response.';
}

/**
 * Text that had already arrived is kept, and then no error is shown. A reply with nothing but
 * white space says "Stopped." instead. Applying this twice gives the same reply, which matters
 * because a stop marks the reply at once and the settling marks it again.
 */
export function stoppedReply(reply: ChatMessageRecord): ChatMessageRecord {
  const error = reply.content.trim() ? undefined : 'Stopped.';
  return { ...reply, errorKind: 'cancelled', error };
}

/** After a stop, the page hears no more events. The result still has the last words. */
function wholeText({ turn, result }: TurnEnd): Pick<ChatMessageRecord, 'content' | 'segments'> {
  // Only a result that continues the streamed text adds to it. With "Hel" streamed and "Hello" as
  // the result, the missing "lo" is folded in as one more text event. If the two are equal or
  // differ earlier on, the streamed turn stays as it is.
  const isMore = result.content.startsWith(turn.content) && result.content !== turn.content;
  const text = result.content.slice(turn.content.length);
  const { content, segments } = isMore ? foldChatTurn(turn, { kind: 'text', text }) : turn;
  return { content, segments: content ? segments : undefined };
}

/** The reply when its turn has ended, and how the turn counts. */
export function settledReply(
  reply: ChatMessageRecord,
  end: TurnEnd,
): { readonly reply: ChatMessageRecord; readonly outcome: ChatTurnOutcome } {
  const { result, turn, mode, isStopped, chat } = end;
  const { proposal, changed, changedPatch, checkpoint, requestedAction } = result;
  const streamed = wholeText(end);
  const common: ChatMessageRecord = {
    ...{ ...reply, ...streamed, proposal, changed, changedPatch, checkpoint },
    trace: traceOf(turn),
    worktreePath: result.worktreePath ?? chat.cwd,
  };
  // Comes before the check for success, so a stopped turn counts as cancelled even when its result
  // reports an error.
  if (isStopped) return { reply: stoppedReply(common), outcome: 'cancelled' };
  if (!result.success) {
    const { errorKind, error } = result;
    const kind = typeof errorKind === 'string' ? errorKind : 'unknown';
    return {
      reply: { ...common, errorKind: kind, error: chatErrorText(kind, error) },
      outcome: 'failed',
    };
  }

  // The result's text wins over the streamed one. The segments belong to the streamed text, so
  // they are dropped below when the two differ.
  const content = result.content || streamed.content;
  // White space alone is no answer, nor is an empty list of changes. A proposal or a requested
  // action is enough without text.
  const hasResult = content.trim() || proposal || changed?.length || requestedAction;
  if (!hasResult)
    return { reply: { ...common, error: emptyReplyText(turn.steps) }, outcome: 'failed' };

  const plan = planFieldsFor({ content, mode });
  // A plan the reply already has counts too, so a plan turn whose final text holds no steps is not
  // reported as lacking one.
  const hasSteps = Boolean(plan.plan?.length || reply.plan?.length);
  const lacksPlan = mode === 'plan' && !hasSteps;
  // A state other than "observing" is kept. Without one, or while observing, the plan becomes
  // pending.
  const isDecided = reply.planState && reply.planState !== 'observing';
  const planState = isDecided ? reply.planState : 'pending';
  return {
    reply: {
      ...common,
      content,
      segments: content === streamed.content ? streamed.segments : undefined,
      ...plan,
      ...(mode === 'plan' && hasSteps && { planState }),
      requestedAction,
      providerId: result.providerId ?? chat.providerId,
      modelId: result.modelId ?? chat.modelId,
      usage: result.usage,
      promptChars: result.promptChars,
      actionEvent: actionEventOf(requestedAction, content, lacksPlan) ?? reply.actionEvent,
    },
    outcome: proposal || requestedAction ? 'awaiting-approval' : 'completed',
  };
}

/** The reply to a turn whose result came to another page, or to none. */
export function journalReply(
  reply: ChatMessageRecord,
  {
    entry,
    turn,
    ...end
  }: Pick<TurnEnd, 'turn' | 'chat' | 'isStopped'> & { entry: ChatJournalEntry },
): ChatMessageRecord {
  // Either side can know of the stop: the caller, or the entry itself.
  const isStopped = end.isStopped || entry.errorKind === 'cancelled';
  // The entry has no flag for success, so an entry without an error counts as one.
  const result = { ...entry, sessionId: '', success: !entry.error };
  const mode = entry.permissionMode ?? 'ask-before-change';
  const settled = settledReply(reply, { ...end, result, turn, mode, isStopped }).reply;
  // Here the host itself has ended, and says so. The agent's program is not to blame.
  return entry.errorKind === 'killed' ? { ...settled, error: entry.error } : settled;
}

/** How a turn counts whose result came by way of the journal. */
export function outcomeOf(reply: ChatMessageRecord | undefined): ChatTurnOutcome {
  // Has to come before the check for an error, because a stopped reply without text carries one
  // and would count as failed.
  if (reply?.errorKind === 'cancelled') return 'cancelled';
  if (!reply || reply.error) return 'failed';
  return reply.proposal || reply.requestedAction ? 'awaiting-approval' : 'completed';
}

function actionEventOf(
  action: RequestedAction | undefined,
  content: string,
  lacksPlan: boolean,
): ActionEvent | undefined {
  // A requested action goes before a missing plan. With neither, the caller keeps the event the
  // reply already had.
  if (action)
    return { status: 'proposed', summary: action.summary || content, detail: actionDetail(action) };
  if (!lacksPlan) return undefined;
  return {
    status: 'failed',
    summary: 'No plan was produced',
    detail: 'Ask again, or say more about what to plan.',
  };
}
