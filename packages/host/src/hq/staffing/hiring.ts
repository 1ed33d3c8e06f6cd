import {
  type AgentModelRef,
  type AgentRequirements,
  type AutonomyRule,
  autonomyOf,
  type ConnectedModel,
  DEVELOPER_TRACKS,
  type DeveloperTrack,
  HIRE_ROLES,
  type HireRole,
  type HqCompany,
  hiredAgent,
  hireRights,
  isSpaceRoom,
  type ModelTier,
  type ProjectGrant,
  type StaffAgent,
  suggestName,
} from '@brenvik/shared-types';
import { hire, withTeam } from '../acts/staff';
import type { CompanyLog, News } from '../companyLog';
import type { Outcome } from '../engine';
import { gather } from '../gather';
import { assistantOf, companyOf, isFree, rosterOf, teamOf } from '../people';
import { recordAs } from '../records';

/** Whom a project needs. */
export interface Wish {
  /** One of `HIRE_ROLES`. */
  readonly role: string;
  /** A specialist's line of work. */
  readonly skill?: string;
  /** A developer's track or area. */
  readonly focus?: string;
  readonly stack?: string;
  /** What they should know about the project. */
  readonly knowledge?: string;
}

/** The tightest of the assistant's mode and the company's rule. Where no rule was set, the mode decides. */
export function hiringRule(company: HqCompany, { mode }: Pick<StaffAgent, 'mode'>): AutonomyRule {
  const isSet = (Object(company.autonomy) as Record<string, unknown>).hire !== undefined;
  const rule = isSet ? autonomyOf(company).hire : 'allow';
  if (mode === 'plan') return 'deny';
  return mode === 'ask' && rule === 'allow' ? 'ask' : rule;
}

/** The first connected model of the role's tier that can do the job, else any that can. */
function modelFor(
  connected: readonly ConnectedModel[],
  { minContext = 0 }: AgentRequirements,
  tier: ModelTier,
): AgentModelRef | undefined {
  const fitting = connected.filter(
    ({ model }) =>
      model.capabilities?.tools !== false && (model.contextWindow ?? minContext) >= minContext,
  );
  const found =
    fitting.find(({ model }) => model.tier === tier) ??
    fitting.find(({ model }) => model.id.includes('sonnet')) ??
    fitting[0];
  return found && { provider: found.providerId, model: found.model.id };
}

function trackFor({ focus = '' }: Wish): DeveloperTrack | undefined {
  const word = focus.toLowerCase();
  const by = (key: 'id' | 'specialty' | 'area') =>
    DEVELOPER_TRACKS.find((track) => track[key] === word);
  return by('id') ?? by('specialty') ?? by('area') ?? DEVELOPER_TRACKS[0];
}

/** Pages ask for a "specialist" when no role has the line of work. */
const roleOf = ({ role }: Wish) =>
  HIRE_ROLES.find(({ id }) => id === (role === 'specialist' ? 'custom' : role));

/** Answers the new person, or why there is none. */
export function newPerson(
  log: CompanyLog,
  wish: Wish,
  grant: ProjectGrant | undefined,
  connected: readonly ConnectedModel[],
): StaffAgent | string {
  const role = roleOf(wish);
  if (!role) return `there is no role "${wish.role}"`;
  const { requires } = hireRights(role.position, role.mode, role.shell);
  const model = modelFor(connected, requires, role.tier);
  if (!model) return 'no model is connected that can do this job';
  const track = role.position === 'developer' ? trackFor(wish) : undefined;
  const stack = track?.stacks?.find(({ id }) => id === wish.stack) ?? track?.stacks?.[0];
  const source = stack ?? track;
  const offered = log.names('offer:').flatMap((name) => {
    const offer = log.record(name);
    return offer?.kind === 'hire' ? offer.agent.name : [];
  });
  const names = [...rosterOf(log).map(({ name }) => name), ...offered];
  const skill = wish.skill?.trim();
  const work = skill && skill.charAt(0).toUpperCase() + skill.slice(1);
  const title = source?.title ?? (role.title || work);
  return hiredAgent(
    role,
    {
      name: suggestName(names),
      models: [model],
      ...(title && { title }),
      ...(source && { instructions: source.instructions }),
      ...(track && { track }),
      ...(stack && { stack: stack.id }),
      ...(skill && { skill }),
      ...(grant && { homeProject: grant.projectId, knowledge: wish.knowledge }),
    },
    Date.now(),
  );
}

