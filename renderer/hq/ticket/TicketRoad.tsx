/*
 * Draws the road of a ticket as one mark per step with a label, from the position that
 * roadPosition works out and roadLabel puts in words.
 */
import type { OfficeTicket, TicketStage } from '@brenvik/shared-types';
import { TICKET_ROAD } from '../store/stages';
import { roadLabel, roadPosition } from './roadPosition';
import './TicketRoad.css';

/** How far a ticket has come, in six steps. */
export function TicketRoad({ ticket, stage }: { ticket: OfficeTicket; stage: TicketStage }) {
  const position = roadPosition(ticket, stage);
  // With at 2 and state moving, steps 0 and 1 are past, 2 is current and later ones get no
  // data-step; done makes step 2 past as well.
  const { at, state } = position;
  const label = roadLabel(position);
  return (
    <div
      className="ticket-road"
      role="img"
      aria-label={`${label}, step ${at + 1} of 6`}
      data-state={state}
    >
      {TICKET_ROAD.map((step, index) => (
        <i
          key={step.label}
          title={step.label}
          data-step={index > at ? undefined : index < at || state === 'done' ? 'past' : 'current'}
        />
      ))}
      <span className="label">{label}</span>
    </div>
  );
}
