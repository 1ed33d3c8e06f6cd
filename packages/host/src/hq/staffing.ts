/*
 * Carries out the user's orders about people and finds staffing matters that the company raises
 * itself. The handlers check project, person and pause, then leave the work to helpers that return
 * either news and records or a reason for refusal; one function turns both into a written log or a
 * failure. The second half is a source of due items: projects without people, teams without
 * duties, and people long without work. Each item runs under the company's rule for it, and its
 * name goes into the "offered" record so that it comes up once.
 */
import { randomUUID } from 'node:crypto';
import {
  autonomyOf,
  type ConnectedModel,
  done,
  failure,
  IPC,
  isSpaceRoom,
  type ProjectGrant,
  proposeDuties,
  type Result,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { fileTickets } from './acts/fileTickets';
import type { CompanyLog, News } from './companyLog';
import type { DueSource, Outcome } from './engine';
import { staffByNeed, staffProject } from './hiring';
import { lend, titleFrom } from './lending';
import type { Offer } from './offer';
import { carryOut, makeOffer } from './offers';
import {
  agentOf,
  assistantOf,
  companyOf,
  folderOf,
  grantOf,
  isFree,
  rosterOf,
  teamOf,
} from './people';
import { openRuns } from './runs';
import { callAgent } from './schedules';
import { readTraits } from './stacks';

const HOUR_MS = 60 * 60 * 1000;
/**
 * Thirty days, both for how long someone must be without work and for how recent a hire protects
 * them from being let go.
 */
const IDLE_MS = 30 * 24 * HOUR_MS;
/**
 * A hire within the last ten minutes means that teams are still being put together.
 */
const SETTLING_MS = 10 * 60 * 1000;

type Models = () => Promise<readonly ConnectedModel[]>;

/**
 * A string is the reason why nothing was done, and then nothing is written. It is put into a
 * sentence, so it should carry no full stop.
 */
function written(log: CompanyLog, outcome: Outcome | string): Result {
  if (typeof outcome === 'string') return failure(`This could not be done: ${outcome}.`);
  log.write(outcome.news ?? [], outcome.records);
  return done;
}

/** What the user orders about people and their work, and needs no offer. */
export function startStaffing(
  { router }: Pick<HostCore, 'router'>,
  log: CompanyLog,
  models: Models,
): Stop {
  const isAtWork = (agentId: string) => openRuns(log).some(({ id }) => id === agentId);

  return stopAll([
    router.register(IPC.hq.staffNow, async (_, { projectId, people }) => {
      // Awaited before the grant is read, so the grant is the one in force after the wait.
      const connected = await models();
      const grant = grantOf(log, projectId);
      if (!grant) return failure('This project is not part of the company.');
      const wishes = people.map(({ role, skill }) => ({ role, ...(skill && { skill }) }));
      // An empty list of people means that the need of the project decides whom to hire.
      return written(
        log,
        wishes.length > 0
          ? staffProject(log, grant, wishes, connected)
          : staffByNeed(log, grant, connected),
      );
    }),
    router.register(IPC.hq.dispatch, (_, { agent: agentId, project, task }) => {
      const grant = grantOf(log, project);
      const text = task.trim();
      if (!grant) return failure('This project is not part of the company.');
      if (!text) return failure('Say what they should do.');
      if (grant.scope === 'read') return failure(`The team may only read ${grant.name}.`);
      // A named person is lent to the project for this task. Without a name the task becomes a
      // ticket for the team.
      if (agentId) {
        const person = agentOf(log, agentId);
        if (!person) return failure('This person has left the company.');
        if (!isFree(log, person)) return failure(`${person.name} works on another project.`);
        return written(log, lend(log, { grant, person, task: text, by: 'user' }));
      }
      const doers = teamOf(log, grant).filter(({ position }) => position !== 'assistant');
      // Reviewers count as 1 and the others as 0, so someone who does not review comes first. The
      // sort is stable, so the team's order decides among equals.
      const [doer] = [...doers].sort((a, b) => Number(a.reviews ?? 0) - Number(b.reviews ?? 0));
      if (!doer) return failure(`Nobody works on ${grant.name} yet.`);
      const order = {
        ...{ projectId: project, title: titleFrom(text), description: text, typed: text },
        ...(isSpaceRoom(grant) && { prefer: [doer.id] }),
      };
      return written(log, fileTickets(log, [order]));
    }),
    router.register(IPC.hq.runAgent, (_, { agentId, projectId }) => {
      const agent = agentOf(log, agentId);
      if (!agent) return failure('This person has left the company.');
      if (log.record('paused')) return failure('The company is paused.');
      const id = `run-${agentId}`;
      // Both signs count: an open run, and an errand on record under the same id. The id depends
      // only on the person, so a second order cannot stand beside the first.
      if (isAtWork(agentId) || log.record(`errand:${id}`))
        return failure(`${agent.name} is at work already.`);
      const schedule = agent.triggers.find(({ kind }) => kind === 'cron');
      const task = schedule?.kind === 'cron' ? schedule.task?.trim() : undefined;
      // The task of the schedule goes first, then the person's description, then the general
      // sentence. A task of blanks was trimmed to nothing and is passed over.
      const text = task || agent.description || 'Do your regular work';
      const order = { id, why: titleFrom(text), text };
      return written(log, callAgent(log, agent, order, grantOf(log, projectId), false));
    }),
  ]);
}

/** Whether a project has tests decides which duties suit it. */
async function hasTests(grant: ProjectGrant): Promise<boolean> {
  const folder = folderOf(grant);
  const traits = folder ? await readTraits(folder).catch(() => undefined) : undefined;
  // Names from readTraits are in lower case, so the pattern is too. It matches the folder
  // "__tests__" and files such as "user.test.ts" and "test_api.py".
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
    // Offers and remarks are made in the assistant's name, so without one nothing is raised.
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
      // A denied matter is not recorded, so it can still come up if the rule changes later.
      if (rule === 'deny' || isKnown(name)) return [];
      // Reads the list again when it is called: act waits for the models, and names added
      // meanwhile would be lost if the set from the start of the pass were written back.
      const told = () => ({ offered: [...(log.record('offered') ?? []), name] });
      const act = async (): Promise<Outcome> => {
        const [offer, connected] = await Promise.all([find(), models()]);
        // Looked at and found to need nothing is recorded as well, or the same search would come
        // back at each pass.
        if (!offer) return { records: told() };
        const outcome =
          rule === 'allow'
            ? carryOut(log, offer, connected)
            : makeOffer(log, assistant, offer, why);
        // A refusal is thrown, so act records nothing for it. The item's giveUp holds the record
        // that ends the matter.
        if (typeof outcome === 'string') throw new Error(outcome);
        const { news = [], records } = outcome ?? {};
        const isDone = rule === 'allow' && outcome !== undefined;
        // The list of offered names is spread last, so the outcome's own records cannot replace
        // it. The remark to the user is added only when something was carried out without asking.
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
        // Nothing is recorded here, so the project comes up again once its errand is over or the
        // hour since the grant has passed.
        if (isReading || isNew) return [];
        const offer = { kind: 'staff', projectId } as const;
        const why = `Nobody works on ${grant.name} yet.`;
        return once(`staff ${projectId}`, rules.staffNewProjects, why, async () => offer);
      }
      // Duties are raised only for ordinary projects that have none yet and were not asked about
      // before.
      const isOver = isSpaceRoom(grant) || duties.length > 0 || isKnown(`duties ${projectId}`);
      if (isOver || isReading) return [];
      // Duties follow from who is there, so the team has to be complete.
      const isGrowing = log.eventsOfKind('agent.hired', now - SETTLING_MS).length > 0;
      // The events are not filtered by project: one hire anywhere puts off the duties of every
      // project for ten minutes.
      if (isGrowing) return [];
      return once(
        `duties ${projectId}`,
        rules.schedule,
        `The team of ${grant.name} could do this without being asked. What it finds comes to you first.`,
        async () => {
          // Runs only when the item is acted on, so folders are not searched at each pass. No
          // fitting duties gives undefined, which settles the matter.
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
      // The value of since counts from the log's origin, not from the epoch. With a since of day 5
      // and today day 40 after the origin, 35 days have passed, which is over the limit.
      const isIdle = isFree(log, agent) && now - log.origin() - since > IDLE_MS;
      // Someone hired lately may have no since yet, which reads as 0 and looks like a long
      // idleness, so recent hires are left out by their event.
      if (!isIdle || isKnown(`let-go ${agent.id}`) || wasHired(agent.id)) return [];
      const offer = { kind: 'let-go', agentId: agent.id } as const;
      const why = `${agent.name} has had no work for a month.`;
      return once(`let-go ${agent.id}`, rules.letGo, why, async () => offer);
    });
    return [...projects, ...people];
  };
