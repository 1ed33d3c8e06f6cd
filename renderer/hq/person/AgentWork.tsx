/*
 * Lists an agent's open tickets and below them the latest finished ones. Both kinds of row share
 * the same helper for their second line, and a click on either shows the ticket through hqActions.
 * The two lists arrive already sorted out by the caller; here they are just cut and turned around.
 */
import type { HqCompany, OfficeTicket, StaffAgent } from '@brenvik/shared-types';
import { Row } from '../../app/controls/Row';
import { hqActions } from '../store/hqActions';
import { StageChip } from '../ticket/StageChip';
import { placeName, ticketRoleWord } from './agentFacts';

interface AgentWorkProps {
  agent: StaffAgent;
  open: readonly OfficeTicket[];
  /** The oldest first. */
  finished: readonly OfficeTicket[];
  grants: HqCompany['grants'];
}

/**
 * Limits the finished rows alone; open tickets are listed in full.
 */
const FINISHED_TICKETS_SHOWN = 5;
const show = ({ ref }: OfficeTicket) => hqActions.showTicket(ref.id, ref.projectId);

/** The tickets on the agent's plate, and the last ones that went well. */
export function AgentWork({ agent, open, finished, grants }: AgentWorkProps) {
  // A finished ticket gets a shorter line: the branch and the count of returns are left out, and
  // the role word is told that the work is past.
  const metaOf = (ticket: OfficeTicket, isPast: boolean) => {
    const { ref, detail, reviewRounds, qaRounds } = ticket;
    // Review and QA returns are added together, so one of each shows as ↺ 2.
    const sentBack = reviewRounds + qaRounds;
    // Parts that do not apply come out as false or empty and are filtered away, so no separator is
    // left hanging. The project is named just when the company has more than one.
    return [
      ticketRoleWord(ticket, agent.id, isPast),
      grants.length > 1 && placeName(grants, ref.projectId),
      !isPast && detail.branch && `⎇ ${detail.branch}`,
      !isPast && sentBack > 0 && `↺ ${sentBack}`,
    ]
      .filter(Boolean)
      .join(' · ');
  };
  // With 7 finished tickets the last 5 are shown, the newest on top, and the hint speaks of the
  // other 2. With 3 this is -2, and the hint stays away.
  const hidden = finished.length - FINISHED_TICKETS_SHOWN;
  return (
    <>
      {open.length === 0 && (
        <div className="empty">
          <h3 className="title">Nothing on {agent.name}'s plate</h3>
          <p>
            {agent.position === 'assistant'
              ? 'The assistant does not take tickets — ask it in the chat.'
              : "Work reaches them through a project's tickets."}
          </p>
        </div>
      )}
      {open.map((ticket) => (
        <Row
          key={ticket.ref.id}
          title={`${ticket.ref.key} ${ticket.ref.title}`}
          tip={ticket.ref.title}
          second={metaOf(ticket, false)}
          end={<StageChip stage={ticket.stage} />}
          onClick={() => show(ticket)}
        />
      ))}
      {finished.length > 0 && (
        <>
          <h3 className="group">Finished</h3>
          {finished
            .slice(-FINISHED_TICKETS_SHOWN)
            .toReversed()
            .map((ticket) => (
              <Row
                key={ticket.ref.id}
                title={`${ticket.ref.key} ${ticket.ref.title}`}
                tip={ticket.ref.title}
                second={metaOf(ticket, true)}
                onClick={() => show(ticket)}
              />
            ))}
          {hidden > 0 && (
            <p className="agent-pane-hint label">The other {hidden} are on the board.</p>
          )}
        </>
      )}
    </>
  );
}
