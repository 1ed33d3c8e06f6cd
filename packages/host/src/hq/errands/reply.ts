/*
 * Answers a message from the user to an agent. `ask` builds the brief and a check of the answer,
 * `finish` carries out the actions and writes the reply, and `giveUp` sends the reason when no
 * answer came. Both the check and `finish` put the actions through `doActions`, but only `finish`
 * hands on the resulting news and records. They use the same asker and the same `wanted` filter,
 * so they judge the same actions.
 */
import type { CrewMessage } from '@brenvik/shared-types';
import { type Asker, doActions, tellActions } from '../actions';
import type { AgentAnswer } from '../askAgent';
import { actionsOf, answerForm, questionOf } from '../briefs/answer';
import { quoted, READING, sections } from '../briefs/facts';
import type { CompanyLog, News } from '../companyLog';
import { agentOf } from '../people';
import type { ErrandFacts, ErrandKind } from './errandKind';
import type { Reply } from './errands';
import { companyFacts, personFacts, ticketStory } from './overview';

const MOST_MESSAGES = 40;
const MOST_CHARS = 20_000;

/**
 * The user wrote this message, so whatever the agent does in return counts as asked for.
 */
const askerOf = ({ agent, errand }: Pick<ErrandFacts<Reply>, 'agent' | 'errand'>): Asker => ({
  ...{ agent, projectId: errand.projectId, isAsked: true },
});

/**
 * The order of the cases matters: a ticket's conversation takes in everybody's messages on that
 * ticket, whoever they are addressed to. Without a ticket, a message to all brings in what was
 * said to all and this agent's replies to the user; otherwise only the talk between the two
 * counts.
 */
function belongs(message: CrewMessage, { agentId, ticketId, isToAll }: Reply): boolean {
  const { from, to } = message;
  if (ticketId) return message.ticketId === ticketId;
  if (isToAll) return to === 'all' || (from === agentId && to === 'user');
  return (from === 'user' && to === agentId) || (from === agentId && to === 'user');
}

function conversation(log: CompanyLog, errand: Reply): string {
  const nameOf = (id: string) => (id === 'user' ? 'User' : (agentOf(log, id)?.name ?? id));
  // Both limits keep the end. The cut by characters may start in the middle of an old message, but
  // the last one, which is to be answered, survives.
  return log
    .office()
    .messages.filter((message) => belongs(message, errand))
    .slice(-MOST_MESSAGES)
    .map(({ from, body }) => `${nameOf(from)}: ${body}`)
    .join('\n\n')
    .slice(-MOST_CHARS);
}

const TASK =
  'The user has written to you. Answer the last message as a colleague would: directly, briefly, in plain words, and in the language in which they write. Say only what you know from here or have looked up, and ask when you need to know something. If they want work done that changes files, open a ticket for it, because you cannot change anything in this conversation.';

const PLAIN = { reply: 'The list is sorted by name since this morning.', actions: [] };
const ORDERED = {
  reply: 'I have put it on the board.',
  actions: [
    { type: 'open_ticket', title: 'Sort the list by date', text: 'The newest comes first.' },
  ],
};

function messageFrom({ errand }: Pick<ErrandFacts<Reply>, 'errand'>, body: string, isAsk = false) {
  const { agentId: from, messageId, ticketId, projectId, isToAll } = errand;
  // `ticketId` is set only when there is one. `crewRunId` needs a project and also a ticket or a
  // message to all, so a private talk gets none.
  const message: News = {
    kind: 'crew.message',
    message: {
      ...{ id: `reply-${messageId}`, from, to: 'user', kind: isAsk ? 'ask' : 'answer', body },
      ...(ticketId && { ticketId }),
      ...(projectId && (ticketId || isToAll) && { crewRunId: `crew-${projectId}` }),
    },
  };
  return message;
}

/** Answers a message of the user's. Someone at work does it beside the work. */
export const reply: ErrandKind<Reply> = {
  ask(facts) {
    const { log, errand, agent } = facts;
    const asker = askerOf(facts);
    const ticket = log.office().tickets.find(({ ref }) => ref.id === errand.ticketId);
    // Lives as long as this one question, so the agent is sent back at most once. If actions are
    // refused again, the answer passes and `finish` lists them.
    let hasTold = false;
    return {
      may: READING,
      /** The reply would say that something was done. So the person hears once why it was not. */
      check(answer) {
        // Only the refusals are used here. News and records are dropped, since the agent may still
        // change the answer.
        const { refused } = doActions(log, asker, wanted(answer), facts);
        if (refused.length === 0 || hasTold) return undefined;
        hasTold = true;
        return `Nothing has been done yet, because of this: ${refused.join('; ')}. Leave such actions out, and say it in your reply.`;
      },
      brief: sections(
        TASK,
        agent.position === 'assistant' && companyFacts(log),
        agent.position !== 'assistant' && personFacts(log, agent.id),
        ticket && ticketStory(log, ticket),
        quoted('conversation', conversation(log, errand)),
        tellActions(log, asker),
        answerForm(PLAIN, ORDERED),
      ),
    };
  },
  finish(facts) {
    const { log, answer } = facts;
    const { news = [], records, refused } = doActions(log, askerOf(facts), wanted(answer), facts);
    const question = questionOf(answer);
    // The question is added only if the reply does not already contain it, or the user would read
    // it twice.
    const body = sections(
      answer.reply,
      question && !answer.reply.includes(question) && question,
      refused.length > 0 && ['Not done:', ...refused.map((why) => `- ${why}`)].join('\n'),
    );
    // A reply that ends in a question mark counts as a question even without an `ask_user` action.
    const isAsk = question !== undefined || answer.reply.trimEnd().endsWith('?');
    return { news: [...news, messageFrom(facts, body || 'Done.', isAsk)], records };
  },
  giveUp: (facts, reason) => ({ news: [messageFrom(facts, `I cannot answer now: ${reason}`)] }),
};

/**
 * Questions to the user are taken out because they travel in the message itself. `includes`
 * compares by identity, so `actionsOf` has to return the answer's own objects.
 */
const wanted = (answer: AgentAnswer) => {
  const questions = actionsOf(answer, 'ask_user');
  return answer.actions.filter((action) => !questions.includes(action));
};
