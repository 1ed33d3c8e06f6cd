/*
 * Shows what an agent did during a turn, under a title that tells the time it took. The flat list
 * of steps is split in two: steps without a parent call make up the story, and the others are
 * grouped by the call they belong to. A delegating step joins the two halves, as it has a row in
 * the story and is published with its group for the side panel. Both halves are memoised, so that
 * Story, a memo component, is not drawn again whenever only the elapsed time changes.
 */
import type { TraceActivityStep } from '@brenvik/shared-types';
import { memo, useEffect, useId, useMemo, useState } from 'react';
import { Caret } from '../../app/controls/Icon';
import { IconButton } from '../../app/controls/IconButton';
import { counted, formatDuration } from '../../app/format';
import { Markdown } from '../../app/markdown/Markdown';
import { DelegateRow } from './DelegateRow';
import { publishSubagent } from './subagents';
import { TraceStep } from './TraceStep';
import type { StoryPart } from './turnStory';
import { useElapsed } from './useElapsed';

type Steps = readonly TraceActivityStep[];
/**
 * Both fields are certain to be there once isDelegation has said yes, so callId can be used as a
 * key without another test.
 */
type Delegation = TraceActivityStep & { readonly callId: string; readonly agentKind: string };

interface TurnTraceProps {
  steps: Steps;
  /**
   * May be undefined or empty. The steps then form a single group.
   */
  story: readonly StoryPart[] | undefined;
  startedAt: number | undefined;
  endedAt: number | undefined;
  running: boolean;
  /** The turn has begun its answer. */
  writing: boolean;
  /** It waits for another turn. */
  queuedBehind: boolean;
  /** The last step waits for an answer of the user. */
  asking: boolean;
  worktreePath: string;
  onStop: (() => void) | undefined;
}

/**
 * An agent kind alone is not enough: without a call id there would be nothing to publish the run
 * under, and the step is drawn as an ordinary one.
 */
const isDelegation = (step: TraceActivityStep): step is Delegation =>
  step.agentKind !== undefined && step.callId !== undefined;

/** What an agent did on the way to its answer. It is open while the turn runs. */
export function TurnTrace(props: TurnTraceProps) {
  const { steps, story, startedAt, endedAt, running, asking, worktreePath, onStop } = props;
  const id = useId();
  const [isOpen, setOpen] = useState(running);
  // Remembers the last value of running, so that only a change of it moves the panel: it opens
  // when the turn starts and closes when it ends. In between, a press of the user holds. Setting
  // the state during render avoids painting the old one first.
  const [wasRunning, setWasRunning] = useState(running);
  if (wasRunning !== running) {
    setWasRunning(running);
    setOpen(running);
  }
  const elapsed = useElapsed(startedAt, running);
  // Unknown when either time is missing. An ended turn then gives its number of steps instead of a
  // duration.
  const whole = startedAt === undefined || endedAt === undefined ? undefined : endedAt - startedAt;
  const duration = running ? elapsed : whole;

  const groups = useMemo(() => groupsOf(steps, story), [steps, story]);
  const delegated = useMemo(() => delegatedSteps(steps), [steps]);
  // Publishing reaches outside this component, so it waits for the effect. When the steps change,
  // each delegation is sent again with its current state. An agent that has done nothing yet goes
  // out with an empty list, so its panel has a run to show.
  useEffect(() => {
    for (const step of steps.filter(isDelegation)) {
      const { callId, agentKind: kind, detail = '', done, result, isError } = step;
      publishSubagent({
        ...{ callId, kind, description: detail, running: !done, result, isError },
        steps: delegated.get(callId) ?? [],
      });
    }
  }, [steps, delegated]);

  // An ended turn without steps or text leaves no trace. A running one keeps its header, which
  // then has a plain title instead of a button, as there is nothing to open.
  if (groups.length === 0 && !running) return null;
  const title = (
    <>
      {running && <Busy />}
      {running ? runningTitle(props, duration) : endedTitle(steps, duration)}
    </>
  );
  return (
    <div className="trace">
      <header>
        {groups.length > 0 ? (
          <button
            type="button"
            aria-expanded={isOpen}
            aria-controls={id}
            onClick={() => setOpen(!isOpen)}
          >
            {title}
            <Caret />
          </button>
        ) : (
          <span>{title}</span>
        )}
        {onStop && <IconButton icon="stop" label="Stop this turn" small onClick={onStop} />}
      </header>
      {isOpen && groups.length > 0 && (
        <Story {...{ id, groups, delegated, asking, worktreePath }} />
      )}
    </div>
  );
}

