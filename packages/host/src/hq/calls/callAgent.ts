/*
 * Turns a call to a person into something the log can store: a ticket in a room, an errand
 * elsewhere. Nothing is written here. Both functions return an `Outcome`, and the caller writes it
 * or gathers it with others.
 */
import {
  dutyAssignees,
  dutyTask,
  isSpaceRoom,
  type ProjectGrant,
  type StaffAgent,
  type StandingDuty,
} from '@brenvik/shared-types';
import { fileTickets } from '../acts/fileTickets';
import type { CompanyLog } from '../companyLog';
import type { Outcome } from '../engine';
import type { Errand } from '../errands/errands';
import { gather } from '../gather';
import { homeOf, isOpen, teamOf } from '../people';
import { recordAs } from '../records';
import { titleFrom } from '../staffing/lending';

/** In a room, the work makes files, so it is a ticket. Elsewhere it looks, and opens tickets where it must. */
export function callAgent(
  log: CompanyLog,
  agent: StaffAgent,
  call: { readonly id: string; readonly why: string; readonly text: string },
  grant: ProjectGrant | undefined = homeOf(log, agent),
  isOwnIdea = true,
): Outcome {
  const { id, why, text } = call;
  if (grant && isSpaceRoom(grant)) {
    const title = titleFrom(text);
    // The same text gives the same title, so a regular call files no second ticket while the first
    // is open. One that awaits approval does not count as under way, and neither does one in
    // another project.
    const isUnderWay = log
      .office()
      .tickets.some(
        (ticket) =>
          isOpen(ticket) &&
          ticket.stage !== 'awaiting-approval' &&
          ticket.ref.projectId === grant.projectId &&
          ticket.ref.title === title,
      );
    if (isUnderWay) return {};
    const order = { projectId: grant.projectId, title, description: text, prefer: [agent.id] };
    return fileTickets(log, [{ ...order, ...(isOwnIdea && { isOwnIdea }) }]);
  }
  // `projectId` and `isOwnIdea` are left out altogether when they do not apply, not stored as
  // undefined or false.
  const errand: Errand = {
    ...{ kind: 'task', id, agentId: agent.id, why, text },
    ...(grant && { projectId: grant.projectId }),
    ...(isOwnIdea && { isOwnIdea }),
  };
  // `lookAtClock` finds errands that still wait by the start of this name, so the id has to begin
  // with that of the schedule.
  return { records: recordAs(`errand:${id}`, errand) };
}

/** Calls those who have a duty. Answers nothing when nobody is there. */
export function callForDuty(
  log: CompanyLog,
  grant: ProjectGrant,
  duty: StandingDuty,
  cause: string,
): Outcome {
  const acts = gather(log);
  for (const { id: agentId } of dutyAssignees(duty, teamOf(log, grant))) {
    // The person's id keeps the errands of one cause apart. Cause `duty-x-100` and person `maya`
    // give `duty-x-100-maya`, which still begins with the schedule's id.
    const id = `${cause}-${agentId}`;
    const text = dutyTask(duty);
    const { projectId } = grant;
    const errand = { id, agentId, projectId, why: text, text, duty: duty.kind } as const;
    acts.add({ records: recordAs(`errand:${id}`, { kind: 'duty', ...errand, isOwnIdea: true }) });
  }
  return acts.outcome();
}
