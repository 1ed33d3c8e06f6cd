/*
 * Turns a proposal of the company into an inbox item, and carries it out once the user agrees.
 * makeOffer stores the offer under the id of its inbox item, which is how decideOffer finds it
 * again from the item alone. A yes goes through carryOut and clears the stored offer, while a no
 * keeps it with the time of the refusal, so that makeOffer can hold back the same proposal for a
 * week. Problems come back as plain text that is shown to the user, with nothing written.
 */
import { randomUUID } from 'node:crypto';
import {
  type AgentTrigger,
  type ConnectedModel,
  DUTY_LABELS,
  DUTY_WHEN_LABELS,
  done,
  FEED_EVENTS,
  failure,
  type InboxItem,
  type StaffAgent,
} from '@brenvik/shared-types';
import { hire, letGo } from '../acts/staff';
import type { CompanyLog } from '../companyLog';
import type { Outcome } from '../engine';
import { type Decide, decided } from '../inbox';
import { agentOf, assistantOf, companyOf, grantOf, rosterOf } from '../people';
import { recordAs } from '../records';
import { staffByNeed } from './hiring';
import type { Offer } from './offer';

/**
 * How long a refusal counts. An offer declined two days ago still blocks the same one, and one
 * declined eight days ago does not.
 */
const WEEK_MS = 7 * 24 * 60 * 60 * 1000;
/**
 * Goes into the id of the inbox item. The satisfies clause makes a new kind of offer fail to
 * compile until it has a prefix here; duties and trigger share one.
 */
const PREFIX = {
  ...{ hire: 'hire', 'let-go': 'fire', staff: 'staff' },
  ...{ duties: 'duties', trigger: 'duties', allow: 'auto' },
} as const satisfies Record<Offer['kind'], string>;

/**
 * Each text has to fit into the question "May the company … without asking you from now on?" that
 * wordsFor builds.
 */
export const RULES = {
  staffNewProjects: 'put a team on new projects',
  hire: 'hire people',
  letGo: 'let people go who have no work',
  openRooms: 'open rooms',
  schedule: 'set up schedules and duties',
} as const;

/** What the offer is about. The same is not offered twice. */
function subjectOf(offer: Offer): string {
  switch (offer.kind) {
    case 'hire': {
      // The name is left out on purpose of the comparison: newPerson picks a fresh name each time,
      // yet a second tester for the same project is still the same offer.
      const { role, skill, homeProject } = offer.agent;
      return JSON.stringify(['hire', role, skill, homeProject]);
    }
    case 'let-go':
      return `let-go ${offer.agentId}`;
    case 'staff':
    case 'duties':
      return `${offer.kind} ${offer.projectId}`;
    case 'trigger':
      return JSON.stringify([offer.agentId, offer.trigger]);
    case 'allow':
      return `allow ${offer.rule}`;
  }
}

/** Answers undefined when the user has the same offer already, or has declined it lately. */
export function makeOffer(
  log: CompanyLog,
  from: StaffAgent,
  offer: Offer,
  why: string,
): Outcome | undefined {
  // An offer without declinedAt is still waiting for an answer and blocks for as long as it is
  // stored. An accepted one is cleared by decideOffer, so it no longer counts here.
  const isKnown = log.names('offer:').some((name) => {
    const other = log.record(name);
    if (!other || subjectOf(other) !== subjectOf(offer)) return false;
    return !other.declinedAt || other.declinedAt > Date.now() - WEEK_MS;
  });
  if (isKnown) return undefined;
  const id = `inbox-${PREFIX[offer.kind]}-${randomUUID()}`;
  // Permission is asked as a question, which the user can answer in words; the other kinds are put
  // up for review.
  const kind = offer.kind === 'allow' ? 'question' : 'review';
  const item: InboxItem = { id, kind, agentId: from.id, ...wordsFor(log, offer, why) };
  return { news: [{ kind: 'inbox.added', item }], records: recordAs(`offer:${id}`, offer) };
}

type Words = Pick<InboxItem, 'title' | 'body' | 'summary' | 'projectId'>;

function wordsFor(log: CompanyLog, offer: Offer, why: string): Words {
  switch (offer.kind) {
    case 'hire': {
      const { name, role, description, homeProject, model } = offer.agent;
      // Without a home project, or when its grant cannot be found, the sentence ends after the
      // model.
      const place = grantOf(log, homeProject)?.name;
      const body = `${description}\n\nWorks with ${model.model}${place ? ` on ${place}` : ''}.`;
      const title = `Hiring · ${name}, ${role}`;
      return { title, body, summary: why, ...(homeProject && { projectId: homeProject }) };
    }
    case 'let-go': {
      // The person may have left the roster by now, so the words must work without them.
      const { name = 'Someone', role = '' } = agentOf(log, offer.agentId) ?? {};
      return { title: `Letting go · ${name}, ${role}`, body: '', summary: why };
    }
    case 'staff': {
      const { projectId } = offer;
      const title = `Staffing · ${grantOf(log, projectId)?.name ?? projectId}`;
      return { title, body: '', summary: why, projectId };
    }
    case 'duties': {
      const { projectId, duties } = offer;
      const list = duties.map(
        ({ kind, when, brief }) =>
          `- ${DUTY_LABELS[kind]}${brief ? ` (${brief})` : ''}: ${DUTY_WHEN_LABELS[when].toLowerCase()}`,
      );
      const title = `Duties · ${grantOf(log, projectId)?.name ?? projectId}`;
      return { title, body: list.join('\n'), summary: why, projectId };
    }
    case 'trigger': {
      const { name = 'Someone' } = agentOf(log, offer.agentId) ?? {};
      return { title: `Schedule · ${name}: ${callOf(offer.trigger)}`, body: '', summary: why };
    }
    case 'allow': {
      const body = `May the company ${RULES[offer.rule]} without asking you from now on? Answer "yes" to allow it.`;
      return { title: body, body };
    }
  }
}

