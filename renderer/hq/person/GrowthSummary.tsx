/*
 * Counts the feedback that colleagues gave an agent, split into praise and the rest, and can
 * unfold the praise as a list. The counts come fresh from the office state on each render; whether
 * the list is open is the only thing kept here.
 */
import type { OfficeState, StaffAgent } from '@brenvik/shared-types';
import { useState } from 'react';
import { Group } from '../../app/controls/Group';
import { counted } from '../../app/format';

interface GrowthSummaryProps {
  agent: StaffAgent;
  office: OfficeState;
  roster: readonly StaffAgent[];
}

/** What colleagues have said about the agent's work. */
export function GrowthSummary({ agent, office, roster }: GrowthSummaryProps) {
  const [isExpanded, setExpanded] = useState(false);
  // The office holds the feedback for the whole staff in one list, so it is narrowed to this agent
  // first.
  const feedback = office.feedback.filter(({ agentId }) => agentId === agent.id);
  const praise = feedback.filter(({ tone }) => tone === 'praise');
  // Whatever is not praise counts as a lesson. With 5 entries, 3 of them praise, the line reads 3
  // clean passes and 2 lessons learned.
  const toImprove = feedback.length - praise.length;
  // Comes after the hook above, which has to run on each render.
  if (feedback.length === 0) return null;
  return (
    <div className="growth">
      <p>
        {praise.length > 0 && (
          <span className="tone" data-tone="success">
            ★ {counted(praise.length, 'clean pass', 'clean passes')}
          </span>
        )}
        {praise.length > 0 && toImprove > 0 && ' · '}
        {toImprove > 0 && (
          <span className="tone" data-tone="warn">
            ↗ {counted(toImprove, 'lesson learned', 'lessons learned')}
          </span>
        )}
      </p>
      {praise.length > 0 && (
        <Group
          title="What went well"
          expanded={isExpanded}
          onToggle={() => setExpanded(!isExpanded)}
        />
      )}
      {isExpanded && (
        <ul>
          {praise.toReversed().map(({ ts, from, note, tickets }) => (
            <li key={`${ts}-${from}-${note}`}>
              <span aria-hidden="true">★</span>
              <span>
                {note}
                <small className="label">
                  {[roster.find(({ id }) => id === from)?.name ?? from, tickets.join(', ')]
                    .filter(Boolean)
                    .join(' · ')}
                </small>
              </span>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
