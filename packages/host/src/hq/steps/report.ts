import { questionOf } from '../briefs/answer';
import { reportBrief } from '../briefs/report';
import type { Outcome } from '../engine';
import { readyTree } from '../workspace/ticketTrees';
import { askTheUser } from './askTheUser';
import { offer } from './offer';
import { once, type TicketWork } from './ticketStep';

/** Someone who changes no files was given a ticket. What they find out goes to the user as a report. */
export async function report(work: TicketWork): Promise<Outcome> {
  const { ticket, file } = work;
  const answer = await once(work, 'answer', async () => {
    const trees = await work.trees();
    return work.ask({
      ...reportBrief(ticket, file),
      folder: trees.folder,
      prepare: async () => readyTree(trees, await trees.repository.head()),
    });
  });
  const question = questionOf(answer);
  return question ? askTheUser(work, question) : offer(work, {}, answer.reply);
}
