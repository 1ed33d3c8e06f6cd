/*
 * Runs a task that nobody is waiting for in a conversation, and files the result as a report in
 * the inbox. `ask` writes the brief from the task, its cause and what the agent may know; `finish`
 * carries out the actions and builds the report from the reply and the refusals.
 */
import { randomUUID } from 'node:crypto';
import { type Asker, doActions, tellActions } from '../actions';
import { ASK_USER, answerForm } from '../briefs/answer';
import { quoted, sections, TRYING } from '../briefs/facts';
import { grantOf } from '../people';
import type { ErrandFacts, ErrandKind } from './errandKind';
import type { Task } from './errands';
import { companyFacts, personFacts } from './overview';

/**
 * A task that the agent thought of itself does not count as asked for, unlike a reply to the user.
 */
const askerOf = ({ agent, errand }: Pick<ErrandFacts<Task>, 'agent' | 'errand'>): Asker => ({
  ...{ agent, projectId: errand.projectId, isAsked: !errand.isOwnIdea },
});

const ORDERED = {
  reply: 'One link of 40 is broken. I have opened a ticket.',
  actions: [{ type: 'open_ticket', title: 'Mend the link to the map', text: 'It is on page 3.' }],
};

/** Work that comes by a schedule or an event. It ends in a report, and in tickets where something is to be changed. */
export const task: ErrandKind<Task> = {
  ask(facts) {
    const { log, errand, agent } = facts;
    // The assistant sees the whole company, everyone else only their own work.
    const isAssistant = agent.position === 'assistant';
    return {
      may: TRYING,
      brief: sections(
        'You were called for this task. Look at what you need, and report what you found. You cannot change files now: open a ticket for what should be changed. "reply" is the report that the user reads. When there is nothing worth their time, leave it empty.',
        quoted('task', errand.text),
        quoted('why-now', errand.why),
        isAssistant ? companyFacts(log) : personFacts(log, agent.id),
        tellActions(log, askerOf(facts)),
        answerForm({ reply: 'All 40 links of the page work.', actions: [] }, ORDERED, ASK_USER),
      ),
    };
  },
  finish(facts) {
    const { log, errand, agent, answer } = facts;
    const done = doActions(log, askerOf(facts), answer.actions, facts);
    const { news = [], records, refused } = done;
    // The separator also follows the heading: two refusals `a` and `b` give "Not done:", "- a" and
    // "- b" on three lines.
    const notDone = refused.length > 0 && ['Not done:', ...refused].join('\n- ');
    const body = sections(answer.reply, notDone);
    // An empty reply without refusals adds no report, but what the actions did is still handed on.
    if (!body) return { news, records };
    const { projectId, text } = errand;
    // The title comes from the first line of the task, not of the reply, so repeated runs of a
    // task share it.
    const title = (text.split('\n', 1)[0] ?? '').slice(0, 90);
    const place = grantOf(log, projectId)?.name;
    return {
      news: [
        ...news,
        {
          kind: 'inbox.added',
          item: {
            ...{ id: `inbox-auto-${randomUUID()}`, kind: 'report', agentId: agent.id, body },
            title: place ? `${place} · ${title}` : title,
            summary: (answer.reply.split('\n', 1)[0] ?? '').slice(0, 200),
            ...(projectId && { projectId, task: { title, description: text } }),
          },
        },
      ],
      records,
    };
  },
};
