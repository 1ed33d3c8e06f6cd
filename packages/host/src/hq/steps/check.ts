/*
 * Has a second person judge a build, once as a review and once as a test. Both steps share ask,
 * which sets the developer's tree to the built commit, puts the brief to the agent and reads a
 * verdict from the answer. A fine verdict passes the ticket on with the findings; anything else
 * records them and sends the ticket back.
 */
import { reviewBrief } from '../briefs/review';
import { testBrief } from '../briefs/test';
import { verdictOf } from '../briefs/verdict';
import { setTree } from '../workspace/workingTrees';
import { passOn } from './passOn';
import { once, sendBack, type TicketStep, type TicketWork, told } from './ticketStep';

/** Someone other than the developer looks at the build, in the developer's tree. */
async function ask(work: TicketWork, brief: typeof reviewBrief) {
  const { ticket, whole, file } = work;
  const answer = await once(work, 'answer', async () => {
    const { repository, own, folder } = await work.trees();
    return work.ask({
      ...brief(ticket, whole),
      folder,
      author: ticket.assignee,
      // Pins the tree to the commit that was built; the branch is used only when no build is on
      // file.
      prepare: () => setTree(repository, own, file.built?.tip ?? `refs/heads/${own.branch}`),
    });
  });
  // A check without a readable verdict has not passed.
  const verdict = verdictOf(answer);
  // This text becomes the note of the return, so the ticket shows why it came back.
  const comments = verdict?.comments ?? ['The answer held no verdict.'];
  return { answer, verdict, comments, note: comments.join('\n') };
}

export const review: TicketStep = {
  who: ({ ticket, log }) => log.record('roster')?.find(({ id }) => id === ticket.reviewer),
  async act(work) {
    const { answer, verdict, comments, note } = await ask(work, reviewBrief);
    // A missing verdict is stored as "changes", in line with the return that follows.
    const found = {
      review: {
        ...{ verdict: verdict?.verdict ?? 'changes', by: work.agent?.id, comments },
        ...(answer.model && { reviewedOn: answer.model }),
      },
    };
    if (verdict?.isFine) return passOn(work, found);
    return { news: [told(work.ticket, found), sendBack(work, 'changes-requested', note)] };
  },
};

export const test: TicketStep = {
  who: ({ ticket, log }) => log.record('roster')?.find(({ id }) => id === ticket.tester),
  async act(work) {
    const { answer, verdict, note } = await ask(work, testBrief);
    const { app, unverified } = answer.tried ?? {};
    // Joins what the verdict and the trial each left unverified; filter drops the missing ones, so
    // with neither the field is left out.
    const open = [verdict?.unverified, unverified].filter(Boolean).join('\n');
    // Test results come from the ticket and are not run again. A command without a result counts
    // as failed, because ok must be exactly true.
    const { command, ok } = work.ticket.detail.tests ?? {};
    const found = {
      qa: {
        ...{
          verdict: verdict?.verdict ?? 'changes',
          by: work.agent?.id,
          note: note || answer.reply,
        },
        ...(open && { unverified: open }),
        ...(app && { app }),
        // They ran on the same commit.
        ...(command && {
          checks: [{ command, ok: ok === true }],
          projectChecks: 'reused' as const,
        }),
      },
    };
    if (verdict?.isFine) return passOn(work, found);
    // Uses a reason of its own, "qa-failed", where a review sends back "changes-requested".
    return { news: [told(work.ticket, found), sendBack(work, 'qa-failed', note)] };
  },
};
