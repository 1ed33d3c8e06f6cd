/*
 * Runs an approved plan by sending one chat turn per open step and writing the outcome back into
 * the message that holds the plan. A single run variable is shared by all the methods, and its
 * identity tells a waiting loop whether it may still write. When a change needs the user, the loop
 * returns but the run stays. The decision then comes in through afterKeep or afterPutBack, which
 * settle the step and may hand back a function that goes on with the next one. After a reload
 * there is no run, so the waiting step is found from the messages.
 */
import type { PlanStep } from '@brenvik/shared-types';
import type { ChatMessageRecord, PlanState } from '../chatMessage';
import type { ChatContext } from './chatContext';
import type { ChatTurnOutcome } from './chatRuntime';
import type { Decision, Decisions } from './decideChanges';
import { pendingMessage } from './pendingChanges';
import {
  CHANGE_DECLINED_TEXT,
  NO_STATUS_LINE_TEXT,
  parseStepStatus,
  planStepPrompt,
  replanPrompt,
} from './planProtocol';
import { PLAN_STEP_LIMIT } from './planReader';
import {
  findActivePlanMessage,
  findAwaitingPlanStep,
  findPlanStepByRequest,
  findRunnablePlan,
  firstOpenStep,
  planBlockedReason,
  syncPlanSteps,
} from './planSteps';
import type { TurnMessage } from './sendTurn';

/** One pass through a plan. A run that was replaced or stopped writes nothing more. */
interface PlanRun {
  readonly planId: string;
  /**
   * Proposals are kept without asking. Requested actions still wait for the user.
   */
  readonly keepAll: boolean;
  index: number;
  /**
   * Unset until the step's turn has started, and cleared before the next step is sent.
   */
  requestId?: string;
}

interface PlanTools {
  readonly send: (message: TurnMessage) => Promise<ChatTurnOutcome>;
  readonly stop: (requestId: string) => void;
  readonly keep: Decisions['keep'];
}

/**
 * A plan that is running, awaiting approval or discarded can't be edited.
 */
const editable: readonly PlanState[] = ['pending', 'paused', 'failed', 'observing', 'completed'];

