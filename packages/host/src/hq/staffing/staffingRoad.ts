/*
 * Turns the state of the company log into staffing work that is due: people for a project without
 * a team, duties for a team that has none, and the leaving of people long without work. Each pass
 * reads the log afresh and wraps a candidate in an item whose act later finds the details and
 * hands back news and records. The company's rules choose between acting at once, making an offer
 * and doing nothing. Passes are tied together by the "offered" record: a name listed there yields
 * no further item.
 */
import { randomUUID } from 'node:crypto';
import {
  autonomyOf,
  type ConnectedModel,
  isSpaceRoom,
  type ProjectGrant,
  proposeDuties,
} from '@brenvik/shared-types';
import { NotNow } from '../askAgent';
import type { News } from '../companyLog';
import type { DueSource, Outcome } from '../engine';
import { assistantOf, companyOf, folderOf, isFree, rosterOf, teamOf } from '../people';
import { readTraits } from '../stacks';
import type { Offer } from './offer';
import { carryOut, makeOffer } from './offers';

const HOUR_MS = 60 * 60 * 1000;
const IDLE_MS = 30 * 24 * HOUR_MS;
const SETTLING_MS = 10 * 60 * 1000;

type Models = () => Promise<readonly ConnectedModel[]>;

/** Whether a project has tests decides which duties suit it. */
async function hasTests(grant: ProjectGrant): Promise<boolean> {
  const folder = folderOf(grant);
  // A project without a folder, or one whose traits cannot be read, counts as having no tests
  // instead of failing the step.
  const traits = folder ? await readTraits(folder).catch(() => undefined) : undefined;
  // Matches a whole name such as "tests" or "__tests__", an ending such as "app.test.ts" or
  // "api_spec.rb", and Python's "test_api.py". "latest.ts" does not match, because a separator
  // must stand before "test".
  const isTest = /^(tests?|specs?|__tests__)$|[._-](test|spec)\.[a-z]+$|^test_.*\.py$/;
  return traits?.names.some((name) => isTest.test(name)) ?? false;
}

/** A remark to the user that waits for no answer. */
const tell = (from: string, why: string): News => ({
  kind: 'crew.message',
  message: {
    ...{ id: randomUUID(), from, to: 'user', kind: 'status', aside: true },
    body: `${why} I have seen to it.`,
  },
});

/** What the company does about its people by itself, or offers to the user: each once for a project or a person. */
export const staffingRoad =
  (models: Models): DueSource =>
  (log) => {
    const assistant = assistantOf(log);
    if (log.record('paused') || !assistant) return [];
    const company = companyOf(log);
    const rules = autonomyOf(company);
    const now = Date.now();

    const known = new Set(log.record('offered'));
    const isKnown = (name: string) => known.has(name);
    /** Once the record says that it was thought of, it never comes again. */
    const once = (
      name: string,
      rule: 'allow' | 'ask' | 'deny',
      why: string,
      find: () => Promise<Offer | undefined>,
    ) => {
      if (rule === 'deny' || isKnown(name)) return [];
      // Reads the record again when the step ends, so names added since this pass began are kept;
      // the set in known may be out of date by then.
      const told = () => ({ offered: [...(log.record('offered') ?? []), name] });
      const act = async (): Promise<Outcome> => {
        const [offer, connected] = await Promise.all([find(), models()]);
        // Finding nothing to offer also uses up the name, so a team without suitable duties is not
        // examined again.
        if (!offer) return { records: told() };
        const outcome =
          rule === 'allow'
            ? carryOut(log, offer, connected)
            : makeOffer(log, assistant, offer, why);
        // The user may connect a model later today.
        if (typeof outcome === 'string') throw new NotNow(outcome, Date.now() + HOUR_MS);
        const { news = [], records } = outcome ?? {};
        // If carryOut returns undefined, the name is still recorded, but the user is not told that
        // something was done.
        const isDone = rule === 'allow' && outcome !== undefined;
        return {
          news: isDone ? [...news, tell(assistant.id, why)] : news,
          records: { ...records, ...told() },
        };
      };
      return [{ id: name, subject: name, rank: 0, act, giveUp: () => ({ records: told() }) }];
    };

    const projects = company.grants.flatMap((grant) => {
      const { projectId, grantedAt, duties = [] } = grant;
      const team = teamOf(log, grant);
      const isReading = log.record(`errand:crew-${projectId}`) !== undefined;
      if (team.length === 0) {
        // The user is given the time to pick the people.
        const isNew = rules.staffNewProjects === 'ask' && now - grantedAt < HOUR_MS;
        // The hour of waiting applies only under "ask": a project granted 40 minutes ago is held
        // back then, but is due at once under "allow".
        if (isReading || isNew) return [];
        const offer = { kind: 'staff', projectId } as const;
        const why = `Nobody works on ${grant.name} yet.`;
        return once(`staff ${projectId}`, rules.staffNewProjects, why, async () => offer);
      }
      const isOver = isSpaceRoom(grant) || duties.length > 0 || isKnown(`duties ${projectId}`);
      if (isOver || isReading) return [];
      // Duties follow from who is there, so the team has to be complete.
      const isGrowing = log.eventsOfKind('agent.hired', now - SETTLING_MS).length > 0;
      // The hires are not filtered by project, so one anywhere in the company within ten minutes
      // postpones the duties.
      if (isGrowing) return [];
      return once(
        `duties ${projectId}`,
        rules.schedule,
        `The team of ${grant.name} could do this without being asked. What it finds comes to you first.`,
        async () => {
          const proposed = proposeDuties(team, await hasTests(grant));
          return proposed.length > 0 ? { kind: 'duties', projectId, duties: proposed } : undefined;
        },
      );
    });

    const wasHired = (agentId: string) =>
      log
        .eventsOfKind('agent.hired', now - IDLE_MS)
        .some((event) => event.kind === 'agent.hired' && event.agentId === agentId);
    const people = rosterOf(log).flatMap((agent) => {
      const { since = 0 } = log.office().agents[agent.id] ?? {};
      // since counts from the log's origin, so both are subtracted: with since at day 5, day 36
      // gives 31 days and passes the limit of 30. Without an entry, since is 0 and the time runs
      // from the origin.
      const isIdle = isFree(log, agent) && now - log.origin() - since > IDLE_MS;
      // The hiring check protects newcomers: without an entry of their own they would seem idle
      // since the company began.
      if (!isIdle || isKnown(`let-go ${agent.id}`) || wasHired(agent.id)) return [];
      const offer = { kind: 'let-go', agentId: agent.id } as const;
      const why = `${agent.name} has had no work for a month.`;
      return once(`let-go ${agent.id}`, rules.letGo, why, async () => offer);
    });
    return [...projects, ...people];
  };
