/*
 * Turns finished tickets into learning steps for the person who did them. A ticket passes two
 * steps, remembered in its `growth:` record: first `mapped`, where the person may be asked for a
 * map of the project, then `over`, with praise or a lesson from the lead. Every outcome, also that
 * of giving up, writes the record, or the same step would come due again. Maps and lessons
 * themselves are kept on the person in the roster.
 */
import { type OfficeTicket, type StaffAgent, textOf } from '@brenvik/shared-types';
import type { AgentAction } from '../askAgent';
import { actionsOf, answerForm } from '../briefs/answer';
import { quoted, READING, sections } from '../briefs/facts';
import type { CompanyLog, News, Records } from '../companyLog';
import type { Due, DueSource, Outcome, StepWork } from '../engine';
import { agentOf, folderOf, grantOf, leadOf, rosterOf } from '../people';
import { recordAs } from '../records';
import { openRuns } from '../runs';
import { deskFolder, type ErrandTools } from './errandRoad';

/**
 * Counts for each list by itself: the lessons of one project's map, and the person's own.
 */
const MOST_LESSONS = 20;
const MOST_MAP = 6000;
/** After everything that somebody waits for. */
const LAST = Number.MAX_SAFE_INTEGER;

/**
 * The example for the answer. Its field names have to stay the ones that `drawMap` reads.
 */
const MAP = {
  reply: '',
  actions: [
    {
      type: 'map',
      text: 'src/pages: one file for each page\nnpm test: all tests, 20 seconds\nDates are stored in UTC',
      lesson:
        'The styles of the phone app are separate. Leave it empty when there was nothing new.',
    },
  ],
};
const LESSON = {
  reply: 'Try the empty list before you hand a change over.',
  actions: [{ type: 'lesson', text: 'Try each change with an empty list and a long one.' }],
};

interface Work {
  readonly ticket: OfficeTicket;
  readonly agent: StaffAgent;
  readonly projectId: string;
}

/** What one person has finished: a part, or a ticket without parts. */
function finished(log: CompanyLog): readonly Work[] {
  const { tickets } = log.office();
  // A ticket whose record says `mapped` stays in, because its second step is still open.
  const fresh = tickets.filter(
    ({ stage, assignee, ref }) =>
      stage === 'done' && assignee && log.record(`growth:${ref.id}`) !== 'over',
  );
  if (fresh.length === 0) return [];
  // Ids of tickets that have parts. A part `hq#T-1.1` with the parent `hq#T-1` puts `hq#T-1` in
  // here, so the part counts as work and the whole does not.
  const wholes = new Set(tickets.map(({ ref }) => ref.parentId));
  return fresh.flatMap((ticket) => {
    const { id, projectId } = ticket.ref;
    const agent = agentOf(log, ticket.assignee);
    return agent && !wholes.has(id) && grantOf(log, projectId)
      ? [{ ticket, agent, projectId }]
      : [];
  });
}

/** Also forgets the tickets that were deleted. */
function grown(log: CompanyLog, { ref }: OfficeTicket, growth: 'mapped' | 'over'): Records {
  const ids = new Set(log.office().tickets.map((ticket) => ticket.ref.id));
  // What follows the prefix is the ticket's id: `growth:hq#T-1.1` belongs to `hq#T-1.1`. Without
  // this the records of deleted tickets would pile up.
  const gone = log.names('growth:').filter((name) => !ids.has(name.slice('growth:'.length)));
  const forgotten = Object.fromEntries(gone.map((name) => [name, undefined]));
  return { ...forgotten, ...recordAs(`growth:${ref.id}`, growth) };
}

/**
 * Gives the whole roster back with one person changed. It has to be called after the answer is in,
 * so that it starts from the roster of that moment.
 */
const changed = (log: CompanyLog, agent: StaffAgent, fields: Partial<StaffAgent>) => ({
  roster: rosterOf(log).map((one) => (one.id === agent.id ? { ...one, ...fields } : one)),
});
/**
 * A new lesson goes to the end, and with a 21st the oldest drops out. An empty or already known
 * one leaves the list as it is.
 */
const together = (known: readonly string[] = [], lesson = '') =>
  lesson && !known.includes(lesson) ? [...known, lesson].slice(-MOST_LESSONS) : known;
/**
 * A missing action or field becomes an empty string. Trimming comes before cutting, so outer
 * blanks do not use up the limit.
 */
const words = (action: AgentAction | undefined, field: string, most: number) =>
  textOf(action?.[field])?.trim().slice(0, most) ?? '';

/** People learn from their work: a map of each project, and what their lead tells them in a one-to-one. */
export const growthRoad =
  (tools: ErrandTools): DueSource =>
  (log) =>
    finished(log).flatMap((work): Due[] => {
      const { ticket, agent, projectId } = work;
      // `finished` has already dropped what is `over`, so a record found here can only mean that
      // the first step is done.
      const next = log.record(`growth:${ticket.ref.id}`) ? 'over' : 'mapped';
      const id = `${next}-${ticket.ref.id}`;
      const skip = (): Outcome => ({ records: grown(log, ticket, next) });
      // The step is part of the id, which keeps the two steps of a ticket apart: `mapped-hq#T-1.1`
      // and `over-hq#T-1.1`. Giving up counts the step as done, so a failing question costs one
      // lesson and does not hold the ticket.
      const due = { id, subject: id, rank: LAST, giveUp: skip };

      const lead = leadOf(log, grantOf(log, projectId), ticket);
      const cameBack = ticket.reviewRounds + ticket.qaRounds > 0;
      // Whom to ask, if anybody. A map with an empty text counts as none, so the next finished
      // ticket asks for it again. A lead who did the work alone is not asked to teach themselves.
      const person =
        next === 'mapped'
          ? agent.maps?.[projectId]?.text
            ? undefined
            : agent
          : cameBack && lead?.id !== agent.id
            ? lead
            : undefined;
      // Nobody has to answer, so the step needs no agent and goes on even when the budget is
      // spent.
      if (!person) {
        const news = next === 'over' && !cameBack ? praise(work, lead) : [];
        return [{ ...due, act: async () => ({ news, ...skip() }) }];
      }
      const isSpent = tools.isCompanySpent() || tools.isProjectSpent(projectId);
      // A spent budget stops only new questions: a run that is already open may finish. A pause
      // holds both. No record is written, so the step comes up again later.
      const isHeld = log.record('paused') || (isSpent && openRuns(log, id).length === 0);
      if (isHeld) return [];
      const act = (step: StepWork) =>
        next === 'mapped'
          ? drawMap(tools, log, work, step)
          : talkOver(tools, log, work, person, step);
      return [{ ...due, agentId: person.id, act }];
    });

