/*
 * Registers the routes by which the user staffs a project, hands out a task or starts a person's
 * regular work. Each handler first checks the order against the log and answers with a failure
 * that says why it cannot be done. Otherwise a helper turns the order into an outcome, and written
 * puts that outcome into the log. Nothing here waits for the work itself, so a success means that
 * the order was recorded.
 */
import {
  type ConnectedModel,
  done,
  failure,
  IPC,
  isSpaceRoom,
  type Result,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { HostCore } from '../../hostCore';
import { fileTickets } from '../acts/fileTickets';
import { callAgent } from '../calls/callAgent';
import type { CompanyLog } from '../companyLog';
import type { Outcome } from '../engine';
import { agentOf, grantOf, isFree, teamOf } from '../people';
import { openRuns } from '../runs';
import { staffByNeed, staffProject } from './hiring';
import { lend, titleFrom } from './lending';

type Models = () => Promise<readonly ConnectedModel[]>;

/**
 * A string is a refusal and leaves the log untouched. Handlers run outside the engine's steps, so
 * an outcome has to be written here.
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
      // Awaited before the grant is looked up, so the staffing decision rests on the log as it
      // stands after the wait.
      const connected = await models();
      const grant = grantOf(log, projectId);
      if (!grant) return failure('This project is not part of the company.');
      const wishes = people.map(({ role, skill }) => ({ role, ...(skill && { skill }) }));
      // An empty list of people leaves the choice to staffByNeed; otherwise the wishes are
      // followed.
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
      // A named person is lent to the project directly, and only while free. Without a name the
      // task becomes a ticket.
      if (agentId) {
        const person = agentOf(log, agentId);
        if (!person) return failure('This person has left the company.');
        if (!isFree(log, person)) return failure(`${person.name} works on another project.`);
        return written(log, lend(log, { grant, person, task: text, by: 'user' }));
      }
      const doers = teamOf(log, grant).filter(({ position }) => position !== 'assistant');
      // Puts people who do not review first, since false or a missing value counts as 0 and true
      // as 1. A reviewer is picked only when nobody else is there.
      const [doer] = [...doers].sort((a, b) => Number(a.reviews ?? 0) - Number(b.reviews ?? 0));
      if (!doer) return failure(`Nobody works on ${grant.name} yet.`);
      // In a space room the ticket prefers the chosen doer. For other projects the doer only
      // proves that somebody is there to work.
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
      // The id holds the agent but not the project, so one person cannot have two such runs, even
      // for different projects. The record covers an errand that waits, the open runs one that has
      // begun.
      if (isAtWork(agentId) || log.record(`errand:${id}`))
        return failure(`${agent.name} is at work already.`);
      const schedule = agent.triggers.find(({ kind }) => kind === 'cron');
      const task = schedule?.kind === 'cron' ? schedule.task?.trim() : undefined;
      // Uses || so that a blank task, trimmed to an empty string, falls through to the description
      // as a missing one does.
      const text = task || agent.description || 'Do your regular work';
      const order = { id, why: titleFrom(text), text };
      return written(log, callAgent(log, agent, order, grantOf(log, projectId), false));
    }),
  ]);
}
