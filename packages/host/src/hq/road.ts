/*
 * Turns the tickets of code projects into a list of work that is due. Each call reads the office,
 * the company and the roster anew, gathers the facts of every open ticket, picks the step for its
 * stage and holds it back for a pause, an open question or a spent budget. Closed and deleted
 * tickets are only tidied. The agent's step runs later, through `act`, with helpers bound to its
 * ticket.
 */
import {
  isSpaceRoom,
  type OfficeTicket,
  pickProductManager,
  type TicketStage,
} from '@brenvik/shared-types';
import { type RepositoryQueue, repositoryQueueOf } from '../git/repositoryQueue';
import type { HostCore } from '../hostCore';
import type { AskAgent } from './askAgent';
import type { Budgets } from './budgets';
import type { CompanyLog } from './companyLog';
import type { Due, DueSource } from './engine';
import { exchangesOf, isAsking, tellExchanges } from './questions';
import { recordAs } from './records';
import { openRuns } from './runs';
import { apply } from './steps/apply';
import { build } from './steps/build';
import { review, test } from './steps/check';
import { handOut } from './steps/handOut';
import { planning, planningByLead } from './steps/plan';
import { rework, signOff } from './steps/signOff';
import {
  CLOSED,
  isWhole,
  moved,
  needsYou,
  processOf,
  stepOf,
  type TicketFacts,
  type TicketStep,
} from './steps/ticketStep';
import { tidying } from './steps/tidy';
import type { TicketFile, TicketPlace } from './ticketFile';
import { choosePlace, openTrees } from './workspace/ticketTrees';

/**
 * A stage that is missing from a table has no step, so nothing is due for a ticket there.
 */
type Steps = Partial<Record<TicketStage, TicketStep>>;
const BUILT: Steps = {
  'in-progress': build,
  'changes-requested': build,
  'qa-failed': build,
  'in-review': review,
  'in-qa': test,
};

/** A part, from the lead's hand into the ticket's change. */
const PART: Steps = { ready: handOut, ...BUILT };
/** A ticket as the user has filed it. */
const WHOLE: Steps = {
  planning,
  ready: planningByLead,
  'in-progress': signOff,
  'changes-requested': rework,
  'awaiting-approval': apply,
};
/** A ticket for one person, without a plan and parts. */
const DIRECT: Steps = { ...BUILT, 'awaiting-approval': apply };

interface Company {
  readonly core: HostCore;
  readonly log: CompanyLog;
  readonly ask: AskAgent;
  readonly limits: Budgets;
}

/**
 * A ticket without a record has an empty file, so callers can spread it either way.
 */
const fileOf = (log: CompanyLog, id: string): TicketFile => log.record(`ticket:${id}`) ?? {};

/** Chosen before anything is made there, so that nothing of the user's is taken for the company's. */
const begin = (queue: RepositoryQueue): TicketStep => ({
  // The place goes into the same outcome as the move out of intake, because `trees` throws for a
  // ticket without one.
  async act({ log, ticket, file: { direct }, team, grant }) {
    const { id, key } = ticket.ref;
    const place = await choosePlace(grant.path ?? grant.projectId, key, log.folder, queue);
    // The file is read again after the wait. Spreading the one from the facts would undo what was
    // stored meanwhile.
    const records = recordAs(`ticket:${id}`, { ...fileOf(log, id), place });
    // A direct ticket must skip "planning" and "ready", since `DIRECT` has no step for either and
    // it would stay there.
    if (direct) {
      return { news: [moved(ticket, 'in-progress', { assignee: direct })], records };
    }
    // Without triage or a product manager the ticket goes straight to "ready", where the lead
    // plans it.
    const manager = processOf(grant).triage ? pickProductManager(team, new Map()) : undefined;
    return { news: [moved(ticket, manager ? 'planning' : 'ready')], records };
  },
});

