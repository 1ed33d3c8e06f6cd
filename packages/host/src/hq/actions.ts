/*
 * Turns the actions that a model asks for in its answer into changes of the company, or into
 * reasons for a refusal. A table holds for each action an example, a test of who may take it, and
 * the function that does it. The examples whose test passes are told to the person beforehand, and
 * the same test runs again when the answer comes back. An act returns a string to refuse and an
 * outcome to go through. Hiring, letting go, staffing, duties and calls also depend on the
 * company's rules, which may turn them into an offer to the user.
 */
import {
  type AgentTrigger,
  type AutonomyRule,
  autonomyOf,
  DEVELOPER_TRACKS,
  DUTY_LABELS,
  type DutyKind,
  type DutyWhen,
  FEED_EVENTS,
  HIRE_ROLES,
  isSpaceRoom,
  nextCronAt,
  type ProjectGrant,
  type StaffAgent,
  type StandingDuty,
  textOf,
} from '@brenvik/shared-types';
import { fileTickets, type TicketOrder } from './acts/fileTickets';
import { refuseTicket, sameAgain } from './acts/tickets';
import type { AgentAction } from './askAgent';
import type { CompanyLog } from './companyLog';
import type { Outcome } from './engine';
import type { Means } from './errands/errandKind';
import { gather } from './gather';
import { agentOf, companyOf, grantOf, isFree, isOpen, makerOf, rosterOf, teamOf } from './people';
import { recordAs } from './records';
import { openRoom } from './rooms/openRoom';
import { hiringRule, newPerson } from './staffing/hiring';
import { lend } from './staffing/lending';
import type { Offer } from './staffing/offer';
import { carryOut, hasTrigger, makeOffer, RULES } from './staffing/offers';

/** Who wants something done, and on whose behalf. */
export interface Asker {
  /**
   * Can be out of date by the time a later action runs, so `doActions` looks the person up again
   * for each one.
   */
  readonly agent: StaffAgent;
  /** Everyone but the assistant acts only here. */
  readonly projectId?: string;
  /** The user has just written to this person. Else nobody has asked for it. */
  readonly isAsked: boolean;
}
/**
 * What an act works with: the asker as the roster has them now, the log of this run, and the
 * action as the model wrote it. The fields of the action are unchecked, so acts read them through
 * `line` and `words`.
 */
interface Facts extends Asker, Means {
  readonly log: CompanyLog;
  readonly action: AgentAction;
}
/** What is written, or why it is not done. */
type Act = (facts: Facts) => Outcome | string;

interface ActionKind {
  /**
   * Goes into the brief as JSON. Its keys have to be those that the act reads, since the model
   * learns them from here.
   */
  readonly example: object;
  /**
   * Sees who asks and how the company stands, but not the action. Whether the named project,
   * person or ticket is allowed is for the act to check.
   */
  readonly may: (asker: Asker, log: CompanyLog) => boolean;
  readonly act: Act;
}

/**
 * Counted for each answer. What comes after the eighth is dropped, without a line among the
 * refusals.
 */
const MOST_ACTIONS = 8;
/**
 * Counted in characters.
 */
const MOST_WORDS = 8000;
const DAY_MS = 24 * 60 * 60 * 1000;
const SHORTEST_PAUSE_MS = 15 * 60 * 1000;

const isAssistant = ({ agent }: Asker) => agent.position === 'assistant';
/** In the mode "plan" the assistant answers and sends work to teams, but builds none. */
const isBuildingTeams = (asker: Asker) => isAssistant(asker) && asker.agent.mode !== 'plan';

/**
 * A value without text becomes '', which the acts treat as missing. It is trimmed before the cut,
 * so blanks at the start do not use up the length.
 */
const words = (value: unknown, most = MOST_WORDS) => textOf(value)?.trim().slice(0, most) ?? '';
/**
 * Line breaks and runs of blanks become one space, so titles, names and keys stay on one line and
 * can be compared.
 */
const line = (value: unknown, most = 200) => words(value, most).replace(/\s+/g, ' ');

