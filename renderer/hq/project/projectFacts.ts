import type {
  HqCompany,
  OfficeState,
  OfficeTicket,
  ProjectGrant,
  StaffAgent,
} from '@brenvik/shared-types';
import { isActivePhase } from '../controls/agentStatusKind';
import { boundHomeProject } from '../store/hqState';
import { FINISHED_STAGES } from '../store/stages';
import { waitingItemProject } from '../store/waiting';

type Roster = readonly StaffAgent[];

/** The people of a project, in the order of its team, and those who are there for a piece of work. */
export function projectPeople(
  { projectId, team }: ProjectGrant,
  roster: Roster,
  { agents }: OfficeState,
) {
  return {
    members: team.flatMap((id) => roster.find((agent) => agent.id === id) ?? []),
    visitors: roster.filter(({ id }) => !team.includes(id) && agents[id]?.visiting === projectId),
  };
}

/** How a project stands. `today` is local midnight in the company's time. */
export function projectFacts(
  { projectId }: Pick<ProjectGrant, 'projectId'>,
  { agents, usage, inbox, decided, tickets }: OfficeState,
  today: number,
) {
  return {
    working: Object.values(agents).filter(
      (view) => view.projectId === projectId && view.runId && isActivePhase(view.phase),
    ),
    spentUsd: usage.reduce(
      (sum, entry) => (entry.projectId === projectId && entry.ts >= today ? sum + entry.usd : sum),
      0,
    ),
    inFlight: tickets.filter(
      ({ ref, stage }) => ref.projectId === projectId && !FINISHED_STAGES.has(stage),
    ).length,
    waiting: inbox.filter(
      (item) => !decided[item.id] && waitingItemProject(item, { tickets, agents }) === projectId,
    ).length,
  };
}

interface DeveloperRecord {
  readonly agent: StaffAgent;
  readonly finished: number;
  readonly assigned: number;
  /** Of the finished parts, those that never came back. Missing when none is finished. */
  readonly firstPass?: number;
  readonly back: number;
  readonly stuck: number;
  readonly notes: number;
}

/** How the parts of a project went, for each of its developers. */
export function teamHealth(
  { projectId }: Pick<ProjectGrant, 'projectId'>,
  members: Roster,
  { tickets, seen, feedback }: OfficeState,
): readonly DeveloperRecord[] {
  const parts = tickets.filter(({ ref }) => ref.parentId && ref.projectId === projectId);
  return members
    .filter(({ position }) => position === 'developer')
    .map((agent) => {
      const assigned = parts.filter(({ assignee }) => assignee === agent.id);
      const finished = assigned.filter(({ stage }) => stage === 'done');
      const atOnce = finished.filter((part) => roundsOf(part) === 0);
      return {
        agent,
        finished: finished.length,
        assigned: assigned.length,
        ...(finished.length > 0 && { firstPass: atOnce.length / finished.length }),
        back: assigned.reduce((sum, part) => sum + roundsOf(part), 0),
        stuck: seen.filter(
          (event) =>
            event.kind === 'run.phase' &&
            event.agentId === agent.id &&
            event.phase === 'meeting' &&
            event.detail?.startsWith('Stuck'),
        ).length,
        notes: feedback.filter(({ agentId }) => agentId === agent.id).length,
      };
    });
}
const roundsOf = ({ reviewRounds, qaRounds }: OfficeTicket) => reviewRounds + qaRounds;

/** Who is free in the lounge and can be sent to a project. */
export const freeStaff = (
  { team }: Pick<ProjectGrant, 'team'>,
  company: HqCompany,
  roster: Roster,
  { agents }: OfficeState,
): Roster =>
  roster.filter(
    (agent) =>
      agent.position !== 'assistant' &&
      !boundHomeProject(agent, company) &&
      !team.includes(agent.id) &&
      !agents[agent.id]?.visiting,
  );

/** "main" was only assumed when the project was added. Its repository may begin with another branch. */
export const startBranches = (
  { branches }: Pick<ProjectGrant, 'branches'>,
  first: string | undefined,
): readonly string[] =>
  first && branches.length === 1 && branches[0] === 'main' ? [first] : branches;
