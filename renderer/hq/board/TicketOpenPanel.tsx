/*
 * Shows a ticket's facts and, below them, its history in the stored order, one line for each move
 * with its time, actor, stage and note.
 */
import type { OfficeTicket } from '@brenvik/shared-types';
import { officeTime } from '../store/labels';
import { TICKET_STAGE_LABELS } from '../store/stages';
import type { FindAgent } from '../ticket/marks';
import { TicketFacts } from './TicketFacts';

/**
 * Names for actors outside the roster. The roster is asked first, so "user" becomes "You" only if
 * no agent has that id, and an actor found in neither place is shown as "Tracker".
 */
const ACTORS: Readonly<Record<string, string>> = { user: 'You', system: 'Brenvik' };

/** The facts of a ticket and its moves. */
export function TicketOpenPanel({ ticket, byId }: { ticket: OfficeTicket; byId: FindAgent }) {
  return (
    <div className="ticket-panel">
      <TicketFacts {...{ ticket, byId }} />
      {ticket.history.length > 0 && (
        <ol aria-label="History">
          {ticket.history.map(({ ts, stage, actor, note }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: moves are only added
            <li key={index}>
              <time className="label">{officeTime(ts)}</time>
              <span>
                {byId(actor)?.name ?? ACTORS[actor] ?? 'Tracker'} moved it to{' '}
                {TICKET_STAGE_LABELS[stage] ?? stage}
              </span>
              {note && <blockquote dir="auto">{note}</blockquote>}
            </li>
          ))}
        </ol>
      )}
    </div>
  );
}
