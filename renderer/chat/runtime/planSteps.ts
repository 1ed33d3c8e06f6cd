/*
 * Finds plans in a chat thread and tells which one is shown, can run or waits for the user. A plan
 * lives in the message that proposed it, with a state for the whole and a status for each step.
 * Searches by state take the newest message that fits. `syncPlanSteps` brings active steps up to
 * date from the replies that share their request id. Nothing here changes the thread; new steps
 * are returned to the caller.
 */
import type { ChatPermissionMode, PlanStep } from '@brenvik/shared-types';
import type { ChatMessageRecord, PlanState } from '../chatMessage';
import { isFinished, stepStateFromReply } from './planProtocol';

type Messages = readonly ChatMessageRecord[];
interface PlanMessage extends ChatMessageRecord {
  readonly plan: readonly PlanStep[];
  readonly planState: PlanState;
}

/**
 * An empty plan does not count, so whoever gets a `PlanMessage` can rely on at least one step.
 */
const isPlanMessage = (message: ChatMessageRecord): message is PlanMessage =>
  Boolean(message.plan?.length && message.planState);

/** In these states, the plan still needs the user or the runtime. */
const OPEN_STATES: readonly PlanState[] = [
  'pending',
  'running',
  'awaiting-approval',
  'paused',
  'failed',
];
/**
 * The open states without 'running' and 'awaiting-approval', in which the plan is already under
 * way.
 */
const RUNNABLE_STATES: readonly PlanState[] = ['pending', 'paused', 'failed'];
const newestPlan = (thread: Messages, isWanted: (state: PlanState) => boolean) =>
  thread.findLast(
    (message): message is PlanMessage => isPlanMessage(message) && isWanted(message.planState),
  );

/** The plan that the thread's card shows, as long as `canRunPlan` says so. */
export const findActivePlanMessage = (thread: Messages): PlanMessage | undefined =>
  newestPlan(thread, (state) => OPEN_STATES.includes(state)) ??
  newestPlan(thread, (state) => state !== 'discarded');

/** A completed plan is over when the user has sent another message. */
export function canRunPlan(thread: Messages, planId: string): boolean {
  const index = thread.findIndex(({ id }) => id === planId);
  const state = thread[index]?.planState;
  // The index has to be checked as well: for an unknown id the state is undefined, which is
  // neither discarded nor completed and would pass as runnable.
  if (index < 0 || state === 'discarded') return false;
  return (
    state !== 'completed' ||
    !thread.slice(index + 1).some(({ role, hidden }) => role === 'user' && !hidden)
  );
}

export const findRunnablePlan = (thread: Messages) =>
  newestPlan(thread, (state) => RUNNABLE_STATES.includes(state));

/**
 * `from` and the result are both positions in the whole list. The result is -1 when no unfinished
 * step is left.
 */
export const firstOpenStep = (steps: readonly PlanStep[], from = 0) =>
  steps.findIndex((step, index) => index >= from && !isFinished(step));

/** The step whose change waits for the user. */
export function findAwaitingPlanStep(
  thread: Messages,
): { readonly message: PlanMessage; readonly index: number } | undefined {
  const message = newestPlan(thread, (state) => state === 'awaiting-approval');
  if (!message) return undefined;
  const active = message.plan.findIndex(({ status }) => status === 'active');
  // If no step is marked active, the first unfinished one is taken; the index is -1 when there is
  // none either.
  return { message, index: active >= 0 ? active : firstOpenStep(message.plan) };
}

export function findPlanStepByRequest(thread: Messages, requestId: string) {
  for (const { id: planId, plan = [] } of thread) {
    const index = plan.findIndex((step) => step.requestId === requestId);
    if (index >= 0) return { planId, index };
  }
  return undefined;
}

/** Steps that were being worked on, as their replies left them. The same list when nothing has changed. */
export function syncPlanSteps(
  steps: readonly PlanStep[],
  thread: Messages,
  liveRequests: ReadonlySet<string>,
): readonly PlanStep[] {
  const synced = steps.map((step) => {
    if (step.status !== 'active') return step;
    const { requestId } = step;
    // An active step without a request id has no reply to look for and goes back to 'pending'.
    const reply = requestId
      ? thread.find((message) => message.role === 'assistant' && message.requestId === requestId)
      : undefined;
    const { status, note } = stepStateFromReply(
      reply,
      requestId !== undefined && liveRequests.has(requestId),
    );
    if (status === step.status) return step;
    // A reply's result replaces the old note, even when it brings none. A step that returns to
    // 'pending' keeps the note it had.
    return reply && status !== 'pending' ? { ...step, status, note } : { ...step, status };
  });
  // Unchanged steps are passed on as the same objects, so comparing by identity is enough to see
  // whether anything changed.
  return synced.some((step, index) => step !== steps[index]) ? synced : steps;
}

/** Why no plan can start now. */
export function planBlockedReason({
  permissionMode,
  pendingChange,
  busy,
}: {
  readonly permissionMode: ChatPermissionMode;
  readonly pendingChange: boolean;
  readonly busy: boolean;
}): string | undefined {
  // The first reason that applies is given. The mode comes first because neither deciding on the
  // change nor waiting for the turn would lift it.
  if (permissionMode === 'suggestion-only')
    return 'Suggestion only cannot change files. Switch to Ask first or Allow session to run the plan.';
  if (pendingChange) return 'Review the change waiting above first — keep it or put it back.';
  return busy ? 'Wait for the running turn to finish.' : undefined;
}
