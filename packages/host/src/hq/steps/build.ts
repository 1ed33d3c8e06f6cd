/*
 * Carries a ticket from its brief to a commit and decides where it goes next. The builder is asked
 * in a prepared working tree, and the result is committed, searched for conflict marks and checked
 * against the project. It then passes on, goes back for changes or, if it is only words, is
 * offered to the user. A question from the builder leaves this path as an exception and ends the
 * turn.
 */
import { questionOf } from '../briefs/answer';
import { buildBrief } from '../briefs/build';
import type { Outcome } from '../engine';
import { changesFiles } from '../rights';
import { differenceOf, readyTree, startOfPart } from '../workspace/ticketTrees';
import { commitTree, unsolvedFiles } from '../workspace/workingTrees';
import { askTheUser } from './askTheUser';
import { checkChange, failureOf } from './checkChange';
import { offer } from './offer';
import { passOn } from './passOn';
import { leadOf } from './plan';
import { report } from './report';
import { isWhole, once, sendBack, type TicketStep, type TicketWork, told } from './ticketStep';

/** Ends the search for a build: there is none yet. */
class Question extends Error {}

/** Somebody builds a part, or a ticket that was sent straight to them. */
export const build: TicketStep = {
  who: ({ ticket, log }) => log.record('roster')?.find(({ id }) => id === ticket.assignee),
  async act(work): Promise<Outcome> {
    const { ticket, whole, file, agent, insist } = work;
    // Somebody who may not change files reports on a whole ticket instead, before a working tree
    // is requested.
    if (isWhole(ticket) && agent && !changesFiles(agent)) return report(work);
    const { key, title } = ticket.ref;
    const trees = await work.trees();
    const { repository, own, folder } = trees;
    try {
      // An answer without its files is worth nothing, so both are found together: as one commit.
      const { start, tip, reply } = await once(work, 'built', async () => {
        const base = ticket.detail.base ?? (await repository.head());
        // The start is settled under a name of its own before anyone is asked, as the asking can
        // still fail or end in a question.
        const from = await once(work, 'start', async () => ({
          commit: await startOfPart(trees, base, file.built?.start),
        }));
        const answer = await work.ask({
          ...buildBrief(ticket, whole, file),
          folder,
          prepare() {
            callForHelp(work);
            return readyTree(trees, from.commit, file.built?.tip);
          },
        });
        const question = questionOf(answer);
        // Thrown before the commit, so a question never counts as a build.
        if (question) throw new Question(question);
        insist();
        const made = await commitTree(repository, own.folder, `${key} · ${title}`);
        return { start: from.commit, tip: made, reply: answer.reply };
      });
      // Looked for before the project's checks run, so a half-merged build goes back with the
      // names of its files.
      const unsolved = await unsolvedFiles(repository, tip);
      if (unsolved.length > 0) {
        const note = `Marks of a conflict are left in ${unsolved.join(', ')}.`;
        return { news: [sendBack(work, 'changes-requested', note)] };
      }
      const { tests, isFine } = await checkChange(work, trees, start, tip);
      const found = { ...(await differenceOf(repository, start, tip)), tests };
      // An answer in words has nothing that could be reviewed.
      const isAnswer =
        isWhole(ticket) && ticket.stage === 'in-progress' && found.files.length === 0;
      // Stands before the test of isFine: without changed files, failing checks are no reason to
      // send an answer back.
      if (isAnswer) return offer(work, found, reply);
      if (isFine) return passOn(work, found);
      const back = sendBack(work, 'changes-requested', failureOf(tests));
      // The findings are told along with the return, so the failed checks stay visible on the
      // ticket.
      return { news: [told(ticket, found), back] };
    } catch (error) {
      if (error instanceof Question) return askTheUser(work, error.message);
      throw error;
    }
  },
};

/** A part that has come back so often needs another head. */
const STUCK_ROUNDS = 3;

function callForHelp(work: TicketWork): void {
  const { log, ticket, agent, runId } = work;
  const lead = leadOf(work);
  // Both kinds of return count together: 2 reviews and 1 QA round reach the limit of 3, while 1
  // and 1 do not. A lead who builds has nobody further up to call.
  if (ticket.reviewRounds + ticket.qaRounds < STUCK_ROUNDS || !agent || lead?.id === agent.id)
    return;
  const detail = `Stuck on ${ticket.ref.key}`;
  const of = { agentId: agent.id, runId, peer: lead?.id };
  // Only announces a meeting phase for this run; the builder stays the same.
  log.write([{ kind: 'run.phase', ...of, phase: 'meeting', detail }]);
}
