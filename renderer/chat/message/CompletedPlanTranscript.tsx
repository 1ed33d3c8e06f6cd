/*
 * Draws the lasting record of a plan: how many steps were done, what they changed in total, and
 * the list of steps with their marks. It holds no state and works from its props alone.
 */
import type { PlanStep } from '@brenvik/shared-types';
import { Counts } from '../../app/controls/Counts';
import { Icon } from '../../app/controls/Icon';
import { counted } from '../../app/format';
import './PlanCard.css';
import type { ChangeTotals } from './props';

interface CompletedPlanTranscriptProps {
  steps: readonly PlanStep[];
  changes: ChangeTotals;
}

/**
 * Failed and blocked share a mark, as do pending and active. The status written after the title
 * tells them apart.
 */
const MARKS = {
  ...{ done: '✓', failed: '!', blocked: '!', skipped: '–' },
  ...{ pending: '·', active: '·' },
} as const;

/** A plan that has ended, at its position in the thread. */
export function CompletedPlanTranscript({ steps, changes }: CompletedPlanTranscriptProps) {
  // Steps that were skipped or failed still count in the total: three done and one skipped give "3
  // of 4 steps done".
  const done = steps.filter(({ status }) => status === 'done').length;
  // With a fileCount of 0 the label about changed files is left out, whatever the line counts say.
  const { fileCount, added, removed } = changes;
  return (
    <section className="card plan-record" aria-label="Completed plan">
      <header>
        <Icon name="check" />
        <h3>Plan completed</h3>
        <span className="label">
          {done} of {counted(steps.length, 'step')} done
        </span>
        {fileCount > 0 && (
          <span className="label">
            {counted(fileCount, 'file')} changed <Counts {...{ added, removed }} />
          </span>
        )}
      </header>
      <ol className="plan-steps">
        {steps.map(({ title, status }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two steps may have one title
          <li key={index} data-status={status}>
            <span className="plan-mark" aria-hidden>
              {MARKS[status]}
            </span>
            <p>
              {title}
              {status !== 'done' && ` — ${status}`}
            </p>
          </li>
        ))}
      </ol>
    </section>
  );
}
