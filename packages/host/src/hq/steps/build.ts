import { questionOf } from '../briefs/answer';
import { buildBrief } from '../briefs/build';
import type { Outcome } from '../engine';
import { changesFiles } from '../rights';
import { runChecks } from '../workspace/projectChecks';
import { differenceOf, readyTree, startOfPart, type TicketTrees } from '../workspace/ticketTrees';
import { commitTree, setTree } from '../workspace/workingTrees';
import { askTheUser } from './askTheUser';
import { offer } from './offer';
import { passOn } from './passOn';
import { report } from './report';
import { isWhole, once, sendBack, type TicketStep, type TicketWork, told } from './ticketStep';

/** Ends the search for a build: there is none yet. */
class Question extends Error {}

/** Somebody builds a part, or a ticket that was sent straight to them. */
export const build: TicketStep = {
  who: ({ ticket, log }) => log.record('roster')?.find(({ id }) => id === ticket.assignee),
  async act(work): Promise<Outcome> {
    const { ticket, whole, file, agent, insist } = work;
    if (isWhole(ticket) && agent && !changesFiles(agent)) return report(work);
    const { key, title } = ticket.ref;
    const trees = await work.trees();
    const { repository, own, folder } = trees;
    try {
      // An answer without its files is worth nothing, so both are found together: as one commit.
      const { start, tip, reply } = await once(work, 'built', async () => {
        const base = ticket.detail.base ?? (await repository.head());
        const from = await once(work, 'start', async () => ({
          commit: await startOfPart(trees, base, file.built?.start),
        }));
        const answer = await work.ask({
          ...buildBrief(ticket, whole, file),
          folder,
          prepare: () => readyTree(trees, from.commit, file.built?.tip),
        });
        const question = questionOf(answer);
        if (question) throw new Question(question);
        insist();
        const made = await commitTree(repository, own.folder, `${key} · ${title}`);
        return { start: from.commit, tip: made, reply: answer.reply };
      });
      const { tests, isFine } = await check(work, trees, start, tip);
      const found = { ...(await differenceOf(repository, start, tip)), tests };
      // An answer in words has nothing that could be reviewed.
      const isAnswer =
        isWhole(ticket) && ticket.stage === 'in-progress' && found.files.length === 0;
      if (isAnswer) return offer(work, found, reply);
      if (isFine) return passOn(work, found);
      const note = `The project's checks fail.\n${tests.output?.slice(-2000) ?? ''}`;
      return { news: [told(ticket, found), sendBack(work, 'changes-requested', note)] };
    } catch (error) {
      if (error instanceof Question) return askTheUser(work, error.message);
      throw error;
    }
  },
};

/** What also fails without the change is no fault of it. */
async function check(
  work: TicketWork,
  { repository, own, folder }: TicketTrees,
  start: string,
  tip: string,
) {
  const { grant, signal } = work;
  await setTree(repository, own, tip);
  const tests = await runChecks(folder, grant, signal);
  if (tests.ok !== false) return { tests, isFine: true };
  await setTree(repository, own, start);
  const before = await runChecks(folder, grant, signal);
  if (before.ok !== false) return { tests, isFine: false };
  const note = 'The checks failed before this change, too.';
  return { tests: { ...tests, note }, isFine: true };
}