export function runPlans({ thread, setup }: ChatContext, { send, stop, keep }: PlanTools) {
  let run: PlanRun | undefined;

  // Keep all writes to run in here, so that the planRunning flag of the thread can't drift from
  // it.
  function setRun(next: PlanRun | undefined): void {
    run = next;
    thread.setFlags({ planRunning: next !== undefined });
  }
  const planOf = (planId: string) => thread.messages.find(({ id }) => id === planId);
  const setPlan = (planId: string, changes: Partial<ChatMessageRecord>) =>
    thread.changeMessage(planId, (message) => ({ ...message, ...changes }));
  function setStep(planId: string, index: number, changes: Partial<PlanStep>): void {
    thread.changeMessage(planId, (message) => {
      const step = message.plan?.[index];
      // Returning the same message when the step does not exist also keeps with() from throwing on
      // an index out of range.
      if (!message.plan || !step) return message;
      return { ...message, plan: message.plan.with(index, { ...step, ...changes }) };
    });
  }
  function finish(current: PlanRun, planState: PlanState): void {
    setPlan(current.planId, { planState });
    // The plan's state is written in any case, but the run is cleared only if it is still this
    // one, so a newer run survives.
    if (run === current) setRun(undefined);
  }

  /** Works through the open steps, until one of them needs the user. */
  async function work(current: PlanRun, from: number): Promise<void> {
    const { planId } = current;
    // Reads the plan from the thread each time, so steps settled in the meantime are respected. A
    // negative index means that no open step is left.
    const next = (after: number) => firstOpenStep(planOf(planId)?.plan ?? [], after);
    for (let index = next(from); index >= 0; index = next(index + 1)) {
      // Read before each step, because the user may change mode or provider while a turn runs.
      const { permissionMode, providerId } = setup();
      if (permissionMode === 'suggestion-only') return finish(current, 'paused');
      current.index = index;
      current.requestId = undefined;
      // Clears what an earlier attempt left behind, so its note and request id aren't taken for
      // those of the new turn.
      setStep(planId, index, { status: 'active', requestId: undefined, note: undefined });
      setPlan(planId, { planState: 'running' });
      const outcome = await send({
        text: planStepPrompt(planOf(planId)?.plan ?? [], index, providerId),
        ...{ mode: permissionMode, hidden: true, planStep: { planId, index } },
        onStart(requestId) {
          // The id is needed on both sides: the run uses it to cancel the turn and match the
          // reply, the step to recognise its own reply after the run is gone.
          current.requestId = requestId;
          setStep(planId, index, { requestId });
        },
      });
      // During the wait the run may have been stopped, discarded or replaced. Whoever did that has
      // already set the plan's state, so this loop must leave without writing.
      if (run !== current) return;
      const reply = thread.messages.findLast(({ requestId }) => requestId === current.requestId);
      if (outcome === 'awaiting-approval') {
        setPlan(planId, { planState: 'awaiting-approval' });
        // Leaves without finish, so the run stays set and a new start is refused. settleStep picks
        // it up when the user decides.
        if (!current.keepAll || !reply?.proposal || reply.requestedAction) return;
        const kept = await keep(undefined, reply.id);
        // If the change could not be kept, the plan goes on awaiting approval and the user can
        // decide by hand.
        if (run !== current || !kept?.success) return;
        setStep(planId, index, { status: 'done', note: parseStepStatus(reply.content).note });
        continue;
      }
      const end = stepEnd(outcome, reply?.content ?? '');
      setStep(planId, index, end.step);
      if (end.planState) return finish(current, end.planState);
    }
    finish(current, 'completed');
  }

  async function start({ keepAll = false } = {}): Promise<void> {
    const { permissionMode } = setup();
    const pendingChange = pendingMessage(thread.messages) !== undefined;
    // Also covers a second click: setRun below comes before the first await, so the second call
    // already finds a run.
    if (run || planBlockedReason({ permissionMode, pendingChange, busy: thread.isBusy })) return;
    const message = findRunnablePlan(thread.messages);
    if (!message) return;
    const synced = syncPlanSteps(message.plan, thread.messages, new Set(thread.live.keys()));
    // A step still active after the sync has no run working on it here, so it becomes pending and
    // is sent again.
    const plan = synced.map((step) =>
      step.status === 'active' ? { ...step, status: 'pending' as const } : step,
    );
    const index = firstOpenStep(plan);
    if (index < 0) return setPlan(message.id, { plan, planState: 'completed' });
    // keepAll is stored in the message too, because runOf needs it when the run itself was lost.
    // False is stored as undefined.
    setPlan(message.id, { plan, planState: 'running', planKeepAll: keepAll || undefined });
    const current = { planId: message.id, keepAll, index };
    setRun(current);
    await work(current, index);
  }

  /** The run or the waiting plan to whose step the message replies. */
  function runOf(message: ChatMessageRecord): PlanRun | undefined {
    const waiting = findAwaitingPlanStep(thread.messages);
    const current: PlanRun | undefined =
      run ??
      (waiting && {
        ...{ planId: waiting.message.id, index: waiting.index },
        ...{ keepAll: waiting.message.planKeepAll ?? false, requestId: undefined },
      });
    if (!current) return undefined;
    const { planStep, requestId } = message;
    // Index and plan both have to fit, so a decision about an older step doesn't move the plan on.
    const belongs = planStep
      ? planStep.planId === current.planId && planStep.index === current.index
      : requestId !== undefined && requestId === current.requestId;
    return belongs ? current : undefined;
  }

  /** Takes over what the user has decided about a step's change. The answer goes on with the plan. */
  function settleStep(message: ChatMessageRecord, end: Partial<PlanStep>, planState: PlanState) {
    const current = runOf(message);
    if (current) {
      setStep(current.planId, current.index, end);
      if (end.status !== 'done') {
        finish(current, planState);
        return undefined;
      }
      // Needed for a run rebuilt from the messages: work compares run with this very object after
      // each turn and would otherwise leave at once.
      setRun(current);
      setPlan(current.planId, { planState: 'running' });
      // The work doesn't start here. The caller gets a function and decides when the next step
      // begins.
      return () => work(current, current.index + 1);
    }
    const { requestId } = message;
    const step =
      message.planStep ??
      (requestId ? findPlanStepByRequest(thread.messages, requestId) : undefined);
    const plan = step && planOf(step.planId);
    const known = step && plan?.plan?.[step.index];
    // The step was sent again under another request id, so this message belongs to an earlier
    // attempt and must not settle it.
    const isOther = known?.requestId && requestId && known.requestId !== requestId;
    if (!step || known?.status !== 'active' || isOther || run?.planId === step.planId) return;
    setStep(step.planId, step.index, end);
    // No run goes on from here, so the plan pauses and the user has to start the remaining steps.
    if (plan?.planState === 'awaiting-approval') setPlan(step.planId, { planState: 'paused' });
    return undefined;
  }

  function stopRun(): void {
    // Read before setRun clears the run. Clearing comes before the cancelling, so the loop finds
    // itself replaced when its turn ends.
    const requestId = run?.requestId;
    setRun(undefined);
    if (requestId && thread.live.has(requestId)) stop(requestId);
  }

  return {
    start,
    /** Goes on with the plan when the decided change belonged to one of its steps. */
    afterKeep({ target, success, isAction }: Decision) {
      if (success) {
        // The user's consent makes the step done whatever status the reply gave. Only the note is
        // taken from its text.
        const { note } = parseStepStatus(target.content);
        return settleStep(target, { status: 'done', note }, 'running');
      }
      // A patch that did not apply still waits for the user.
      if (!isAction) return undefined;
      const note = 'The change did not apply.';
      return settleStep(target, { status: 'failed', note }, 'failed');
    },
    afterPutBack({ target }: Decision): void {
      settleStep(target, { status: 'failed', note: CHANGE_DECLINED_TEXT }, 'paused');
    },
    stop(): void {
      // Has to be found before stopRun drops the run. Without a run, a plan that waits for
      // approval can still be paused.
      const planId = run?.planId ?? findAwaitingPlanStep(thread.messages)?.message.id;
      stopRun();
      if (planId) setPlan(planId, { planState: 'paused' });
    },
    discard(): void {
      const plan = run ? planOf(run.planId) : findActivePlanMessage(thread.messages);
      stopRun();
      // A completed plan keeps its state, as there is nothing left to discard.
      if (plan?.plan?.length && plan.planState !== 'completed')
        setPlan(plan.id, { planState: 'discarded' });
    },
    edit(messageId: string, steps: readonly PlanStep[]): void {
      const state = planOf(messageId)?.planState;
      if (run?.planId === messageId || !state || !editable.includes(state)) return;
      // Titles are trimmed before the blank ones are dropped, and the limit counts what remains: "
      // Dig " stays as "Dig", " " goes.
      const plan = steps
        .map((step) => ({ ...step, title: step.title.trim() }))
        .filter(({ title }) => title)
        .slice(0, PLAN_STEP_LIMIT);
      if (plan.length === 0) return;
      const wasOver = state === 'observing' || state === 'completed';
      // A plan that was over becomes paused when the edit leaves an open step, so it can be run.
      // Otherwise the state stays as it was.
      const planState = wasOver && firstOpenStep(plan) >= 0 ? 'paused' : state;
      setPlan(messageId, { plan, planState });
    },
    async replanRest(): Promise<void> {
      const old = findRunnablePlan(thread.messages);
      if (run || thread.isBusy || !old) return;
      const outcome = await send({ text: replanPrompt(old.plan), mode: 'plan' });
      const latest = thread.messages.findLast(
        ({ plan, planState }) => plan?.length && planState === 'pending',
      );
      // The old plan may itself be the newest pending one when the answer brought no plan.
      // Comparing the ids keeps it from being discarded then.
      if (outcome === 'completed' && latest && latest.id !== old.id)
        setPlan(old.id, { planState: 'discarded' });
    },
    /** A run must not go on unseen. The turn of its step does. */
    leave(): void {
      // Unlike stop, this doesn't cancel the turn. A plan awaiting approval keeps that state, so
      // the decision can still be made later.
      const plan = run && planOf(run.planId);
      setRun(undefined);
      if (plan?.planState === 'running') setPlan(plan.id, { planState: 'paused' });
    },
  };
}

/** What a step's turn means for the step, and for the plan when it stops there. */
function stepEnd(
  outcome: ChatTurnOutcome,
  reply: string,
): { readonly step: Partial<PlanStep>; readonly planState?: PlanState } {
  // A cancelled step goes back to pending and is sent again on the next start.
  if (outcome === 'cancelled') return { step: { status: 'pending' }, planState: 'paused' };
  if (outcome === 'failed')
    return { step: { status: 'failed', note: "The step's turn failed." }, planState: 'failed' };
  if (outcome !== 'completed')
    return { step: { status: 'failed', note: 'The step could not be sent.' }, planState: 'failed' };
  const { status, note } = parseStepStatus(reply);
  // Without a status line nothing proves that the step was done, so the plan pauses for the user
  // instead of going on.
  if (!status)
    return { step: { status: 'failed', note: NO_STATUS_LINE_TEXT }, planState: 'paused' };
  // An undefined planState lets the run continue. That holds for skipped as well as done, while
  // blocked pauses the plan.
  return { step: { status, note }, planState: status === 'blocked' ? 'paused' : undefined };
}
