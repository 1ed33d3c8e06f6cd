/*
 * Sums up an agent's present state in a headline, a place and a detail, and offers the actions
 * that fit it. The helpers turn the view, the run's events and a possible blocker into words, and
 * the ticket is found through the reason of the run. From these the card decides which of its
 * buttons appear: ending a talk, stopping, retrying or running an automation.
 */
import type {
  HqCompany,
  OfficeAgentView,
  OfficeEvent,
  OfficeState,
  StaffAgent,
} from '@brenvik/shared-types';
import { Button } from '../../app/controls/Button';
import { Chip } from '../../app/controls/Chip';
import { Dot } from '../../app/controls/Dot';
import { statusKindOf } from '../controls/agentStatusKind';
import { StopButton } from '../controls/StopButton';
import { blockerLine } from '../status/agentStatus';
import { hqActions } from '../store/hqActions';
import { boundHomeProject } from '../store/hqState';
import { formatElapsed } from '../store/labels';
import { FINISHED_STAGES } from '../store/stages';
import './AgentStatusCard.css';
import { isRestoredInPart, statusWords, ticketInReason, whereIs } from './agentFacts';

interface AgentStatusCardProps {
  agent: StaffAgent;
  /** Missing for an agent who was hired a moment ago. */
  view: OfficeAgentView | undefined;
  /** Of the agent's current or last run, the oldest first. */
  runEvents: readonly OfficeEvent[];
  office: OfficeState;
  company: HqCompany;
  roster: readonly StaffAgent[];
  backendError: string | null;
}

/** What the agent does right now, and what the user can do about it. */
export function AgentStatusCard(props: AgentStatusCardProps) {
  const { agent, view, runEvents, office, company, roster, backendError } = props;
  // Steers the dot, the elapsed time, the style of the detail and the stop button, and keeps an
  // automation from being started again while it is busy.
  const kind = statusKindOf(view);
  const blocker = blockerLine(office, roster, { agentId: agent.id, backendError });
  // The detail is left out below when it is just the ticket's key, which the chip shows already.
  const { headline, detail } = statusWords({ agent, view, runEvents, blocker, backendError });
  const where = whereIs(view, boundHomeProject(agent, company), company);
  // Measured between the first and the last event of the run, so it grows when an event arrives
  // and not with the clock. Events at 1000 and 61000 give 60000; one event, or none, gives 0.
  const elapsed = (runEvents.at(-1)?.ts ?? 0) - (runEvents[0]?.ts ?? 0);
  // Tickets are matched against the text of the reason, so a run that names no known ticket has
  // none here.
  const lastTicket = ticketInReason(office.tickets, view?.reason);
  // Who waits for the next step of a ticket does not wait for one that is over.
  const isOver = kind === 'idle' && lastTicket && FINISHED_STAGES.has(lastTicket.stage);
  // An idle agent drops a finished ticket, while one in another state keeps showing it, for
  // example when the run has just closed it.
  const ticket = isOver ? undefined : lastTicket;
  // Holds the projects whose team includes this automation, each with its own run button. For the
  // other positions it stays empty, so they get no such button.
  const runsFor =
    agent.position === 'automation'
      ? company.grants.filter(({ team }) => team.includes(agent.id))
      : [];
  // Both are needed: the agent is blocked and its ticket has stopped. The retry goes to the parent
  // when the ticket has one, so the whole is started again and not just the part.
  const canStartAgain = blocker?.kind === 'blocked' && ticket?.stage === 'stopped';

  return (
    <section className="agent-status" data-status={kind} aria-label="Status">
      <p className="agent-status-head">
        <Dot live={kind === 'busy'} />
        <b>{headline}</b>
        <span className="label">
          {kind === 'busy' ? `${formatElapsed(elapsed)} · ${where}` : where}
        </span>
      </p>
      {detail && detail !== ticket?.ref.key && (
        <p className={kind === 'busy' ? 'cut code' : 'soft'} title={detail}>
          {detail}
        </p>
      )}
      {blocker?.kind === 'backend' && isRestoredInPart(backendError) && (
        <Button small onClick={hqActions.retryState}>
          Try again
        </Button>
      )}
      {(ticket || view?.talking || runsFor.length > 0 || kind === 'busy') && (
        <div className="agent-status-acts">
          {ticket && (
            <Chip
              title={ticket.ref.title}
              className="agent-status-ticket"
              onClick={() => hqActions.showTicket(ticket.ref.id, ticket.ref.projectId)}
            >
              {ticket.ref.key} <span className="cut">{ticket.ref.title}</span>
            </Chip>
          )}
          {view?.talking && (
            <Button small kind="primary" onClick={() => void hqActions.endChat(agent.id)}>
              OK, thanks
            </Button>
          )}
          {kind === 'busy' && (
            <StopButton
              what={
                ticket ? `${agent.name} — and ${ticket.ref.key}` : `what ${agent.name} is doing`
              }
              onStop={() => hqActions.stopAgent(agent.id)}
            />
          )}
          {canStartAgain && (
            <Button
              small
              onClick={() => hqActions.retryTicket(ticket.ref.parentId ?? ticket.ref.id)}
            >
              Start again
            </Button>
          )}
          {runsFor.map(({ projectId, name }) => (
            <Button
              key={projectId}
              small
              disabled={kind === 'busy'}
              onClick={() => hqActions.runAgent(agent.id, projectId)}
            >
              {runsFor.length > 1 ? `Run now · ${name}` : 'Run now'}
            </Button>
          ))}
        </div>
      )}
    </section>
  );
}