/** Work that nobody has looked at is no clean pass. */
function praise({ ticket, agent }: Work, lead: StaffAgent | undefined): readonly News[] {
  const { review, qa } = ticket.detail;
  const isChecked = review?.verdict === 'approve' || qa?.verdict === 'pass';
  // Nobody praises themselves, and one passed check, review or QA, is enough.
  if (!lead || lead.id === agent.id || !isChecked) return [];
  const note = `"${ticket.ref.title}" passed the first time.`;
  const facts = { agentId: agent.id, from: lead.id, tone: 'praise', note } as const;
  return [{ kind: 'agent.feedback', ...facts, tickets: [ticket.ref.key] }];
}

async function drawMap(
  { askAgent }: ErrandTools,
  log: CompanyLog,
  { ticket, agent, projectId }: Work,
  { runId, signal }: StepWork,
): Promise<Outcome> {
  const grant = grantOf(log, projectId);
  const answer = await askAgent({
    ...{ agent, runId, signal, projectId, may: READING, isSmall: true },
    ...{
      reason: `Writing down what ${grant?.name} is like`,
      folder: folderOf(grant) ?? deskFolder(log),
    },
    brief: sections(
      'You have finished your first piece of work here. Write your map of the project for the next time: where things are, how it is run and checked, which habits it has, and what to watch for. One fact a line, at most 40 lines, nothing that any project has. Look up what you are not sure of.',
      quoted(
        'your-work',
        `${ticket.ref.title}\n${ticket.detail.files?.map(({ path }) => path).join('\n') ?? ''}`,
      ),
      answerForm(MAP),
    ),
  });
  const [map] = actionsOf(answer, 'map');
  const text = words(map, 'text', MOST_MAP);
  const lesson = words(map, 'lesson', 300);
  // Nothing usable came back. The step still counts as done, and the roster stays untouched.
  if (!text && !lesson) return { records: grown(log, ticket, 'mapped') };
  // The roster may have changed while the agent was answering. Building on the `agent` from before
  // would undo maps and lessons that were added since.
  const now = agentOf(log, agent.id) ?? agent;
  const lessons = together(now.maps?.[projectId]?.lessons, lesson);
  // The new text replaces the old one, while the lessons of this project are carried over and the
  // maps of other projects stay.
  const maps = { ...now.maps, [projectId]: { text, updatedAt: Date.now(), lessons } };
  const mapLines = text.split('\n').filter((line) => line.trim()).length;
  return {
    news: [
      { kind: 'agent.learned', agentId: agent.id, projectId, lesson, mapLines },
      { kind: 'agent.updated', agentId: agent.id },
    ],
    records: { ...changed(log, agent, { maps }), ...grown(log, ticket, 'mapped') },
  };
}

/** The lead says what to do better. It holds for every project. */
async function talkOver(
  { askAgent }: ErrandTools,
  log: CompanyLog,
  { ticket, agent, projectId }: Work,
  lead: StaffAgent,
  { runId, signal }: StepWork,
): Promise<Outcome> {
  // Only the moves that sent the ticket back, each with the reason given for it.
  const notes = ticket.history
    .filter(({ stage }) => stage === 'changes-requested' || stage === 'qa-failed')
    .map(({ note = '' }) => note);
  const answer = await askAgent({
    ...{ agent: lead, runId, signal, projectId, may: READING, isSmall: true },
    ...{ reason: `One-to-one with ${agent.name}`, folder: deskFolder(log) },
    brief: sections(
      `${agent.name} has finished this work after it had come back. Say in one sentence what to do differently from now on, on every project. It is about the habit behind the fault, not about this one place. "reply" is what you say to ${agent.name}.`,
      quoted('work', ticket.ref.title),
      quoted('came-back', notes.join('\n\n')),
      quoted('known-lessons', agent.lessons?.join('\n')),
      answerForm(LESSON),
    ),
  });
  const [action] = actionsOf(answer, 'lesson');
  const lesson = words(action, 'text', 300);
  const records = grown(log, ticket, 'over');
  // Without a lesson there is no feedback either, but the ticket is closed for learning.
  if (!lesson) return { records };
  // Read again after the wait, as in `drawMap`.
  const now = agentOf(log, agent.id) ?? agent;
  // The feedback goes out even if the lesson is already known; only the list does not grow then.
  const facts = { agentId: agent.id, from: lead.id, note: lesson, tickets: [ticket.ref.key] };
  return {
    news: [
      { kind: 'agent.feedback', ...facts, tone: 'improve' },
      { kind: 'agent.updated', agentId: agent.id },
    ],
    records: { ...changed(log, agent, { lessons: together(now.lessons, lesson) }), ...records },
  };
}
