/*
 * Turns the agent views of an office into the list of people at work, each with a phase label,
 * whole minutes and the thing they work on. The roster sets the order, and whoever has no working
 * view drops out.
 */
import type { OfficeAgentView, OfficeState, OfficeTicket, StaffAgent } from '@brenvik/shared-types';
import { AGENT_PHASE_LABELS, hasWord } from '../store/labels';
import { isOpenTicket, isWorking } from './agentStatus';

const MINUTE_MS = 60_000;

interface WorkingPerson {
  readonly agent: StaffAgent;
  readonly phase: string;
  readonly minutes: number;
  readonly does: string;
  readonly ticketId?: string;
}

/** Who is at work, in the order of the roster, and on what. */
export function workingNow(
  roster: readonly StaffAgent[],
  { agents, tickets }: OfficeState,
  now: number,
  projectId?: string,
): readonly WorkingPerson[] {
  const isHere = (view: OfficeAgentView | undefined): view is OfficeAgentView =>
    view !== undefined && isWorking(view) && (!projectId || view.projectId === projectId);
  return roster.flatMap((agent) => {
    const view = agents[agent.id];
    if (!isHere(view)) return [];
    // A ticket named in the reason counts only if it is open and the agent is its assignee,
    // reviewer or tester.
    const isOwn = (ticket: OfficeTicket) => isOpenTicket(ticket) && isOn(ticket, agent.id);
    // Newer ones may wait in their lane.
    const ticket =
      tickets.findLast((one) => hasWord(view.reason, one.ref.key) && isOwn(one)) ??
      tickets.findLast(isOwn);
    const phase = AGENT_PHASE_LABELS[view.phase];
    // 89 seconds round to 1 minute and 90 seconds to 2. A since later than now gives 0, not a
    // negative number.
    return {
      agent,
      phase,
      minutes: Math.max(0, Math.round((now - view.since) / MINUTE_MS)),
      does: ticket ? `${ticket.ref.key} ${ticket.ref.title}` : view.reason || view.detail || phase,
      ticketId: ticket?.ref.id,
    };
  });
}

const isOn = ({ assignee, reviewer, tester }: OfficeTicket, agentId: string) =>
  [assignee, reviewer, tester].includes(agentId);
