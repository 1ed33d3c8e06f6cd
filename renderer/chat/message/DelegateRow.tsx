/*
 * Draws one list row for a step that was handed to another agent, with its kind, its task and how
 * far it has got. The row keeps no state: the step gives the name and the outcome, and the list of
 * the other agent's steps serves for the count. A press passes the call id and a label to
 * openSubagent.
 */
import type { TraceActivityStep } from '@brenvik/shared-types';
import { Icon } from '../../app/controls/Icon';
import { counted } from '../../app/format';
import { openSubagent } from '../../app/windowEvents';
import { subagentLabel } from './subagents';
import { StepMark } from './TraceStep';

interface DelegateRowProps {
  /**
   * The id is required here, because a press must say which run to open.
   */
  step: TraceActivityStep & { readonly callId: string };
  /** What the other agent did. */
  steps: readonly TraceActivityStep[];
}

/** Work that the agent gave to another one. It opens in the side panel. */
export function DelegateRow({ step, steps }: DelegateRowProps) {
  const { callId, agentKind, detail, done, isError } = step;
  const kind = agentKind?.trim() || 'agent';
  // A blank task falls back to the kind, so the row and the panel label still have words.
  const label = detail?.trim() || kind;
  // Thoughts do not count: two 'Thinking' entries and one other tool give 1. At 0 a running row
  // says 'started working' instead of a number.
  const taken = steps.filter(({ tool }) => tool !== 'Thinking').length;
  const count = counted(taken, 'step');
  const running = taken > 0 ? count : 'started working';
  return (
    <li>
      <button
        type="button"
        className="step step-delegate"
        title="Open this agent in the side panel"
        onClick={() => openSubagent(callId, subagentLabel({ kind, description: label }))}
      >
        <StepMark isDone={done} />
        <b>{kind}</b>
        <span className="cut">{label}</span>
        <span className="step-verdict" data-tone={isError && 'danger'}>
          {done ? (isError ? 'failed' : `done · ${count}`) : running}
        </span>
        <Icon name="right" />
      </button>
    </li>
  );
}