/** Models write a name where an id is asked for. */
function personIn(log: CompanyLog, value: unknown): StaffAgent | undefined {
  const name = line(value).toLowerCase();
  // With two people of the same name, the first in the roster is meant.
  return rosterOf(log).find((agent) => agent.id === name || agent.name.toLowerCase() === name);
}
function projectIn(
  { log, projectId }: Pick<Facts, 'log' | 'projectId'>,
  value: unknown,
): ProjectGrant | undefined {
  // Longer than the usual 200, since an id that was cut would match no project.
  const name = line(value, 2000);
  // Without a name, the asker's own project comes first, then the only one there is. With several
  // projects and none of one's own, nothing is found.
  const { grants } = companyOf(log);
  // With a single project, nobody says which one is meant.
  if (!name) return grantOf(log, projectId) ?? (grants.length === 1 ? grants[0] : undefined);
  // An id has to match exactly; a name may differ in upper and lower case.
  return grants.find(
    (grant) => grant.projectId === name || grant.name.toLowerCase() === name.toLowerCase(),
  );
}

/** With a rule "ask", the user gets an offer. */
function byRule(facts: Facts, rule: AutonomyRule, offer: Offer, why: string): Outcome | string {
  const { log, agent, connected } = facts;
  // The same offer serves both ways: "allow" carries it out at once, and any rule besides these
  // two puts it before the user. `makeOffer` gives nothing when there is no new offer to make.
  if (rule === 'deny') return 'the company does not allow it';
  if (rule === 'allow') return carryOut(log, offer, connected);
  return makeOffer(log, agent, offer, why) ?? 'the user has this offer already, or has declined it';
}

/** Why a project takes no new work. */
function refusal(facts: Facts, grant: ProjectGrant | undefined): string | undefined {
  // Comes first because the checks below read the grant. A wrong name and a missing one get
  // different answers, so that the model can correct itself.
  if (!grant) return facts.action.project ? 'there is no such project' : 'no project is named';
  // The assistant may send work to any project, everyone else only to the one they are acting in.
  if (!isAssistant(facts) && grant.projectId !== facts.projectId)
    return `${facts.agent.name} works elsewhere`;
  if (grant.scope === 'read') return `${grant.name} may only be read`;
  return facts.isProjectSpent(grant.projectId)
    ? `${grant.name} has reached its daily spending limit`
    : undefined;
}

const openTicket: Act = (facts) => {
  const { log, agent, isAsked, action } = facts;
  const grant = projectIn(facts, action.project);
  const refused = refusal(facts, grant);
  // A missing grant has always been given a reason by `refusal`; the '' is there for the type.
  if (!grant || refused) return refused ?? '';
  const title = line(action.title);
  if (!title) return 'the ticket has no title';
  // Only open tickets of the same project count, so a finished one does not keep the work from
  // being ordered again. "Sort the list" and "sort the List" are the same title.
  const twin = log
    .office()
    .tickets.find(
      (ticket) =>
        isOpen(ticket) &&
        ticket.ref.projectId === grant.projectId &&
        ticket.ref.title.toLowerCase() === title.toLowerCase(),
    );
  if (twin) return `${twin.ref.key} is about the same`;

  // The assistant may be on the team, but is not given tickets from here.
  const team = teamOf(log, grant).filter(({ position }) => position !== 'assistant');
  // Someone who is visiting the project may name themselves as the one to do it. They are not
  // added to `team`, so they are not picked when no name is given.
  const isHere = log.office().agents[agent.id]?.visiting === grant.projectId;
  const able = isHere ? [...team, agent] : team;
  const named = personIn(log, action.to);
  // The name is looked up in the whole company and then narrowed to the people here, so a
  // colleague from another project is refused like an unknown name.
  const to = able.find(({ id }) => id === named?.id);
  if (action.to && !to) return `${line(action.to)} does not work on ${grant.name}`;
  // Without a name, somebody has to be on the team all the same, or the ticket would have no one
  // to do it.
  const doer = to ?? makerOf(team);
  if (!doer) return `nobody works on ${grant.name}`;
  // In a room, the person found is only preferred. In a code project a named person gets the
  // ticket directly, and without a name the order mentions nobody. Urgency counts only when the
  // user has just written; otherwise the ticket is marked as the person's own idea. Without a
  // text, the title is the description too.
  const order: TicketOrder = {
    ...{ projectId: grant.projectId, title, description: words(action.text) || title },
    ...(action.urgent === true && isAsked && { urgent: true }),
    ...(isSpaceRoom(grant) ? { prefer: [doer.id] } : to && { direct: to.id }),
    ...(!isAsked && { isOwnIdea: true }),
  };
  const { news, records } = fileTickets(log, [order]);
  return { news, records };
};

