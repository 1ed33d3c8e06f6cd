/*
 * Lends a person to a project for the length of one ticket. The loan is a single outcome gathered
 * from the dispatch, an extra desk where one is lacking, and a ticket that names the person. The
 * way back is worked out separately: returnRoad compares each visitor with the tickets of the
 * project and sends home whoever none of them holds. The two halves meet in the ticket record,
 * whose direct and prefer fields tell returnRoad whom a ticket is waiting for.
 */
import {
  isSpaceRoom,
  type ProjectGrant,
  type StaffAgent,
  visitorDesks,
} from '@brenvik/shared-types';
import { fileTickets } from '../acts/fileTickets';
import type { CompanyLog, News } from '../companyLog';
import type { DueSource, Outcome } from '../engine';
import { gather } from '../gather';
import { companyOf, isOpen } from '../people';

interface Loan {
  readonly grant: ProjectGrant;
  readonly person: StaffAgent;
  readonly task: string;
  readonly by: string;
  readonly isOwnIdea?: boolean;
}

/** The first line of what somebody wrote. */
export const titleFrom = (text: string) => (text.trim().split('\n', 1)[0] ?? '').slice(0, 90);

/** Someone from the lounge comes over for one ticket, and goes back when it is done. */
export function lend(log: CompanyLog, { grant, person, task, by, isOwnIdea }: Loan): Outcome {
  const { projectId } = grant;
  const agentId = person.id;
  const acts = gather(log);
  acts.add({ news: [{ kind: 'staff.dispatched', agentId, projectId, by, task: titleFrom(task) }] });
  acts.add(setDesk(log, grant, by));
  acts.add(
    fileTickets(log, [
      {
        ...{ projectId, title: titleFrom(task), description: task },
        ...(isSpaceRoom(grant) ? { prefer: [agentId] } : { direct: agentId }),
        ...(isOwnIdea ? { isOwnIdea } : { typed: task }),
      },
    ]),
  );
  return acts.outcome();
}

const visitorsOf = (log: CompanyLog, projectId: string) =>
  Object.values(log.office().agents).filter(({ visiting }) => visiting === projectId);

/** Everyone who comes over gets a desk. */
function setDesk(log: CompanyLog, grant: ProjectGrant, by: string): Outcome {
  const { projectId, spareDesks: spare = 0, extraDesks = 0 } = grant;
  // The log does not count the newcomer yet, hence the one added. With two visitors and two
  // visitor desks, 2 + 1 - 2 leaves one desk missing; with three desks nothing changes.
  const missing = visitorsOf(log, projectId).length + 1 - visitorDesks(grant);
  if (missing <= 0) return {};
  const extra = extraDesks + missing;
  const company = companyOf(log);
  const grants = company.grants.map((one) =>
    one.projectId === projectId ? { ...one, extraDesks: extra } : one,
  );
  return {
    news: [{ kind: 'desks.changed', projectId, extra, spare, by }],
    records: { company: { ...company, grants, rev: (company.rev ?? 0) + 1 } },
  };
}

/** Visitors whose work is done go back to the lounge. */
export const returnRoad: DueSource = (log) => {
  const { agents, tickets } = log.office();
  return Object.values(agents).flatMap(({ id: agentId, visiting: projectId }) => {
    if (!projectId) return [];
    // A ticket holds the visitor only while it is open, not awaiting approval, and on the project
    // being visited. The person may be its assignee or merely named in its record, so a ticket
    // nobody has taken up yet holds them too.
    const isNeeded = tickets.some((ticket) => {
      const file = log.record(`ticket:${ticket.ref.id}`);
      const people = [ticket.assignee, file?.direct, ...(file?.prefer ?? [])];
      const isAtWork = isOpen(ticket) && ticket.stage !== 'awaiting-approval';
      return isAtWork && ticket.ref.projectId === projectId && people.includes(agentId);
    });
    if (isNeeded) return [];
    const id = `return-${agentId}-${projectId}`;
    const returned: News = { kind: 'staff.returned', agentId, projectId };
    const act = async (): Promise<Outcome> => ({ news: [returned] });
    // Giving up writes the same news as acting, so the visitor goes home either way.
    return [{ id, subject: id, rank: 0, act, giveUp: () => ({ news: [returned] }) }];
  });
};
