/*
 * Draws one button for each person whom workingNow finds at work, under a count of them. A press
 * goes to hqActions: to the ticket when there is one, otherwise to the agent. The strip holds no
 * state of its own, so the minutes advance with the now it is given.
 */
import type { OfficeState, StaffAgent } from '@brenvik/shared-types';
import { MiniAvatar } from '../controls/MiniAvatar';
import { hqActions } from '../store/hqActions';
import { workingNow } from './workingNow';
import './WorkingNowStrip.css';

interface WorkingNowStripProps {
  roster: readonly StaffAgent[];
  office: OfficeState;
  /** In the company's time. */
  now: number;
  /**
   * Narrows the strip to runs of this project; without it, everyone at work is shown.
   */
  projectId?: string;
}

/** Who works right now, and on what. A press shows the work. */
export function WorkingNowStrip({ roster, office, now, projectId }: WorkingNowStripProps) {
  const people = workingNow(roster, office, now, projectId);
  // With nobody at work the label goes too, so no zero is drawn.
  if (people.length === 0) return null;
  return (
    <section className="working-now" aria-label="Working right now">
      <span className="label">Working now {people.length}</span>
      {people.map(({ agent, phase, minutes, does, ticketId }) => (
        <button
          key={agent.id}
          type="button"
          className="row"
          title={does}
          onClick={() =>
            ticketId ? hqActions.showTicket(ticketId) : hqActions.selectAgent(agent.id)
          }
        >
          <MiniAvatar agent={agent} size="sm" />
          <span className="row-title">
            <b>{agent.name}</b> {phase}
            {minutes > 0 && ` · ${minutes} min`} — {does}
          </span>
        </button>
      ))}
    </section>
  );
}