/** A stopped ticket is filed again. Its title stays, so that the old one refers to the new one. */
const startAgain: Act = (facts) => {
  const { log, action } = facts;
  const key = line(action.ticket);
  const found = log.office().tickets.find(({ ref }) => ref.key === key);
  // A part of a larger ticket leads to the ticket it belongs to, so the whole is started again.
  // The answers still use the key that was asked for.
  const ticket = found?.ref.parentId
    ? log.office().tickets.find(({ ref }) => ref.id === found.ref.parentId)
    : found;
  if (!ticket) return `there is no ticket ${key}`;
  // Starting again is new work, so the limits for a new ticket hold: the asker's project, reading
  // only, and daily spending.
  const home = refusal(facts, grantOf(log, ticket.ref.projectId));
  if (home) return home;
  if (ticket.stage !== 'stopped') return `${key} has not stopped`;
  // A ticket is started again once. Whoever asks a second time is told the key under which it goes
  // on.
  if (ticket.startedAgainAs) return `${key} goes on as ${ticket.startedAgainAs}`;
  const again = sameAgain(log, ticket);
  // The copy is checked before it is filed, and an objection is passed on as the refusal.
  const refused = refuseTicket(log, again);
  if (refused) return refused.error;
  const { news, records } = fileTickets(log, [again]);
  return { news, records };
};

/** The states of a room's folder are kept, so each piece of work can be undone. */
const takeBack: Act = (facts) => {
  const { log, projectId, action } = facts;
  const key = line(action.ticket);
  const ticket = log.office().tickets.find(({ ref }) => ref.key === key);
  // Without a first state of the room in the ticket's record, there is nothing to go back to.
  const file = ticket && log.record(`ticket:${ticket.ref.id}`);
  if (!ticket || !file?.room?.first) return `${key} has changed no files that could be taken back`;
  // The assistant may do this in any room, others only where they are.
  if (!isAssistant(facts) && ticket.ref.projectId !== projectId)
    return `${key} belongs to another room`;
  // A ticket that waits for approval counts as open, but may be taken back all the same.
  if (isOpen(ticket) && ticket.stage !== 'awaiting-approval') return `${key} is being worked on`;
  // Only marks the work as unwanted in the ticket's record. No file is touched here.
  const room = { ...file.room, isUnwanted: true };
  return { records: recordAs(`ticket:${ticket.ref.id}`, { ...file, room }) };
};

const hireSomeone: Act = (facts) => {
  const { log, agent, action, connected } = facts;
  // Otherwise they wait in the lounge.
  const grant = action.project ? projectIn(facts, action.project) : undefined;
  // A wrong name is refused; otherwise the new person would end up in the lounge unnoticed.
  if (action.project && !grant) return 'there is no such project';
  const wish = {
    ...{ role: line(action.role), skill: line(action.skill, 60), focus: line(action.focus) },
    ...{ stack: line(action.stack), knowledge: words(action.knows) },
  };
  // The person is put together before the rule is looked at, so an offer already holds the one who
  // would come. A string is the reason why nobody can be hired.
  const person = newPerson(log, wish, grant, connected);
  if (typeof person === 'string') return person;
  const rule = hiringRule(companyOf(log), agent);
  return byRule(facts, rule, { kind: 'hire', agent: person }, words(action.why, 1000));
};

const letGoSomeone: Act = (facts) => {
  const { log, action, agent } = facts;
  const person = personIn(log, action.person);
  // Nobody can let themselves go, so the assistant cannot remove itself with this.
  if (!person || person.id === agent.id) return 'nobody of this name can be let go';
  const name = person.name;
  const { tickets } = log.office();
  // Open tickets would be left with an assignee who is gone.
  const isBusy = tickets.some((ticket) => isOpen(ticket) && ticket.assignee === person.id);
  if (isBusy) return `${name} still has work`;
  const rule = autonomyOf(companyOf(log)).letGo;
  const offer = { kind: 'let-go', agentId: person.id } as const;
  return byRule(facts, rule, offer, words(action.why, 1000));
};

const staffSomeProject: Act = (facts) => {
  const { log, action } = facts;
  const grant = projectIn(facts, action.project);
  if (!grant) return 'there is no such project';
  const rule = autonomyOf(companyOf(log)).staffNewProjects;
  const offer = { kind: 'staff', projectId: grant.projectId } as const;
  return byRule(facts, rule, offer, words(action.why, 1000));
};

