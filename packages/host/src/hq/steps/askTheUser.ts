import type { Outcome } from '../engine';
import { askUser } from '../questions';
import { recordAs } from '../records';
import { stepOf, type TicketWork } from './ticketStep';

/** Ends the turn. The step is due again when the user has answered, and goes on in the same conversation. */
export function askTheUser(work: TicketWork, text: string): Outcome {
  const { log, ticket, agent } = work;
  const { id: subject, key, projectId } = ticket.ref;
  const asked = askUser(log, { subject, agentId: agent?.id ?? '', text, projectId, key });
  const file = log.record(`ticket:${subject}`);
  const records = recordAs(`ticket:${subject}`, {
    ...file,
    answer: undefined,
    askedIn: stepOf(ticket),
  });
  return { ...asked, records: { ...asked.records, ...records } };
}
