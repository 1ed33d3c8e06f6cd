/*
 * Derives from a plan's steps and state which step it is at, what can be done with it and the
 * sentence that says so. The phase from planPhase is passed on to planNote, which looks at the
 * finer state just for phases that its first checks leave over.
 */
import type { PlanStep } from '@brenvik/shared-types';
import type { PlanState } from '../chatMessage';

type Steps = readonly PlanStep[];

const isFinished = ({ status }: PlanStep) => status === 'done' || status === 'skipped';
const isTrouble = ({ status }: PlanStep) => status === 'failed' || status === 'blocked';

export const finishedSteps = (steps: Steps) => steps.filter(isFinished).length;

/** The number of the step that the plan is at. */
export function currentStepNumber(steps: Steps, state: PlanState): number {
  if (state === 'completed') return steps.length;
  const active = steps.findIndex(({ status }) => status === 'active');
  // One finished step of three gives 2. The cap keeps a fully finished list at 3 of 3, and an
  // empty one at 0.
  return active >= 0 ? active + 1 : Math.min(finishedSteps(steps) + 1, steps.length);
}

/** What the user can do with the plan now. */
export type PlanPhase = 'reviewing' | 'running' | 'settled' | 'startable' | 'none';

export function planPhase(state: PlanState, isRunning: boolean): PlanPhase {
  // Comes before the running check, because a plan whose change waits for the user may count as
  // running too.
  if (state === 'awaiting-approval') return 'reviewing';
  if (isRunning) return 'running';
  if (state === 'observing' || state === 'completed') return 'settled';
  return state === 'pending' || state === 'paused' || state === 'failed' ? 'startable' : 'none';
}

export function planNote(
  steps: Steps,
  state: PlanState,
  phase: PlanPhase,
  blocker?: string,
): string {
  const note = steps.find(isTrouble)?.note;
  const isBlocked = steps.find(isTrouble)?.status === 'blocked';
  if (phase === 'reviewing') return "Waiting for this step's change to be reviewed below.";
  if (phase === 'running')
    return `Working through the plan — step ${currentStepNumber(steps, state)} of ${steps.length}.`;
  if (phase === 'settled') return "The agent's own task list.";
  // What keeps the plan from running outranks the advice to retry, start or resume.
  if (blocker) return blocker;
  if (state === 'failed') return `A step failed${note ? `: ${note}` : '.'} Retry runs it again.`;
  if (state === 'pending') return 'Nothing runs until you start it.';
  if (isBlocked) return note ? `Blocked: ${note}` : 'Blocked.';
  return 'Paused. Resume continues from the first unfinished step.';
}