/** There is no offer for a room. The user's own request is the permission. */
const openSomeRoom: Act = ({ log, agent, isAsked, action }) => {
  // "ask" cannot lead to an offer here, so it means that the user must just have written. With
  // "allow", a room may also be opened without that.
  const rule = autonomyOf(companyOf(log)).openRooms;
  if (rule === 'deny' || (rule === 'ask' && !isAsked)) return 'the user has not asked for it';
  const name = line(action.name, 60);
  if (!name) return 'the room has no name';
  // Projects are found by name regardless of case, so a second "newsroom" next to "Newsroom" could
  // not be told apart.
  const isTaken = companyOf(log).grants.some(
    (grant) => grant.name.toLowerCase() === name.toLowerCase(),
  );
  return isTaken
    ? `there is "${name}" already`
    : openRoom(log, { name, purpose: line(action.purpose, 160), by: agent.id });
};

const lendSomeone: Act = (facts) => {
  const { log, agent, action, isAsked } = facts;
  const grant = projectIn(facts, action.project);
  const person = personIn(log, action.person);
  const task = words(action.text);
  // The project is checked before the person, by the same limits as for a ticket. For a team lead
  // this means that people can be borrowed only for their own project.
  const refused = refusal(facts, grant);
  if (!grant || refused) return refused ?? '';
  if (!person || !isFree(log, person)) return `${line(action.person)} is not free`;
  if (!task) return 'there is no task for them';
  return lend(log, { grant, person, task, by: agent.id, isOwnIdea: !isAsked });
};

/**
 * Looks at own keys only, so a word such as "toString" from a model does not pass. It gives a
 * plain boolean, which is why callers cast afterwards.
 */
const isKey = <Key extends string>(record: Readonly<Record<Key, unknown>>, key: string) =>
  Object.hasOwn(record, key);

const addDuty: Act = (facts) => {
  const { action } = facts;
  const grant = projectIn(facts, action.project);
  // A missing project and a room get the same answer.
  if (!grant || isSpaceRoom(grant)) return 'only a code project has duties';
  const kind = line(action.kind);
  const when = line(action.when);
  if (!isKey(DUTY_LABELS, kind) || !['change', 'hourly', 'daily', 'weekly'].includes(when))
    return 'there is no such duty';
  const brief = line(action.text, 160);
  const duty: StandingDuty = {
    ...{ id: `duty-${Date.now().toString(36)}`, on: true },
    ...{ kind: kind as DutyKind, when: when as DutyWhen },
    ...(brief && { brief }),
  };
  // The offer carries the whole list, with the duties that are there already, and not just the new
  // one.
  const duties = [...(grant.duties ?? []), duty];
  const offer: Offer = { kind: 'duties', projectId: grant.projectId, duties };
  return byRule(facts, scheduleRule(facts), offer, words(action.why, 1000));
};

const addSchedule: Act = (facts) => {
  const { log, action } = facts;
  // When no person is found, the schedule is for the asker.
  const person = personIn(log, action.person) ?? facts.agent;
  const spec = line(action.spec);
  const task = line(action.text, 1000);
  // Looks ahead a little over a year, so that a yearly schedule is found too. Nothing found means
  // that the text is no schedule or has no time within that span.
  const first = nextCronAt(spec, Date.now(), 366 * DAY_MS);
  if (first === undefined) return `"${spec}" is no schedule`;
  const second = nextCronAt(spec, first, DAY_MS);
  if (second !== undefined && second - first < SHORTEST_PAUSE_MS)
    return 'nobody can be called more often than every 15 minutes';
  if (!task) return 'the schedule has no task';
  return callBy(facts, person, { kind: 'cron', spec, task });
};

/**
 * Serves both the brief and the check, so what is offered is also accepted. "commit" is added by
 * hand, as it is not one of the feed's events.
 */
const CALLS = [...FEED_EVENTS.map(({ id }) => id), 'commit'];
/** Someone is called when something happens in the workspace. */
const addCall: Act = (facts) => {
  const { log, action } = facts;
  const person = personIn(log, action.person);
  const event = line(action.event);
  const glob = line(action.files);
  if (!person) return 'there is nobody of this name';
  // Files win over an event when both are given, and the event is then not looked at.
  if (glob) return callBy(facts, person, { kind: 'file', glob });
  if (!CALLS.includes(event)) return `"${event}" is nothing that the company hears of`;
  // A commit is heard of through git, all others through the feed.
  return callBy(
    facts,
    person,
    event === 'commit' ? { kind: 'git', event } : { kind: 'feed', match: event },
  );
};

function callBy(facts: Facts, person: StaffAgent, trigger: AgentTrigger): Outcome | string {
  // Checked before the rule, so the user is not asked about a call that exists.
  if (hasTrigger(person, trigger)) return `${person.name} is called for this already`;
  const offer: Offer = { kind: 'trigger', agentId: person.id, trigger };
  return byRule(facts, scheduleRule(facts), offer, words(facts.action.why, 1000));
}
/**
 * One rule covers duties, schedules and calls by events or files.
 */
