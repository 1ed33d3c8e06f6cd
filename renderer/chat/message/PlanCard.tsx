/*
 * Shows a plan as a card that can be collapsed, with a head, the list of steps and a footer of
 * actions. The steps and the state belong to the caller, and an edit or a skipped step goes back
 * as a whole new list through onEdit. The card itself holds only whether the editor is open in
 * place of the list. The phase, worked out from the state and from whether a run is going on,
 * decides which actions the footer offers and whether steps can be skipped.
 */
import type { PlanStep } from '@brenvik/shared-types';
import { useEffect, useRef, useState } from 'react';
import { Button } from '../../app/controls/Button';
import { Counts } from '../../app/controls/Counts';
import { Dot } from '../../app/controls/Dot';
import { Caret, Icon } from '../../app/controls/Icon';
import { Progress } from '../../app/controls/Progress';
import { Spinner } from '../../app/controls/Spinner';
import { counted } from '../../app/format';
import './PlanCard.css';
import { PlanEditor } from './PlanEditor';
import {
  currentStepNumber,
  finishedSteps,
  type PlanPhase,
  planNote,
  planPhase,
} from './planProgress';
import type { PlanCardProps } from './props';

/** The plan of a chat, above the message box. */
export function PlanCard(props: PlanCardProps) {
  const { steps, state, overflow = 0, running, collapsed, onEdit } = props;
  const [isEditing, setEditing] = useState(false);
  // Setting the state during render makes React render again at once, so the editor is not painted
  // over a running plan. The test of isEditing keeps this from looping. Unsaved rows are lost, as
  // they live in the editor.
  if (isEditing && running) setEditing(false);
  // This must stay below the hooks, which have to run on each render, and above the head, which
  // divides by the number of steps.
  if (steps.length === 0) return null;
  // In the phase 'none' the footer is left out, and only 'startable' lets a step be skipped.
  const phase = planPhase(state, running);

  return (
    <section className="card plan" aria-label="Plan">
      <PlanHead {...props} />
      {!collapsed && isEditing && (
        <PlanEditor
          steps={steps}
          onSave={(edited) => {
            onEdit(edited);
            setEditing(false);
          }}
          onCancel={() => setEditing(false)}
        />
      )}
      {!collapsed && !isEditing && (
        <>
          <PlanSteps steps={steps} canSkip={phase === 'startable'} onEdit={onEdit} />
          {overflow > 0 && (
            <p className="plan-overflow">
              The plan had {counted(overflow, 'more step')} than one run takes. Edit the plan or
              re-plan the rest once these are done.
            </p>
          )}
          {phase !== 'none' && (
            <PlanActions {...props} phase={phase} onStartEdit={() => setEditing(true)} />
          )}
        </>
      )}
    </section>
  );
}

/**
 * The whole head is one button. Collapsed, it sums up the current step and the changed files;
 * open, it shows how many steps are finished.
 */
function PlanHead({ steps, state, changes, live, running, collapsed, onToggle }: PlanCardProps) {
  const finished = finishedSteps(steps);
  const { fileCount, added, removed } = changes;
  // Between two steps there may be no active one. The title and the separating dot are then left
  // out.
  const active = steps.find(({ status }) => status === 'active');
  // The tone is seen only when the card is collapsed and nothing runs, since a spinner takes the
  // place of the dot otherwise. States other than 'completed' and 'failed' get the accent.
  const tone = state === 'completed' ? 'success' : state === 'failed' ? 'danger' : 'accent';
  return (
    <header>
      <button type="button" className="plan-head" aria-expanded={!collapsed} onClick={onToggle}>
        {collapsed ? (
          <>
            {running || live ? <Spinner /> : <Dot tone={tone} />}
            <b>
              Step {currentStepNumber(steps, state)} / {steps.length}
            </b>
            <span className="cut">{active?.title}</span>
            <span className="plan-changes">
              {active && '· '}
              {counted(fileCount, 'file')} changed <Counts {...{ added, removed }} />
            </span>
          </>
        ) : (
          <>
            <Caret />
            <b>Plan</b>
            <span className="label">
              {finished}/{steps.length}
            </span>
            <Progress label="Steps finished" value={finished / steps.length} />
          </>
        )}
      </button>
    </header>
  );
}

/**
 * Holds the statuses that StepMark has not dealt with by its early returns. A new status of a step
 * needs either an entry here or a return there.
 */
const MARKS = { failed: '!', blocked: '!', skipped: '–' } as const;

/**
 * The last mark is a bare character, so the role and the label make a screen reader say the status
 * instead of "!" or a dash. A skipped step is no problem and gets no danger tone.
 */
