/*
 * Takes what the user says to the company and makes it due for an answer. A message goes through
 * listenerFor, which picks one agent or a reason for refusal, and chat then writes the message
 * together with a reply errand. The answer itself is not produced here; the errand carries the
 * text, the agent and the project for whoever takes it up. Closing a chat writes an event only if
 * that agent is talking.
 */
import { randomUUID } from 'node:crypto';
import {
  done,
  failure,
  findMentions,
  IPC,
  type Result,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import type { CompanyLog, News } from './companyLog';
import type { Reply } from './errands/errands';
import { agentOf, assistantOf, companyOf, grantOf, homeOf, leadOf, rosterOf } from './people';
import { recordAs } from './records';

interface Chat {
  /** An agent, "all", or nobody when it is about a ticket. */
  readonly to: string;
  readonly body: string;
  readonly projectId?: string;
  readonly ticketId?: string;
}

/** Answers who replies, or why nobody can. */
function listenerFor(log: CompanyLog, { to, body, ticketId }: Chat) {
  // A ticket decides the listener before the recipient is looked at, so "to" has no effect on who
  // answers there.
  if (ticketId) {
    const ticket = log.office().tickets.find(({ ref }) => ref.id === ticketId);
    if (!ticket) return 'This ticket is gone.';
    const lead = leadOf(log, grantOf(log, ticket.ref.projectId), ticket);
    return lead ?? "Nobody is on this project's team to talk it over with.";
  }
  if (to !== 'all') return agentOf(log, to) ?? 'This person has left the company.';
  // In a message to all, the first person mentioned answers. Without a mention it is the
  // assistant, and without an assistant the first of the roster.
  const [named] = findMentions(body, rosterOf(log), companyOf(log).grants).agents;
  return named ?? assistantOf(log) ?? rosterOf(log)[0] ?? 'Nobody works here yet.';
}

/** The message shows at once, and its answer becomes due in the same write. */
function chat(log: CompanyLog, sent: Chat): Result {
  const body = sent.body.trim();
  if (!body) return failure('The message is empty.');
  const agent = listenerFor(log, sent);
  if (typeof agent === 'string') return failure(agent);

  const { ticketId } = sent;
  const isToAll = sent.to === 'all' && !ticketId;
  const ticket = log.office().tickets.find(({ ref }) => ref.id === ticketId);
  // The empty list of people limits this search to projects.
  const [named] = findMentions(body, [], companyOf(log).grants).projects;
  // The ticket's project wins over one named in the text, and that one over the project sent
  // along.
  const about = ticket?.ref.projectId ?? (named ?? grantOf(log, sent.projectId))?.projectId;
  // The assistant looks at a project only when it is asked about one.
  const home = agent.position === 'assistant' ? undefined : homeOf(log, agent)?.projectId;
  // The errand may fall back to the agent's home project, but the message below is tagged only
  // with a project it is really about.
  const projectId = about ?? home;
  const messageId = randomUUID();
  // One key for each place and agent, such as "reply-all-a1" or "reply-chat-a1": a second message
  // in the same place is recorded under the same errand key.
  const id = `reply-${ticketId ?? (isToAll ? 'all' : 'chat')}-${agent.id}`;
  const errand: Reply = {
    ...{
      kind: 'reply' as const,
      id,
      agentId: agent.id,
      why: 'Answering you',
      text: body,
      messageId,
    },
    ...(projectId && { projectId }),
    ...(ticketId && { ticketId }),
    ...(isToAll && { isToAll }),
  };
  const message: News = {
    kind: 'crew.message',
    message: {
      ...{ id: messageId, from: 'user', to: isToAll ? 'all' : agent.id, kind: 'message', body },
      ...(ticketId && { ticketId }),
      ...(about && { crewRunId: `crew-${about}` }),
    },
  };
  log.write([message], recordAs(`errand:${id}`, errand));
  return done;
}

/** What the user says to people of the company. */
export function startTalk({ router }: Pick<HostCore, 'router'>, log: CompanyLog): Stop {
  return stopAll([
    router.register(IPC.hq.chat, (_, message) => chat(log, message)),
    router.register(IPC.hq.endChat, (_, agentId) => {
      const isTalking = log.office().agents[agentId]?.talking !== undefined;
      if (isTalking) log.write([{ kind: 'chat.closed', agentId }]);
      return done;
    }),
  ]);
}