const scheduleRule = ({ log }: Facts) => autonomyOf(companyOf(log)).schedule;

const endCalls: Act = ({ log, action }) => {
  const person = personIn(log, action.person);
  if (!person) return 'there is nobody of this name';
  // Calls by schedule, file, git or feed are removed; "manual" and "crew" stay, so the person can
  // still be reached. No company rule is asked, since this only takes calls away.
  const triggers = person.triggers.filter(({ kind }) => kind === 'manual' || kind === 'crew');
  // The roster is written as a whole, so everyone else has to be in it unchanged.
  const roster = rosterOf(log).map((one) => (one.id === person.id ? { ...one, triggers } : one));
  return { news: [{ kind: 'agent.updated', agentId: person.id }], records: { roster } };
};

/** Pages and repositories could talk the assistant into more freedom, so the user confirms each. */
const setRule: Act = (facts) => {
  const { log, agent, action } = facts;
  const rule = line(action.rule);
  // The rule becomes a key of the company's record below, so only known ones may pass.
  if (!isKey(RULES, rule)) return 'there is no such rule';
  const to = line(action.to);
  // "allow" becomes an offer and changes nothing yet; "ask" and "deny" hold at once.
  if (to === 'allow') {
    const offer: Offer = { kind: 'allow', rule: rule as keyof typeof RULES };
    return makeOffer(log, agent, offer, '') ?? 'the user has been asked about it already';
  }
  if (to !== 'ask' && to !== 'deny') return 'a rule is "allow", "ask" or "deny"';
  const company = companyOf(log);
  // `Object` makes an empty object of a missing value. The other rules are kept, and only the
  // named one is replaced.
  const autonomy = { ...Object(company.autonomy), [rule]: to };
  return {
    news: [{ kind: 'duties.changed' }],
    records: { company: { ...company, autonomy, rev: (company.rev ?? 0) + 1 } },
  };
};

/**
 * Taken from the shared lists, so that the example for hiring names the roles and tracks that
 * exist.
 */
const ROLES = HIRE_ROLES.map(({ id }) => id).join(', ');
const TRACKS = DEVELOPER_TRACKS.map(({ id }) => id).join(', ');

/**
 * Everything that the people of the company can do besides their work. Answers of models come from outside, so each
 * action is looked at as if a stranger had asked for it.
 */
