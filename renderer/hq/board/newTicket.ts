/*
 * Turns what the user entered in a form into a ticket, in two steps. `choicesFor` looks up the
 * project's grant, narrows the roster to those who can build, review or test there, and drops
 * picks that no longer fit. `newTicketOf` then takes the texts from the draft but the people from
 * those choices, so both calls need the same draft. Otherwise a pick that was dropped could still
 * reach the ticket.
 */
import {
  type HqCompany,
  isSpaceRoom,
  type NewTicket,
  type ProjectGrant,
  pickProductManager,
  pickTeamLead,
  type StaffAgent,
} from '@brenvik/shared-types';
import { typedPart } from '../store/typing';

/** What the user has entered. */
export interface TicketDraft {
  readonly projectId: string;
  readonly title: string;
  readonly description: string;
  readonly urgent: boolean;
  /** An agent id, or empty when nobody was chosen. */
  readonly builder: string;
  /** An agent id, "none", or empty for the team to decide. */
  readonly reviewer: string;
  readonly tester: string;
}

export const emptyDraft = (projectId: string, title = '', description = ''): TicketDraft => ({
  projectId,
  title,
  description,
  urgent: false,
  builder: '',
  reviewer: '',
  tester: '',
});

interface RouteStep {
  readonly agent: StaffAgent;
  readonly role: string;
}

/** What can be chosen for a draft, and who will take the ticket first. */
interface TicketChoices {
  readonly grant: ProjectGrant | undefined;
  readonly isRoom: boolean;
  readonly team: readonly StaffAgent[];
  readonly doers: readonly StaffAgent[];
  readonly reviewers: readonly StaffAgent[];
  readonly testers: readonly StaffAgent[];
  /** In a room, always somebody, if anybody works there. */
  readonly builder: StaffAgent | undefined;
  readonly reviewer: string;
  readonly tester: string;
  readonly route: readonly RouteStep[];
  /** Why nobody could take the ticket. */
  readonly problem: string | undefined;
}

/**
 * Both pick functions get this empty map, so the route is worked out without any load figures.
 */
const NO_LOAD: ReadonlyMap<string, number> = new Map();
const canBuild = ({ position }: StaffAgent) => position === 'developer' || position === 'team-lead';

export function choicesFor(
  draft: TicketDraft,
  { grants }: HqCompany,
  roster: readonly StaffAgent[],
): TicketChoices {
  const grant = grants.find(({ projectId }) => projectId === draft.projectId);
  const isRoom = isSpaceRoom(grant);
  // Without a grant nobody passes this filter, so an unknown project ends with empty lists and a
  // `problem`.
  const team = roster.filter(({ id }) => grant?.team.includes(id));
  const doers = team.filter(isRoom ? ({ position }) => position !== 'assistant' : canBuild);
  // The search is among the doers, so a builder from another project counts as not chosen.
  const chosen = doers.find(({ id }) => id === draft.builder);
  const reviewers = isRoom ? [] : team.filter((agent) => canBuild(agent) && agent !== chosen);
  const testers = isRoom ? [] : team.filter(({ position }) => position === 'qa');
  // Whoever was to review it may have become its builder.
  const pickFrom = (people: readonly StaffAgent[], pick: string) =>
    pick === 'none' || people.some(({ id }) => id === pick) ? pick : '';

  // Gives a list of one step or none, so a missing person leaves no gap when the steps are spread
  // into the route.
  const step = (agent: StaffAgent | undefined, role: string) => (agent ? [{ agent, role }] : []);
  // Only an explicit `false` skips the planner. A grant without `process` still gets one.
  const planner = grant?.process?.triage === false ? undefined : pickProductManager(team, NO_LOAD);
  // A room needs a doer, so assistants alone are not enough. Other projects only need a team
  // member. Each branch gives `false` when all is well, which becomes `undefined` below.
  const problem = isRoom
    ? doers.length === 0 && 'Nobody works in this room yet — hire someone for it first.'
    : team.length === 0 && 'This project has no team yet — staff it first.';
  return {
    grant,
    isRoom,
    team,
    doers,
    reviewers,
    testers,
    builder: chosen ?? (isRoom ? doers[0] : undefined),
    reviewer: pickFrom(reviewers, draft.reviewer),
    tester: pickFrom(testers, draft.tester),
    route: isRoom
      ? step(chosen ?? doers[0], 'does it — the report comes to you')
      : [...step(planner, 'plans it'), ...step(pickTeamLead(team, NO_LOAD), 'hands it out')],
    problem: problem || undefined,
  };
}

/** `before` is what the caller had filled in. */
export function newTicketOf(
  draft: TicketDraft,
  { builder, reviewer, tester }: TicketChoices,
  before: Pick<TicketDraft, 'title' | 'description'>,
): NewTicket {
  // Empty parts are removed before joining, so an untouched title with the description "Please"
  // gives "Please" without a line break before it.
  const typed = [
    typedPart(draft.title, before.title),
    typedPart(draft.description, before.description),
  ]
    .filter(Boolean)
    .join('\n');
  // Spreading an empty or undefined value adds no key, so what the team is to decide is absent
  // from the ticket. "none" is kept: no reviewer and the tester "none" give `picked: { tester:
  // 'none' }`.
  return {
    projectId: draft.projectId,
    title: draft.title.trim(),
    description: draft.description.trim(),
    urgent: draft.urgent,
    ...(builder && { prefer: [builder.id] }),
    ...((reviewer || tester) && {
      picked: { ...(reviewer && { reviewer }), ...(tester && { tester }) },
    }),
    ...(typed && { typed }),
  };
}