function callOf(trigger: AgentTrigger): string {
  switch (trigger.kind) {
    case 'cron':
      return `${trigger.task} (${trigger.spec})`;
    case 'feed':
      // An event that is not in the list is shown by its raw match value.
      return FEED_EVENTS.find(({ id }) => id === trigger.match)?.label ?? trigger.match;
    case 'git':
      return 'When there is a commit';
    case 'file':
      return `When ${trigger.glob} changes`;
    default:
      return trigger.kind;
  }
}

/**
 * Triggers are the same when their JSON text is the same, key order included.
 */
export const hasTrigger = ({ triggers }: StaffAgent, trigger: AgentTrigger) =>
  triggers.some((one) => JSON.stringify(one) === JSON.stringify(trigger));

/** Does what was agreed on. Answers why it cannot. */
export function carryOut(
  log: CompanyLog,
  offer: Offer,
  connected: readonly ConnectedModel[],
): Outcome | string {
  const by = assistantOf(log)?.id ?? 'user';
  switch (offer.kind) {
    case 'hire': {
      const { homeProject } = offer.agent;
      // The project was there when the offer was made, but days may pass before the user answers.
      // Someone hired without a home project skips this check.
      const isGone = homeProject && !grantOf(log, homeProject);
      return isGone ? 'the project is gone' : hire(log, offer.agent, by);
    }
    case 'let-go':
      return letGo(log, offer.agentId, by) ?? 'this person has left already';
    case 'staff': {
      const grant = grantOf(log, offer.projectId);
      return grant ? staffByNeed(log, grant, connected) : 'the project is gone';
    }
    case 'duties': {
      const { projectId, duties } = offer;
      const company = companyOf(log);
      // The offered duties replace the whole list of this project; other grants stay as they are.
      const grants = company.grants.map((grant) =>
        grant.projectId === projectId ? { ...grant, duties } : grant,
      );
      return {
        news: [{ kind: 'duties.changed', projectId }],
        records: { company: { ...company, grants, rev: (company.rev ?? 0) + 1 } },
      };
    }
    case 'trigger': {
      const { agentId, trigger } = offer;
      const roster = rosterOf(log).map((agent) =>
        agent.id === agentId && !hasTrigger(agent, trigger)
          ? { ...agent, triggers: [...agent.triggers, trigger] }
          : agent,
      );
      return { news: [{ kind: 'agent.updated', agentId }], records: { roster } };
    }
    case 'allow': {
      const company = companyOf(log);
      // Only the agreed rule is written. Rules that were never set stay unset, which matters to
      // hiringRule: there an unset hire rule leaves the choice to the assistant's mode.
      const autonomy = { ...Object(company.autonomy), [offer.rule]: 'allow' };
      return {
        news: [{ kind: 'duties.changed' }],
        records: { company: { ...company, autonomy, rev: (company.rev ?? 0) + 1 } },
      };
    }
  }
}

/** The user has decided on an offer. */
export const decideOffer =
  (log: CompanyLog, models: () => Promise<readonly ConnectedModel[]>): Decide =>
  (item, decision) => {
    const name = `offer:${item.id}` as const;
    // Answers at once, before any waiting, that no offer is stored for this item.
    if (!log.record(name)) return undefined;
    return (async () => {
      const connected = await models();
      // Another window may have decided in the meantime.
      const offer = log.record(name);
      if (!offer || offer.declinedAt) return failure('You have decided this already.');
      if (decision === 'declined') {
        // The offer is kept with the time of the no, since makeOffer needs both to recognise it.
        const declined = recordAs(name, { ...offer, declinedAt: Date.now() });
        log.write([decided(item.id, decision)], declined);
        return done;
      }
      const outcome = carryOut(log, offer, connected);
      // Nothing has been written at this point, so the offer stays open and can be decided again,
      // for example after a model has been connected.
      if (typeof outcome === 'string') return failure(`This could not be done: ${outcome}.`);
      // The decision, its effects and the removal of the offer go into one write. The removal is
      // what makes a second yes fail.
      log.write([decided(item.id, decision), ...(outcome.news ?? [])], {
        ...outcome.records,
        ...recordAs(name, undefined),
      });
      return done;
    })();
  };
