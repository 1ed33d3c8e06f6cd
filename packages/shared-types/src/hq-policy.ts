/*
 * Decides who on a team gets a piece of work and which stage follows it. Each picker narrows the
 * team by position, then by area where that matters, and leaves the final choice to `soonest`. The
 * functions keep no state: the caller passes in the team, the times and the load, and gets
 * undefined when nobody fits.
 */
import type { TicketProcess } from './hq-company';
import type { StaffAgent, StaffPosition } from './hq-roles';

type Candidate = Pick<StaffAgent, 'id' | 'position' | 'specialties'>;
/** By agent id. A missing agent counts as 0: free now, and without work. */
type Counts = ReadonlyMap<string, number>;
type ChangedFile = string | { readonly path: string };

/** A learner gets the work when it is free at most this much later. */
const LEARNER_SLACK_MS = 20_000;

export function membersWith<Member extends Candidate>(
  team: readonly Member[],
  position: StaffPosition,
): Member[] {
  return team.filter((member) => member.position === position);
}

/** The member who is free first. Among equals, the one with less work, and then the earlier one in the team. */
function soonest<Member extends Candidate>(
  candidates: readonly Member[],
  free: Counts,
  load?: Counts,
): Member | undefined {
  let best = candidates[0];
  // Both comparisons are strict, so on a full tie the earlier member stays. With times 0 and 0 and
  // loads 2 and 1, the second member is heavier by -1 and replaces the first.
  for (const candidate of candidates) {
    if (!best) break;
    const later = (free.get(candidate.id) ?? 0) - (free.get(best.id) ?? 0);
    const heavier = (load?.get(candidate.id) ?? 0) - (load?.get(best.id) ?? 0);
    if (later < 0 || (later === 0 && heavier < 0)) best = candidate;
  }
  return best;
}

function knows({ specialties = [] }: Candidate, area: string): boolean {
  // "fullstack" covers the two app areas only. It does not count for "mobile" or "database".
  const isAppSide = area === 'backend' || area === 'frontend';
  return specialties.includes(area) || (isAppSide && specialties.includes('fullstack'));
}

const knowsAnyOf =
  (...areas: string[]) =>
  ({ specialties = [] }: Candidate) =>
    areas.some((area) => specialties.includes(area));

export function pickProductManager<Member extends Candidate>(
  team: readonly Member[],
  free: Counts,
): Member | undefined {
  return soonest(membersWith(team, 'product-manager'), free);
}

export function pickTeamLead<Member extends Candidate>(
  team: readonly Member[],
  free: Counts,
  area?: string,
): Member | undefined {
  const leads = membersWith(team, 'team-lead');
  // Knowing the area is a preference. If no lead has it, all of them are candidates.
  const ofArea = area ? leads.filter((lead) => knows(lead, area)) : [];
  return soonest(ofArea.length > 0 ? ofArea : leads, free);
}

/** The area that occurs most often. Among equals, the first one. */
export function mainArea(areas: readonly (string | null | undefined)[]): string | undefined {
  const counts = new Map<string, number>();
  for (const area of areas) {
    if (area) counts.set(area, (counts.get(area) ?? 0) + 1);
  }
  // A map keeps the order of insertion, so `find` returns the area that was named first among
  // those with the highest count.
  const most = Math.max(...counts.values());
  return [...counts].find(([, count]) => count === most)?.[0];
}

export function pickDeveloper<Member extends Candidate>(
  team: readonly Member[],
  specialty: string | undefined,
  free: Counts,
  load: Counts = new Map(),
  growth: readonly string[] = [],
  slackMs = LEARNER_SLACK_MS,
): Member | undefined {
  const developers = membersWith(team, 'developer');
  const qualified = qualifiedFor(developers, specialty);
  const best = soonest(qualified.length > 0 ? qualified : developers, free, load);
  // Learners come from the qualified only, so `growth` never brings in someone who lacks the area.
  // If nobody is qualified there is no learner, and the best of all developers is used.
  const learner = soonest(
    qualified.filter(({ id }) => growth.includes(id)),
    free,
  );
  if (!best || !learner) return best;
  const waitMs = (free.get(learner.id) ?? 0) - (free.get(best.id) ?? 0);
  // A learner who is free 15,000 ms after the best one gets the work by default. At 25,000 ms the
  // best one does.
  return waitMs <= slackMs ? learner : best;
}

function qualifiedFor<Member extends Candidate>(
  developers: readonly Member[],
  specialty: string | undefined,
): Member[] {
  if (specialty) return developers.filter((developer) => knows(developer, specialty));
  const allRound = developers.filter(knowsAnyOf('fullstack'));
  return allRound.length > 0 ? allRound : developers.filter(knowsAnyOf('frontend', 'backend'));
}

/**
 * The patterns expect lower case and forward slashes. The leading `(^|\/)` matches whole folder
 * names, so "immigration/" is not taken for "migration/".
 */
const SCHEMA_PATHS = [
  /(^|\/)(migrations?|migrate|alembic\/versions|drizzle)\//,
  /(^|\/)schema\.(prisma|sql|rb)$/,
  /\.sql$/,
];

/** Whether a change affects the database schema or its migrations. */
export function touchesSchema(files: readonly ChangedFile[]): boolean {
  return files.some((file) => {
    const path = (typeof file === 'string' ? file : file.path).replaceAll('\\', '/').toLowerCase();
    return SCHEMA_PATHS.some((pattern) => pattern.test(path));
  });
}

export function pickReviewer<Member extends Candidate>(
  team: readonly Member[],
  authorId: string,
  specialty: string | undefined,
  free: Counts,
  exclude: readonly string[] = [],
  files: readonly ChangedFile[] = [],
): Member | undefined {
  const others = membersWith(team, 'developer').filter(
    ({ id }) => id !== authorId && !exclude.includes(id),
  );
  // The groups run from the best fit to anyone, and the first that is not empty is used. Being
  // free sooner therefore never beats a better group: a busy database developer still gets a
  // schema change.
  const groups = [
    touchesSchema(files) ? others.filter(knowsAnyOf('database')) : [],
    specialty ? others.filter((developer) => knows(developer, specialty)) : [],
    others.filter(knowsAnyOf('fullstack', 'frontend', 'backend')),
    others,
  ];
  return soonest(groups.find((group) => group.length > 0) ?? [], free);
}

export function pickTester<Member extends Candidate>(
  team: readonly Member[],
  free: Counts,
): Member | undefined {
  return soonest(membersWith(team, 'qa'), free);
}

/** "done" means that the work can be merged. The user may still have to approve the whole ticket. */
export function afterReview({ qa }: Pick<TicketProcess, 'qa'>): 'in-qa' | 'done' {
  return qa ? 'in-qa' : 'done';
}

export function afterBuild(
  process: Pick<TicketProcess, 'reviewers' | 'qa'>,
): 'in-review' | 'in-qa' | 'done' {
  // Without reviewers the work goes on as if a review had just ended.
  return process.reviewers >= 1 ? 'in-review' : afterReview(process);
}
