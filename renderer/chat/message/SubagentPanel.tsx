/*
 * Finds the run of one agent by its call id and shows its task, its steps and the result it gave.
 * The run is not a prop: useSubagent supplies it, and a notice takes the place of a run that is
 * not there. A label made from the run goes back to the owner through onLabel.
 */
import { useEffect, useEffectEvent } from 'react';
import { Empty } from '../../app/controls/Empty';
import { counted } from '../../app/format';
import { subagentLabel, useSubagent } from './subagents';
import { StepMark, TraceStep } from './TraceStep';

export interface SubagentPanelProps {
  callId: string;
  worktreePath: string;
  /** A short name for the run, whenever its task changes. */
  onLabel?: (label: string) => void;
}

/** The run of one delegated agent, as it goes on. */
export function SubagentPanel({ callId, worktreePath, onLabel }: SubagentPanelProps) {
  const run = useSubagent(callId);
  const label = run && subagentLabel(run);
  // An effect event sees the latest onLabel without being a dependency. A parent that passes a new
  // function on each render therefore does not set off the effect below.
  const tell = useEffectEvent((text: string) => onLabel?.(text));
  // This stands above the early return because hooks must run on each render. Without a run the
  // label is undefined, and nothing is told.
  useEffect(() => {
    if (label) tell(label);
  }, [label]);
  if (!run)
    return (
      <Empty>
        That agent’s run is no longer in this window.
        <br />
        <small>
          A delegate’s steps belong to the turn that ran it and are not kept past a reload — the
          turn’s own answer is.
        </small>
      </Empty>
    );
  const { kind, description, steps, running, result, isError } = run;
  // Thoughts are left out, as in DelegateRow, so that the row and the panel agree. They are still
  // listed below, so a run with one thought and two tools counts 2 and shows three items.
  const taken = steps.filter(({ tool }) => tool !== 'Thinking').length;
  return (
    <div className="subagent">
      <header>
        <StepMark isDone={!running} />
        <div>
          <h2 className="title">{kind.trim() || 'agent'}</h2>
          {description && <p dir="auto">{description}</p>}
          <p className="label">
            {counted(taken, 'step')}
            {!running && ' · done'}
          </p>
        </div>
      </header>
      {steps.length === 0 ? (
        <p className="faint">{running ? 'Working…' : 'It ran no tools.'}</p>
      ) : (
        <div className="trace">
          <ul>
            {steps.map((step, index) => (
              <TraceStep
                key={step.id}
                step={step}
                latest={running && index === steps.length - 1}
                worktreePath={worktreePath}
              />
            ))}
          </ul>
        </div>
      )}
      {result && (
        <section className="subagent-result" data-tone={isError && 'danger'}>
          <h3>{isError ? 'Failed with' : 'Reported back'}</h3>
          <p dir="auto">{result}</p>
        </section>
      )}
    </div>
  );
}