/** Someone in the lounge who can do it is better than somebody new. */
function freePerson(log: CompanyLog, wish: Wish, { position, id }: HireRole) {
  const specialty = trackFor(wish)?.specialty ?? '';
  return rosterOf(log).find(
    (agent) =>
      agent.position === position &&
      isFree(log, agent) &&
      (position === 'specialist'
        ? agent.template === id && (!wish.skill || agent.skill === wish.skill)
        : position !== 'developer' || agent.specialties?.includes(specialty)),
  );
}

/** Puts the people on a project's team: those who are free first, then new ones. Answers why it cannot. */
export function staffProject(
  log: CompanyLog,
  grant: ProjectGrant,
  wishes: readonly Wish[],
  connected: readonly ConnectedModel[],
): (Outcome & { readonly people: readonly StaffAgent[] }) | string {
  const by = assistantOf(log)?.id ?? 'user';
  const acts = gather(log);
  const people: StaffAgent[] = [];
  for (const wish of wishes) {
    const role = roleOf(wish);
    const free = role && freePerson(acts.log, wish, role);
    const person = free ?? newPerson(acts.log, wish, grant, connected);
    if (typeof person === 'string') return person;
    people.push(person);
    acts.add(free ? settle(acts.log, free, grant, by, wish.knowledge) : hire(acts.log, person, by));
  }
  return { ...acts.outcome(), people };
}

/** Someone from the lounge works only on this project from now on. */
function settle(
  log: CompanyLog,
  agent: StaffAgent,
  { projectId }: ProjectGrant,
  by: string,
  knowledge?: string,
): Outcome {
  const { id: agentId } = agent;
  const settled = { ...agent, homeProject: projectId, ...(knowledge && { knowledge }) };
  return {
    news: [
      { kind: 'agent.updated', agentId },
      { kind: 'agent.moved', agentId, to: projectId, by },
    ],
    records: {
      roster: rosterOf(log).map((other) => (other.id === agentId ? settled : other)),
      company: withTeam(companyOf(log), (team, id) =>
        id === projectId ? [...team, agentId] : team,
      ),
    },
  };
}

/**
 * Builds the team of a project by what the project needs. A lead reads it first, and a room is looked at by the
 * assistant.
 */
export function staffByNeed(
  log: CompanyLog,
  grant: ProjectGrant,
  connected: readonly ConnectedModel[],
): Outcome | string {
  const acts = gather(log);
  const known = isSpaceRoom(grant)
    ? assistantOf(log)
    : teamOf(log, grant).find(({ position }) => position === 'team-lead');
  let reader = known;
  if (!reader) {
    if (isSpaceRoom(grant)) return 'the company has no assistant';
    const hired = staffProject(log, grant, [{ role: 'team-lead' }], connected);
    if (typeof hired === 'string') return hired;
    acts.add(hired);
    [reader] = hired.people;
  }
  if (!reader) return 'nobody can look at the project';
  const id = `crew-${grant.projectId}`;
  const why = `Who ${grant.name} needs`;
  const errand = { id, agentId: reader.id, projectId: grant.projectId, why, text: '' };
  acts.add({ records: recordAs(`errand:${id}`, { kind: 'crew', ...errand }) });
  return acts.outcome();
}

export const handOff = (from: string, to: string, body: string, projectId: string): News => ({
  kind: 'crew.message',
  message: {
    ...{ id: `welcome-${to}`, from, to, kind: 'handoff', body, crewRunId: `crew-${projectId}` },
  },
});
