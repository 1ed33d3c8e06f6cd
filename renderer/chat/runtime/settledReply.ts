import type {
  ChatTurnMode,
  ChatTurnResult,
  RequestedAction,
  TraceActivityStep,
} from '@brenvik/shared-types';
import { counted } from '../../app/format';
import { chatErrorText } from '../chatErrors';
import type { ActionEvent, ChatMessageRecord } from '../chatMessage';
import type { ChatTurnOutcome } from './chatRuntime';
import { planFieldsFor } from './planReader';

interface TurnEnd {
  readonly result: ChatTurnResult;
  readonly mode: ChatTurnMode;
  readonly isStopped: boolean;
  readonly startedAt: number;
  readonly steps: readonly TraceActivityStep[];
  /** What the result leaves out is the chat's own. */
  readonly chat: {
    readonly cwd: string;
    readonly providerId: string;
    readonly modelId: string;
  };
}

/** The steps as they are stored. File changes are shown from the patch. */
const traceOf = (startedAt: number, steps: readonly TraceActivityStep[]) => ({
  startedAt,
  endedAt: Date.now(),
  steps: steps.map(({ edit: _edit, ...step }) => step),
});

export function actionDetail({ kind, mode, targetPath, lineNumber }: RequestedAction): string {
  if (kind === 'file-write') return `Write ${targetPath}`;
  return mode === 'line' ? `Remove line ${lineNumber} from ${targetPath}` : `Delete ${targetPath}`;
}

function emptyReplyText(steps: readonly TraceActivityStep[]): string {
  const calls = steps.filter(({ tool }) => tool !== 'Thinking').length;
  return calls > 0
    ? `The model stopped without a reply after ${counted(calls, 'tool call')}. See what it ran above, or ask it to continue.`
    : 'The model returned an empty response.';
}

export function stoppedReply(reply: ChatMessageRecord): ChatMessageRecord {
  const error = reply.content.trim() ? reply.error : 'Stopped.';
  return { ...reply, errorKind: 'cancelled', error };
}

/** The reply when its turn has ended, and how the turn counts. */
export function settledReply(
  reply: ChatMessageRecord,
  { result, mode, isStopped, startedAt, steps, chat }: TurnEnd,
): { readonly reply: ChatMessageRecord; readonly outcome: ChatTurnOutcome } {
  const { proposal, changed, changedPatch, checkpoint, requestedAction } = result;
  const common = {
    ...reply,
    ...{ trace: traceOf(startedAt, steps), proposal, changed, changedPatch, checkpoint },
    worktreePath: result.worktreePath ?? chat.cwd,
  };
  if (isStopped) return { reply: stoppedReply(common), outcome: 'cancelled' };
  if (!result.success) {
    const { errorKind, error } = result;
    const kind = typeof errorKind === 'string' ? errorKind : 'unknown';
    return {
      reply: { ...common, errorKind: kind, error: chatErrorText(kind, error) },
      outcome: 'failed',
    };
  }

  const content = result.content || reply.content;
  const hasResult = content.trim() || proposal || changed?.length || requestedAction;
  if (!hasResult) return { reply: { ...common, error: emptyReplyText(steps) }, outcome: 'failed' };

  const plan = planFieldsFor({ content, mode });
  const hasSteps = Boolean(plan.plan?.length || reply.plan?.length);
  return {
    reply: {
      ...common,
      content,
      segments: content === reply.content ? reply.segments : undefined,
      ...plan,
      ...(mode === 'plan' && hasSteps && { planState: 'pending' }),
      requestedAction,
      providerId: result.providerId ?? chat.providerId,
      modelId: result.modelId ?? chat.modelId,
      usage: result.usage,
      promptChars: result.promptChars,
      actionEvent:
        actionEventOf(requestedAction, content, mode === 'plan' && !hasSteps) ?? reply.actionEvent,
    },
    outcome: proposal || requestedAction ? 'awaiting-approval' : 'completed',
  };
}

function actionEventOf(
  action: RequestedAction | undefined,
  content: string,
  lacksPlan: boolean,
): ActionEvent | undefined {
  if (action)
    return { status: 'proposed', summary: action.summary || content, detail: actionDetail(action) };
  if (!lacksPlan) return undefined;
  return {
    status: 'failed',
    summary: 'No plan was produced',
    detail: 'Ask again, or say more about what to plan.',
  };
}
