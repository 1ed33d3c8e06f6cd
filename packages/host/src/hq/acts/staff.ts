/*
 * Changes who works in the company: people are hired, updated, let go, or added as a starter team.
 * Hiring and letting go only build an outcome of news and records, and the functions that save or
 * delete an agent write it. Roster and company are replaced whole, from a copy read just before,
 * so an outcome has to be written before anything else changes those two records.
 */
import {
  done,
  failure,
  type HqCompany,
  type OfficeTicket,
  type Result,
  STARTER_DEPARTMENTS,
  STARTER_TEAM,
  type StaffAgent,
} from '@brenvik/shared-types';
import { isAgentId } from '../agentFiles';
import type { CompanyLog, News, Records } from '../companyLog';
import { EMPTY_COMPANY } from '../delivery';
import { endRuns, openRuns } from '../runs';
import { misfitIn } from './misfit';

/**
 * The stages in which a leaver's ticket is handed back. In any other stage it stays where it is.
 */
const BUILDING = new Set(['in-progress', 'changes-requested', 'qa-failed']);

const rosterOf = (log: CompanyLog) => log.record('roster') ?? [];
const companyOf = (log: CompanyLog) => log.record('company') ?? EMPTY_COMPANY;
/**
 * Runs the change on the team of every project and raises rev by one, even if no team differs. A
 * missing rev counts as 0 and becomes 1.
 */
export const withTeam = (
  company: HqCompany,
  change: (team: readonly string[], projectId: string) => readonly string[],
): HqCompany => ({
  ...company,
  rev: (company.rev ?? 0) + 1,
  grants: company.grants.map((grant) => ({ ...grant, team: change(grant.team, grant.projectId) })),
});

/** Takes somebody new into the company. Pages read the company again at the event, so it already has the new team. */
export function hire(log: CompanyLog, agent: StaffAgent, by: string): Outcome {
  // Without a home project the company record is left out of the outcome, so its rev stays. The
  // roster isn't searched for the same id here; saveAgent does that before it calls.
  const { id: agentId, homeProject: projectId } = agent;
  return {
    news: [{ kind: 'agent.hired', agentId, ...(projectId && { projectId }), by }],
    records: {
      roster: [...rosterOf(log), agent],
      ...(projectId && {
        company: withTeam(companyOf(log), (team, id) =>
          id === projectId && !team.includes(agentId) ? [...team, agentId] : team,
        ),
      }),
    },
  };
}
/**
 * Nothing in it is stored yet. Both halves belong in one log.write, so that the events and the
 * records they speak of arrive together.
 */
interface Outcome {
  readonly news: readonly News[];
  readonly records: Records;
}

/** Somebody leaves. Their work ends, and what they were building goes back to the lead. */
export function letGo(log: CompanyLog, agentId: string, by: string): Outcome | undefined {
  const agent = rosterOf(log).find(({ id }) => id === agentId);
  if (!agent) return undefined;
  const runs = openRuns(log).filter(({ id }) => id === agentId);
  // Only tickets with a parent go back to 'ready'. A top-level ticket assigned to the leaver is
  // not moved here.
  const handsBack = ({ ref, stage, assignee }: OfficeTicket) =>
    ref.parentId !== undefined && assignee === agentId && BUILDING.has(stage);
  const errands = log.names('errand:').filter((name) => log.record(name)?.agentId === agentId);
  return {
    news: [
      ...endRuns(runs, `Interrupted: ${agent.name} left the company`),
      ...log
        .office()
        .tickets.filter(handsBack)
        .map(({ ref }): News => {
          const note = `${agent.name} left the company`;
          return { kind: 'ticket.moved', ticketId: ref.id, stage: 'ready', actor: 'system', note };
        }),
      { kind: 'agent.left', agentId, name: agent.name, by },
    ],
    records: {
      ...Object.fromEntries(errands.map((name) => [name, undefined])),
      roster: rosterOf(log).filter((other) => other !== agent),
      company: withTeam(companyOf(log), (team) => team.filter((id) => id !== agentId)),
    },
  };
}

export function saveAgent(log: CompanyLog, agent: StaffAgent): Result {
  // The form is checked first, since trim() below would throw on a name that isn't text.
  const fault = misfitIn('agent', agent);
  if (fault) return failure(fault);
  if (!isAgentId(agent.id)) return failure('The id of this person cannot be used.');
  // A name of blanks alone is text, so it passes the form check and is caught here.
  if (!agent.name.trim()) return failure('A person needs a name.');
  const roster = rosterOf(log);
  const known = roster.find(({ id }) => id === agent.id);
  if (!known) {
    const { news, records } = hire(log, agent, 'user');
    log.write(news, records);
    return done;
  }
  // The new version takes the old one's place, so the order of the roster holds. Teams are not
  // touched on this path.
  log.write([{ kind: 'agent.updated', agentId: agent.id }], {
    roster: roster.map((other) => (other === known ? agent : other)),
  });
  return done;
}

/**
 * Deleting the same person twice answers with a failure the second time and writes nothing.
 */
export function deleteAgent(log: CompanyLog, agentId: string): Result {
  const outcome = letGo(log, agentId, 'user');
  if (!outcome) return failure('This person has left already.');
  log.write(outcome.news, outcome.records);
  return done;
}

export function seedTeam(log: CompanyLog): Result {
  const roster = rosterOf(log);
  // People and departments whose id is already there keep their stored form. A repeated call
  // therefore adds nobody, though rev still rises.
  const fresh = STARTER_TEAM.filter(({ id }) => !roster.some((agent) => agent.id === id));
  const company = companyOf(log);
  const isKnown = (id: string) => company.departments.some((department) => department.id === id);
  const departments = STARTER_DEPARTMENTS.filter(({ id }) => !isKnown(id));
  // Starters join the roster without being put in any project's team.
  log.write(
    fresh.map(({ id: agentId }) => ({ kind: 'agent.hired', agentId, by: 'user' })),
    {
      roster: [...roster, ...fresh],
      company: {
        ...company,
        rev: (company.rev ?? 0) + 1,
        departments: [...company.departments, ...departments],
      },
    },
  );
  return done;
}