function StepMark({ status }: { status: PlanStep['status'] }) {
  if (status === 'done') return <Icon name="check" label="Done" />;
  if (status === 'active') return <Spinner label="In progress" />;
  if (status === 'pending') return <Dot />;
  return (
    <b role="img" aria-label={status} data-tone={status === 'skipped' ? undefined : 'danger'}>
      {MARKS[status]}
    </b>
  );
}

interface PlanStepsProps {
  steps: readonly PlanStep[];
  canSkip: boolean;
  onEdit: PlanCardProps['onEdit'];
}

function PlanSteps({ steps, canSkip, onEdit }: PlanStepsProps) {
  // The ref sits on the active step alone. Without an active step it is null, and nothing scrolls.
  const active = useRef<HTMLLIElement>(null);
  // The title tells the effect below that the active step has changed. A new list with the same
  // active title does not scroll again, so a reader who has moved elsewhere in the list is left
  // there.
  const title = steps.find(({ status }) => status === 'active')?.title;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new step comes into view
  useEffect(() => {
    // 'nearest' scrolls no further than needed, and not at all when the step is in view already.
    active.current?.scrollIntoView({ block: 'nearest' });
  }, [title]);

  // The caller's list is left alone, because `with` returns a copy: skipping B in A, B, C gives a
  // new list in which only the second entry is replaced. indexOf compares by identity, so it finds
  // the right step even when two have one title. The step must come from this same list, since an
  // index of -1 would replace the last entry.
  const skip = (step: PlanStep) =>
    onEdit(
      steps.with(steps.indexOf(step), { ...step, status: 'skipped', note: 'Skipped by you.' }),
    );
  return (
    <ol className="plan-steps">
      {steps.map((step, index) => {
        // A note is held back while its step is pending.
        const { status, note, detail } = step;
        // Steps that are done, active or skipped already have nothing left to skip.
        const isOpen = status === 'pending' || status === 'failed' || status === 'blocked';
        return (
          <li
            // biome-ignore lint/suspicious/noArrayIndexKey: two steps may have one title
            key={index}
            ref={status === 'active' ? active : undefined}
            data-status={status}
            title={detail}
          >
            <span className="plan-mark">
              <StepMark status={status} />
            </span>
            <div>
              <p>{step.title}</p>
              {note && status !== 'pending' && <p className="plan-note">{note}</p>}
            </div>
            {canSkip && isOpen && (
              <Button small kind="quiet" title="Skip this step" onClick={() => skip(step)}>
                Skip
              </Button>
            )}
          </li>
        );
      })}
    </ol>
  );
}

type PlanActionsProps = PlanCardProps & { phase: PlanPhase; onStartEdit: () => void };

function PlanActions({ phase, onStartEdit, ...props }: PlanActionsProps) {
  // The blocker is a text with two uses: it makes re-planning and both ways to start unavailable,
  // and it is the reason that is shown. Edit and Discard do not depend on it.
  const { steps, state, blocker, onDiscard, onStop, onReplan, onStart, onStartKeepAll } = props;
  // Re-planning the rest is offered only once a step has left 'pending'. Before that there is no
  // finished part to keep.
  const hasStarted = steps.some(({ status }) => status !== 'pending');
  // The cast lets any state be looked up. 'pending' and 'failed' have their own words, and other
  // states fall through to 'Resume plan'.
  const start = { pending: 'Start plan', failed: 'Retry step' }[state as string] ?? 'Resume plan';
  // This button shows in each phase that gets a footer. Only its word changes, once the plan is
  // settled.
  const discard = (
    <Button kind="quiet" onClick={onDiscard}>
      {phase === 'settled' ? 'Dismiss' : 'Discard'}
    </Button>
  );
  return (
    <footer>
      <p title={blocker}>{planNote(steps, state, phase, blocker)}</p>
      <div className="plan-actions">
        {discard}
        {(phase === 'running' || phase === 'reviewing') && <Button onClick={onStop}>Stop</Button>}
        {phase === 'startable' && (
          <>
            <Button kind="quiet" onClick={onStartEdit}>
              Edit
            </Button>
            {hasStarted && (
              <Button
                kind="quiet"
                title="Ask for a new plan for the unfinished steps"
                unavailable={blocker}
                onClick={onReplan}
              >
                Re-plan rest
              </Button>
            )}
            <Button
              title={
                blocker ??
                "Each step's change is kept without asking; commands follow this chat's permission mode"
              }
              unavailable={blocker}
              onClick={onStartKeepAll}
            >
              Run and keep every change
            </Button>
            <Button kind="primary" unavailable={blocker} onClick={onStart}>
              {start}
            </Button>
          </>
        )}
      </div>
    </footer>
  );
}