const Busy = () => (
  <span className="pending" aria-hidden>
    <i />
    <i />
    <i />
  </span>
);

/**
 * Waiting for another turn comes first, then work, then writing, then thinking. One step that is
 * not a thought is enough for 'Working', even when the answer has begun. Without a duration the
 * title ends in an ellipsis.
 */
function runningTitle(
  { steps, writing, queuedBehind }: TurnTraceProps,
  duration: number | undefined,
): string {
  const isAtWork = steps.some(({ tool }) => tool !== 'Thinking');
  const now = isAtWork ? 'Working' : writing ? 'Writing' : 'Thinking';
  const title = queuedBehind ? 'Waiting for the other turn' : now;
  return duration === undefined ? `${title}…` : `${title} for ${formatDuration(duration)}`;
}

const endedTitle = (steps: Steps, duration: number | undefined) =>
  duration === undefined ? counted(steps.length, 'step') : `Worked for ${formatDuration(duration)}`;

/** The steps of delegated agents are shown in the side panel. */
function groupsOf(steps: Steps, story: readonly StoryPart[] | undefined): readonly StoryPart[] {
  // Without a story, all steps become one part, so the code below handles a single shape.
  const parts = story?.length ? story : [{ kind: 'steps', steps } as const];
  return parts.flatMap((part): StoryPart[] => {
    if (part.kind === 'text') return [part];
    // A parent call marks a step of another agent. Of A, B with A as its parent, and C, the part
    // keeps A and C. A part left with no steps is dropped, so the last group is one that is really
    // drawn.
    const own = part.steps.filter(({ parentCallId }) => !parentCallId);
    return own.length > 0 ? [{ kind: 'steps', steps: own }] : [];
  });
}

/** By the call that started the other agent. */
function delegatedSteps(steps: Steps): ReadonlyMap<string, Steps> {
  // Each group keeps the order of the list: x under call 1, y under call 2 and z under call 1 give
  // x, z for 1 and y for 2. The arrays are new, so pushing to them does not touch the steps that
  // came in.
  const byCall = new Map<string, TraceActivityStep[]>();
  for (const step of steps) {
    // Steps of the agent itself are left out here, as groupsOf shows them.
    if (!step.parentCallId) continue;
    const known = byCall.get(step.parentCallId);
    if (known) known.push(step);
    else byCall.set(step.parentCallId, [step]);
  }
  return byCall;
}

interface StoryProps {
  id: string;
  asking: boolean;
  groups: readonly StoryPart[];
  delegated: ReadonlyMap<string, Steps>;
  worktreePath: string;
}

const Story = memo(({ id, groups, delegated, asking, worktreePath }: StoryProps) => (
  <ul id={id}>
    {groups.map((part, index) => {
      if (part.kind === 'text')
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a story only grows at its end
          <li key={index} className="trace-note">
            <Markdown content={part.text} root={worktreePath} />
          </li>
        );
      // Only the last step of the last group can be the latest or the one that asks. When the
      // story ends in text, no step is the latest, and a finished edit that the user has not
      // toggled closes.
      const last = index === groups.length - 1 ? part.steps.at(-1) : undefined;
      return part.steps.map((step) =>
        isDelegation(step) ? (
          <DelegateRow key={step.id} step={step} steps={delegated.get(step.callId) ?? []} />
        ) : (
          <TraceStep
            key={step.id}
            step={step}
            latest={step === last}
            asking={asking && step === last}
            worktreePath={worktreePath}
          />
        ),
      );
    })}
  </ul>
));