const ACTIONS: Readonly<Record<string, ActionKind>> = {
  open_ticket: {
    example: {
      ...{ type: 'open_ticket', project: 'its name', title: 'Sort the list by name' },
      ...{ text: 'What is wanted, and how to see that it works', to: 'a name, or leave it out' },
    },
    may: (asker) => isAssistant(asker) || asker.projectId !== undefined,
    act: openTicket,
  },
  start_again: {
    example: { type: 'start_again', ticket: 'T-7' },
    // Told only while some ticket has stopped, so the brief does not offer it for nothing.
    may: (asker, log) =>
      log.office().tickets.some(({ stage }) => stage === 'stopped') &&
      (isAssistant(asker) || asker.projectId !== undefined),
    act: startAgain,
  },
  take_back: {
    example: {
      type: 'take_back',
      ticket: 'T-7, when the user wants the files as they were before',
    },
    // Only when the user has just written. Inside a project it has to be a room, whoever is asked;
    // outside of one, only the assistant may, and only if the company has a room at all.
    may: ({ projectId, ...asker }, log) => {
      const grant = grantOf(log, projectId);
      const hasRooms = companyOf(log).grants.some(isSpaceRoom);
      return (
        asker.isAsked &&
        (grant ? isSpaceRoom(grant) : asker.agent.position === 'assistant' && hasRooms)
      );
    },
    act: takeBack,
  },
  lend: {
    example: {
      type: 'lend',
      person: 'someone in the lounge',
      project: 'its name',
      text: 'The task',
    },
    // The act holds a team lead to their own project; here only the position counts.
    may: (asker) => isAssistant(asker) || asker.agent.position === 'team-lead',
    act: lendSomeone,
  },
  hire: {
    example: {
      ...{ type: 'hire', role: `one of ${ROLES}`, project: 'its name, or leave it out' },
      ...{ focus: `for a developer, one of ${TRACKS}`, skill: 'for others, their line of work' },
      ...{ knows: 'What they should know about the project', why: 'Why they are needed' },
    },
    may: isBuildingTeams,
    act: hireSomeone,
  },
  let_go: {
    example: { type: 'let_go', person: 'a name', why: 'Had no work for a month' },
    may: isBuildingTeams,
    act: letGoSomeone,
  },
  staff_project: {
    example: {
      type: 'staff_project',
      project: 'a project without a team',
      why: 'Nobody works there',
    },
    may: isBuildingTeams,
    act: staffSomeProject,
  },
  open_room: {
    example: { type: 'open_room', name: 'Newsroom', purpose: 'For work that is no code' },
    may: isAssistant,
    act: openSomeRoom,
  },
  add_duty: {
    example: {
      ...{ type: 'add_duty', project: 'its name', kind: Object.keys(DUTY_LABELS).join(' or ') },
      ...{ when: 'change, hourly, daily or weekly', text: 'What it is limited to', why: '' },
    },
    may: isAssistant,
    act: addDuty,
  },
  add_schedule: {
    example: {
      ...{ type: 'add_schedule', person: 'a name', spec: '0 9 * * 1-5' },
      ...{ text: 'What to do each time', why: '' },
    },
    may: isAssistant,
    act: addSchedule,
  },
  call_when: {
    example: {
      ...{ type: 'call_when', person: 'a name', event: CALLS.join(' or ') },
      ...{ files: 'docs/**/*.md, instead of an event', why: '' },
    },
    may: isAssistant,
    act: addCall,
  },
  end_calls: {
    example: { type: 'end_calls', person: 'who is to be called by no schedule or event any more' },
    // A call by a schedule or an event is no request of the user, so such a run cannot end the
    // calls of anybody.
    may: (asker) => isAssistant(asker) && asker.isAsked,
    act: endCalls,
  },
  set_rule: {
    example: { type: 'set_rule', rule: Object.keys(RULES).join(' or '), to: 'allow, ask or deny' },
    may: (asker) => isAssistant(asker) && asker.isAsked,
    act: setRule,
  },
};

/** For the brief: what this person may do besides answering. */
export function tellActions(log: CompanyLog, asker: Asker): string {
  // Depends on the moment: the same person may see more actions when the user has just written
  // than when called by a schedule.
  const possible = Object.values(ACTIONS).filter(({ may }) => may(asker, log));
  const list = possible.map(({ example }) => JSON.stringify(example)).join('\n');
  // With no possible action the text is empty, so the heading does not stand alone.
  return list && `These are the actions that you can take, each only when it is wanted:\n${list}`;
}

export interface Done extends Outcome {
  /** Why something was not done, for the person and for the user. */
  readonly refused: readonly string[];
}

/** Does what may be done. Nothing is written before the caller writes it. */
export function doActions(
  log: CompanyLog,
  asker: Asker,
  actions: readonly AgentAction[],
  { connected, isProjectSpent }: Means,
): Done {
  // Collects the outcomes. Its log is read anew for each action, so that a later one is judged by
  // what the earlier ones have changed.
  const acts = gather(log);
  const refused: string[] = [];
  for (const action of actions.slice(0, MOST_ACTIONS)) {
    // The type is a word from the model. Without the check for an own key, "constructor" would
    // find something that is no action.
    const known = Object.hasOwn(ACTIONS, action.type) ? ACTIONS[action.type] : undefined;
    // Somebody who is no longer in the roster gets nothing done; the old data then serves only for
    // the wording of the refusal.
    const agent = agentOf(acts.log, asker.agent.id);
    const current = { ...asker, agent: agent ?? asker.agent };
    // The test runs again here, since a model can write an action that it was not told of. The
    // hint about the profile is for an assistant kept from building teams, and is recognised by
    // comparing the function itself. Wrapped in another function, `isBuildingTeams` would still
    // refuse, but with the general answer.
    const outcome =
      agent && known?.may(current, acts.log)
        ? known.act({ ...current, log: acts.log, action, connected, isProjectSpent })
        : isAssistant(current) && known?.may === isBuildingTeams
          ? `${asker.agent.name} may only answer and plan. More can be allowed under "Can" in the profile`
          : `${asker.agent.name} may not do this here`;
    // A refusal does not stop the actions after it. It reads like "open ticket: the ticket has no
    // title".
    if (typeof outcome === 'string')
      refused.push(`${action.type.replaceAll('_', ' ')}: ${outcome}`);
    else acts.add(outcome);
  }
  return { ...acts.outcome(), refused };
}
