/*
 * Finds what is due for the tickets of space rooms and carries it out. createRoomRoad picks the
 * tickets that still need something, and stepFor turns each into at most one step: find a doer,
 * make, look over, offer, tidy up or take back. The steps return news and records, and the `room`
 * part of the ticket's record carries the state between them: the snapshots `first`, `before` and
 * `after`, the reply and the approvals. What comes next is worked out from the log on each pass,
 * so nothing has to be remembered in memory.
 */
import { mkdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import {
  isSpaceRoom,
  type OfficeTicket,
  type ProjectGrant,
  type StaffAgent,
  type TicketStage,
} from '@brenvik/shared-types';
import { PRIVATE_FOLDER } from '@brenvik/state';
import { isInFolder } from '../../agents/mayAct';
import { questionOf } from '../briefs/answer';
import { sections } from '../briefs/facts';
import { roomBrief, roomReviewBrief } from '../briefs/room';
import { verdictOf } from '../briefs/verdict';
import type { CompanyLog } from '../companyLog';
import type { Due, DueSource, Outcome, StepWork } from '../engine';
import type { ErrandTools } from '../errands/errandRoad';
import { companyFacts, recentFacts } from '../errands/overview';
import { copyInto } from '../folders';
import { agentOf, companyOf, isOpen, makerOf, teamOf } from '../people';
import { askUser, exchangesOf, isAsking, tellExchanges } from '../questions';
import { recordAs } from '../records';
import { openRuns } from '../runs';
import { moved, needsYou, stepOf, told, tooOften } from '../steps/ticketStep';
import type { RoomWork, TicketFile } from '../ticketFile';
import { roomFolder } from './openRoom';
import type { RoomStates } from './roomStates';

const MOST_ROUNDS = 6;
const WORKING: ReadonlySet<TicketStage> = new Set(['in-progress', 'changes-requested']);

interface RoomTools extends ErrandTools {
  readonly states: RoomStates;
}
interface Facts {
  readonly tools: RoomTools;
  readonly log: CompanyLog;
  readonly ticket: OfficeTicket;
  readonly file: TicketFile;
  readonly grant: ProjectGrant;
  readonly folder: string;
}

const fileOf = (log: CompanyLog, { ref }: OfficeTicket): TicketFile =>
  log.record(`ticket:${ref.id}`) ?? {};
/**
 * Merges into the record as the log holds it now, not into `facts.file`, which was read before the
 * run, so that changes noted meanwhile are kept. A field given as undefined replaces the old
 * value.
 */
const withFile = ({ log, ticket }: Facts, change: Partial<TicketFile>) =>
  recordAs(`ticket:${ticket.ref.id}`, { ...fileOf(log, ticket), ...change });
const withRoom = (facts: Facts, change: Partial<RoomWork>) =>
  withFile(facts, { room: { ...fileOf(facts.log, facts.ticket).room, ...change } });

/** A run is under way, or has been killed: the files are neither as before nor as they should be. */
const isUnfinished = ({ room }: TicketFile) => room?.before !== undefined && !room.after;

/** The work of a room: somebody does it, others look it over, and the user gets a report with the files. */
export const createRoomRoad =
  (tools: RoomTools): DueSource =>
  (log) => {
    const rooms = companyOf(log).grants.filter(isSpaceRoom);
    if (rooms.length === 0) return [];
    const byId = new Map(rooms.map((room) => [room.projectId, room]));
    const { tickets } = log.office();
    const ofRooms = tickets.flatMap((ticket, index): (Facts & { readonly rank: number })[] => {
      const grant = byId.get(ticket.ref.projectId);
      if (!grant) return [];
      const file = fileOf(log, ticket);
      // This matters for closed tickets only. They drop out when they have no room work or it is
      // delivered, unless `isUnwanted` asks for the way back.
      const isOver = !file.room || (file.room.isDelivered && !file.room.isUnwanted);
      if (!isOpen(ticket) && isOver) return [];
      const folder = grant.path ?? roomFolder(log, grant.projectId);
      const urgency = isUnfinished(file) ? 0 : ticket.detail.urgent ? 1 : 2;
      // Urgency outweighs the place in the list: at index 3, an unfinished run gets 3, an urgent
      // ticket 1,000,003 and any other 2,000,003.
      return [{ tools, log, ticket, file, grant, folder, rank: urgency * 1_000_000 + index }];
    });
    // What a killed run has left is cleared away before others begin in the same folder.
    const taken = new Map(
      ofRooms
        .filter(({ file }) => isUnfinished(file))
        .map(({ folder, ticket }) => [folder, ticket]),
    );
    return ofRooms.flatMap(({ rank, ...facts }) => {
      const holder = taken.get(facts.folder);
      // Comparing by identity works because both tickets come from the same list of this pass.
      // Only the working stages wait, so finding a doer, tidying and taking back are not held up.
      const waits = holder && holder !== facts.ticket && WORKING.has(facts.ticket.stage);
      const step = waits ? undefined : stepFor(facts);
      return step ? [{ rank, ...step }] : [];
    });
  };

/**
 * The order of the checks matters. Taking back comes first, even for a closed ticket, and tidying
 * and finding a doer come before the pause, the open question and the spending limits. Those
 * therefore hold back making, reviewing and offering, but not the clean-up.
 */
function stepFor(facts: Facts): Omit<Due, 'rank'> | undefined {
  const { tools, log, ticket, file, grant, folder } = facts;
  const { id: ticketId, projectId } = ticket.ref;
  const id = stepOf(ticket);
  const stop = (reason: string): Outcome => ({
    news: [moved(ticket, 'stopped', { note: needsYou(reason) })],
  });
  const due = { id, subject: ticketId, giveUp: stop };
  if (file.room?.isUnwanted) {
    const act = () => takeBack(facts);
    // Giving up forgets the wish as well, since a lasting `isUnwanted` would make this step due
    // again on every pass.
    return { ...due, id: `${id}:back`, folder, act, giveUp: () => forget(facts) };
  }
  if (!isOpen(ticket)) return tidy(facts);
  if (ticket.stage === 'intake') {
    const doer = doerOf(facts);
    const outcome = doer
      ? { news: [moved(ticket, 'in-progress', { assignee: doer.id })] }
      : stop(`nobody works in ${grant.name}. Hire someone first`);
    return { ...due, act: async () => outcome };
  }
  if (!WORKING.has(ticket.stage) || log.record('paused') || isAsking(log, ticketId))
    return undefined;

  const reviewer = nextReviewer(facts);
  const { room = {} } = file;
  // An `after` from another step does not count as made, nor does one that was taken when the doer
  // asked a question. For a step `s`, the id is `s` until the files are made, then `s:` with the
  // id of each reviewer in turn, and `s:offer` when no reviewer is left.
  const isMade = room.step === id && room.after !== undefined && !room.isAsking;
  const step = isMade ? `${id}:${reviewer?.id ?? 'offer'}` : id;
  const isRunning = openRuns(log, step).length > 0;
  // The limits apply only to a step without an open run, so one that has begun can go on. A spent
  // project stops the ticket with a reason, while a spent company only leaves the step out for
  // now.
  if (!isRunning && tools.isProjectSpent(projectId)) {
    const reason = `${grant.name} has reached its daily spending limit`;
    return { ...due, id: `${id}:limit`, act: async () => stop(reason) };
  }
  if (!isRunning && tools.isCompanySpent()) return undefined;
  // One piece of work at a time changes the folder, or nobody could tell what came of which.
  const alone = { ...due, id: step, folder };
  if (!isMade) {
    const doer = agentOf(log, ticket.assignee) ?? doerOf(facts);
    if (!doer) return { ...due, act: async () => stop(`nobody works in ${grant.name}`) };
    return { ...alone, agentId: doer.id, act: (work) => make(facts, doer, work) };
  }
  if (!reviewer) return { ...alone, act: () => offer(facts) };
  return { ...alone, agentId: reviewer.id, act: (work) => lookOver(facts, reviewer, work) };
}

/**
 * The person asked for wins: the first of `prefer`, or `direct` when there is no preference.
 * Without such a person, it is makerOf's choice among the team without assistants, then the first
 * of them, and undefined if nobody is left.
 */
function doerOf({ log, file, grant }: Facts): StaffAgent | undefined {
  const asked = agentOf(log, file.prefer?.[0] ?? file.direct);
  const team = teamOf(log, grant).filter(({ position }) => position !== 'assistant');
  return asked ?? makerOf(team) ?? team[0];
}
/**
 * Reviewers come one after another. With A and B on the team, A's approval gives `['A']` and B is
 * next; after B there is nobody, and stepFor goes on to the offer.
 */
const nextReviewer = ({ log, ticket, file, grant }: Facts) =>
  teamOf(log, grant).find(
    ({ id, reviews }) => reviews && id !== ticket.assignee && !file.room?.approvedBy?.includes(id),
  );

/** The doer's turn. */
async function make(facts: Facts, agent: StaffAgent, work: StepWork): Promise<Outcome> {
  const { tools, log, ticket, grant, file, folder } = facts;
  const { states } = tools;
  const { key, projectId, id: subject } = ticket.ref;
  const { runId, signal, insist, note } = work;
  await mkdir(folder, { recursive: true, mode: PRIVATE_FOLDER });
  const exchanges = exchangesOf(log, subject);
  const step = stepOf(ticket);
  // A run that was paused or killed began in this state.
  const { room = {} } = file;
  // A new snapshot at this point would take the half-made files for the starting state, and
  // `clear` could no longer remove them.
  const begun = isUnfinished(file) && room.step === step ? room.before : undefined;
  const before = begun ?? (await states.take(folder));
  // Kept through all rounds, so that the report lists, and taking back undoes, the work of the
  // whole ticket and not just of the last round.
  const first = room.first ?? before;
  const clear = async () => states.takeBack(folder, before, await states.take(folder));
  // This has to be noted before the agent begins: `before` without `after` is how a later pass
  // recognises a killed run. The approvals are emptied because they were given to the previous
  // files.
  note(withRoom(facts, { step, before, first, after: undefined, approvedBy: [] }));

  const { brief, ...asked } = roomBrief(ticket, grant, file);
  // After a question, the latest answer goes along, or the fixed sentence if there is none. In any
  // other turn `said` is falsy and no reply is passed.
  const said = room.isAsking && (exchanges.at(-1)?.answer || 'Decide this yourself.');
  try {
    insist();
    const answer = await tools.askAgent({
      ...{ agent, runId, signal, projectId, folder, reason: key, ticket: key, ...asked },
      brief: sections(
        brief,
        agent.template === 'reporter' && sections(companyFacts(log), recentFacts(log)),
        tellExchanges(exchanges),
      ),
      prepare: clear,
      ...(said && { userReply: said }),
    });
    const after = await states.take(folder);
    const question = questionOf(answer);
    if (!question) {
      return { records: withRoom(facts, { after, reply: answer.reply, isAsking: undefined }) };
    }
    // Others may work in the room until the user has answered.
    const asking = askUser(log, { subject, agentId: agent.id, text: question, projectId, key });
    // With `after` set, the room no longer counts as unfinished and others may use the folder.
    // With `isAsking` set, it does not count as made either, so the doer's turn comes again after
    // the answer, starting from a new snapshot that includes what others did.
    const records = { ...asking.records, ...withRoom(facts, { after, isAsking: true }) };
    return { ...asking, records };
  } catch (error) {
    // It may take hours until this can go on, and others wait for the folder.
    if (!signal.aborted) {
      // The files go back first and the mark goes second, because without `before` the way back
      // would be lost. An aborted run skips both, stays unfinished, and is resumed from the same
      // `before`.
      await clear();
      note(withRoom(facts, { before: undefined }));
    }
    throw error;
  }
}

/** Someone else reads the result, and mends small things. */
async function lookOver(facts: Facts, agent: StaffAgent, work: StepWork): Promise<Outcome> {
  const { tools, ticket, grant, folder, file } = facts;
  const { key, projectId } = ticket.ref;
  const { runId, signal } = work;
  const answer = await tools.askAgent({
    ...{ agent, runId, signal, projectId, folder, ticket: key, reason: `${key} review` },
    ...roomReviewBrief(ticket, grant, file.room?.reply ?? ''),
    author: ticket.assignee,
  });
  // The reviewer may have changed files too, and a new `after` makes those changes part of the
  // ticket's work, for the report as well as for taking back.
  const after = await tools.states.take(folder);
  const verdict = verdictOf(answer);
  if (verdict?.isFine) {
    const approvedBy = [...(file.room?.approvedBy ?? []), agent.id];
    return { records: withRoom(facts, { after, approvedBy }) };
  }
  // An answer without a verdict counts as a request for changes, with this sentence as its note.
  const note = verdict?.comments.join('\n') ?? 'The answer held no verdict.';
  // With 5 rounds behind it the ticket goes back to the doer once more; with 6 it stops and waits
  // for the user.
  const isTooOften = ticket.reviewRounds >= MOST_ROUNDS;
  const move = isTooOften
    ? moved(ticket, 'stopped', { note: tooOften(note) })
    : moved(ticket, 'changes-requested', { actor: agent.id, note });
  return { news: [move], records: withRoom(facts, { after }) };
}

/** The report waits for the user, with all files that the ticket has made. */
async function offer(facts: Facts): Promise<Outcome> {
  const { tools, ticket, file, folder } = facts;
  const { id: ticketId, key, title, description = '', projectId } = ticket.ref;
  const { first = '', after = '', reply = '' } = file.room ?? {};
  const attachments = await tools.states.made(folder, first, after);
  const offers = (file.offers ?? 0) + 1;
  // For the ticket `hq#T-1` the first report is `inbox-space-hq#T-1` and the second ends in `-r2`,
  // so a later report does not take the id of an earlier one.
  const id = `inbox-space-${ticketId}${offers > 1 ? `-r${offers}` : ''}`;
  const agentId = ticket.assignee ?? '';
  // The first paragraph only: `It is ready.\n\nTwo pages.` gives `It is ready.`. An empty reply
  // gives an empty summary, and the message below then shows the title.
  const summary = reply.trim().split('\n\n', 1)[0] ?? '';
  const common = { id, agentId, projectId, title: `${key} · ${title}`, summary, body: reply };
  const body = summary || title;
  const message = { id: `ready-${id}`, from: agentId, to: 'user', body, ticketId } as const;
  return {
    news: [
      {
        kind: 'inbox.added',
        item: { ...common, kind: 'report', task: { title, description }, attachments },
      },
      {
        kind: 'crew.message',
        message: { ...message, kind: 'status', crewRunId: `crew-${projectId}` },
      },
      told(ticket, { inboxItemId: id }),
      moved(ticket, 'awaiting-approval', { actor: agentId || undefined }),
    ],
    records: withFile(facts, { offers }),
  };
}

/** What a closed ticket still needs: its files in the user's folders, or its unfinished ones out of the way. */
function tidy(facts: Facts): Omit<Due, 'rank'> | undefined {
  const { tools, log, ticket, file, grant, folder } = facts;
  if (!file.room || file.room.isDelivered) return undefined;
  const delivered = (): Outcome => ({ records: withRoom(facts, { isDelivered: true }) });
  const id = `${stepOf(ticket)}:tidy`;
  const due = { id, subject: ticket.ref.id, folder, giveUp: delivered };
  if (ticket.stage !== 'done') {
    const from = thrownAwayFrom(ticket, file);
    if (!from) return undefined;
    // With all three snapshots gone, thrownAwayFrom finds nothing any more, and this step does not
    // become due again.
    const over = (): Outcome => ({
      records: withRoom(facts, { first: undefined, before: undefined, after: undefined }),
    });
    const act = async () => {
      // The `after` of a finished run marks where the ticket's own work ends, so later changes by
      // others stay. Half a run has none, and the folder as it is now takes its place.
      const until = file.room?.after ?? (await tools.states.take(folder));
      await tools.states.takeBack(folder, from, until);
      return over();
    };
    return { ...due, act, giveUp: over };
  }
  return {
    ...due,
    async act() {
      const item = log.office().inbox.find((one) => one.id === ticket.detail.inboxItemId);
      // Only files at the top of the room are copied: `may.md` goes to the user's folders,
      // `drafts/1.txt` stays in the room. Without an inbox item the list is empty, and the ticket
      // still counts as delivered.
      const finished = (item?.attachments ?? []).filter(({ name }) => !name.includes('/'));
      for (const target of grant.folders ?? []) {
        if (!target.write) continue;
        for (const { path } of finished) {
          // Since then, somebody may have put a link in its place.
          if (!(await isInFolder(folder, path))) continue;
          // After a restart, the same copy is there already.
          if (!(await isSame(path, join(target.path, basename(path)))))
            await copyInto(target.path, path);
        }
      }
      return delivered();
    },
  };
}

/** What the user has stopped before a report came is no good to anybody, and neither is half a run. */
function thrownAwayFrom({ stage, history }: OfficeTicket, { room, offers }: TicketFile) {
  // A user's stop before the first offer undoes all rounds, back to `first`. In other cases only a
  // run without `after` is undone, back to its own `before`, and finished work stays.
  const isUnwanted = stage === 'stopped' && history.at(-1)?.actor === 'user' && !offers;
  if (isUnwanted) return room?.first;
  return room?.after ? undefined : room?.before;
}

async function isSame(file: string, other: string): Promise<boolean> {
  const [mine, theirs] = await Promise.all(
    [file, other].map((path) => readFile(path).catch(() => undefined)),
  );
  // A file that cannot be read never counts as the same, so a missing copy leads to copying.
  return mine !== undefined && theirs !== undefined && mine.equals(theirs);
}

/** The user wants the room as it was before this ticket. */
async function takeBack(facts: Facts): Promise<Outcome> {
  const { tools, file, folder } = facts;
  const { first, after } = file.room ?? {};
  // Both snapshots are needed to tell the ticket's changes from those of others. If one is
  // missing, the files stay as they are and only the wish is cleared.
  if (first && after) await tools.states.takeBack(folder, first, after);
  return forget(facts);
}
/**
 * Dropping `first` as well lets a later turn of the doer begin with a new starting point.
 */
const forget = (facts: Facts): Outcome => ({
  records: withRoom(facts, { isUnwanted: undefined, first: undefined }),
});