/** Everything that is due for the tickets of code projects. */
export function createRoad({ core, log, ask, limits }: Company): DueSource {
  const queue = repositoryQueueOf(core);
  const open = (place: TicketPlace) => openTrees(place, log.folder, queue);
  const intake = begin(queue);

  function stepFor({ ticket, file }: TicketFacts): TicketStep | undefined {
    if (isWhole(ticket) && ticket.stage === 'intake') return intake;
    // The same stage means different work: "ready" is `planningByLead` for a whole ticket,
    // `handOut` for a part, and nothing for a direct one.
    return (isWhole(ticket) ? (file.direct ? DIRECT : WHOLE) : PART)[ticket.stage];
  }

  function dueFor(facts: TicketFacts, rank: number, isRunning: boolean): Due | undefined {
    const { ticket, file, grant } = facts;
    const { id: subject, key, projectId } = ticket.ref;
    const id = stepOf(ticket);
    const step = stepFor(facts);
    if (!step || step.when?.(facts) === false) return undefined;
    const stop = (reason: string) => ({
      news: [moved(ticket, 'stopped', { note: needsYou(reason) })],
    });
    const due = { id, subject, rank, giveUp: stop };
    // Housekeeping goes on during a pause, an open question or a spent budget.
    if (!step.isHousekeeping) {
      if (log.record('paused') || isAsking(log, subject)) return undefined;
      // A run that has begun may end, whatever it costs.
      if (!isRunning && limits.isProjectSpent(projectId)) {
        const reason = `${grant.name} has reached its daily spending limit`;
        // The suffix keeps this stop apart from the step itself, which has the plain id.
        return { ...due, id: `${id}:limit`, act: async () => stop(reason) };
      }
      // Unlike the project's limit, this one leaves the ticket in its stage, so the step is due
      // again once there is money. Steps that need no person are not held.
      if (!isRunning && step.who && limits.isCompanySpent()) return undefined;
    }
    const agent = step.who?.(facts);
    if (step.who && !agent) return { ...due, act: async () => withoutPerson(facts, stop) };

    return {
      ...due,
      ...(agent && { agentId: agent.id }),
      async act(work) {
        const { signal, insist, note } = work;
        const exchanges = exchangesOf(log, subject);
        return step.act({
          ...{ ...facts, ...work, core, agent },
          // Merges into the record as it is now, not into `file`, so that what was stored since
          // the step was listed stays.
          remember: (found) =>
            note(recordAs(`ticket:${subject}`, { ...fileOf(log, subject), ...found })),
          trees() {
            // This is the place known when the step was listed. One that is remembered during the
            // same act is not seen here.
            if (!file.place) throw new Error(`${key} has no place to work.`);
            return open(file.place);
          },
          ask(task) {
            insist();
            if (!agent) throw new Error('This step is nobody’s.');
            const brief = [task.brief, tellExchanges(exchanges)].filter(Boolean).join('\n\n');
            // An empty answer means that the agent decides, so `||` is needed where `??` would
            // pass the empty text on. The reply is handed over only in the step that `askedIn`
            // names; other steps find the exchange in their brief alone.
            const reply = exchanges.at(-1)?.answer || 'Decide this yourself.';
            return ask({
              ...{ ...task, agent, runId: work.runId, projectId, brief, signal },
              ...{ reason: reasonOf(ticket), ticket: key },
              ...(file.askedIn === id && { userReply: reply }),
            });
          },
        });
      },
    };
  }

  /** Closed tickets that are tidy, each with the record that says so. They are most of all, and nothing is due for them. */
  const settled = new WeakMap<OfficeTicket, TicketFile | undefined>();
  // `has` is needed because the stored file may itself be undefined. Files are compared by
  // identity, so a rewritten record gets its ticket looked at again.
  function isSettled(ticket: OfficeTicket, file: TicketFile | undefined) {
    return settled.has(ticket) && settled.get(ticket) === file;
  }

  return () => {
    const { tickets } = log.office();
    const company = log.record('company');
    const roster = log.record('roster') ?? [];
    const grants = new Map(company?.grants.map((grant) => [grant.projectId, grant]));
    // Cuts the last segment off a run's id, so "a/b/2" becomes "a/b" and can be compared with
    // `stepOf`.
    const running = new Set(openRuns(log).map(({ runId = '' }) => runId.replace(/\/[^/]*$/, '')));
    const byId = new Map(tickets.map((ticket) => [ticket.ref.id, ticket]));
    const parts = partsByTicket(tickets);

    const due = tickets.map((ticket, index): Due | undefined => {
      const { id, parentId, projectId } = ticket.ref;
      // Comes before the look at the grant, so a closed ticket is tidied even when its project is
      // gone.
      if (CLOSED.has(ticket.stage)) {
        const file = log.record(`ticket:${id}`);
        if (isSettled(ticket, file)) return undefined;
        const step = tidying(log, id, ticket, open);
        if (!step) settled.set(ticket, file);
        return step;
      }
      const grant = grants.get(projectId);
      if (!grant || isSpaceRoom(grant)) return undefined;
      // A whole ticket is its own whole, and so is a part whose parent no longer exists.
      const whole = byId.get(parentId ?? id) ?? ticket;
      const facts: TicketFacts = {
        ...{ log, ticket, whole, grant, parts: parts.get(whole.ref.id) ?? [] },
        file: fileOf(log, id),
        wholeFile: fileOf(log, whole.ref.id),
        team: grant.team.flatMap((member) => roster.find((agent) => agent.id === member) ?? []),
      };
      const isRunning = running.has(stepOf(ticket));
      const urgency = isRunning ? 0 : whole.detail.urgent ? 1 : 2;
      // Bands of a million keep urgency above position: the ticket at index 12 gets 12 while it
      // runs, 1000012 when urgent and 2000012 otherwise. A part takes its urgency from its whole.
      return dueFor(facts, urgency * 1_000_000 + index, isRunning);
    });
    // A record whose ticket has left the office belongs to a deleted one, which may still need
    // tidying.
    const deleted = log.names('ticket:').map((name) => {
      const id = name.slice('ticket:'.length);
      return byId.has(id) ? undefined : tidying(log, id, undefined, open);
    });
    return [...due, ...deleted].filter((step) => step !== undefined);
  };
}

/**
 * Parts keep the order of the office. A ticket without parts has no entry, so the caller falls
 * back to an empty list.
 */
function partsByTicket(tickets: readonly OfficeTicket[]) {
  const parts = new Map<string, OfficeTicket[]>();
  for (const ticket of tickets) {
    const { parentId } = ticket.ref;
    const known = parentId && parts.get(parentId);
    if (known) known.push(ticket);
    else if (parentId) parts.set(parentId, [ticket]);
  }
  return parts;
}

/** Whoever had it has left the team. */
function withoutPerson({ ticket, team }: TicketFacts, stop: (reason: string) => object) {
  // A part goes back to "ready", where it is handed out again. With an empty team that would lead
  // nowhere, so it stops, as a whole ticket does.
  const isPart = !isWhole(ticket) && team.length > 0;
  return isPart ? { news: [moved(ticket, 'ready')] } : stop('nobody is there who can do this');
}

/** Pages tell runs by these words: a build's reason is the key alone. */
function reasonOf({ ref, stage }: OfficeTicket): string {
  if (stage === 'in-review') return `${ref.key} review`;
  return stage === 'in-qa' ? `${ref.key} test` : ref.key;
}
