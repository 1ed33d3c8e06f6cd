/*
 * Makes the task for a reader of a finished change, who may neither edit nor run anything. The
 * answer must hold a verdict, or `needsVerdict` returns a complaint.
 */
import type { OfficeTicket } from '@brenvik/shared-types';
import { answerForm } from './answer';
import { type Brief, changeFacts, comeBack, quoted, READING, sections, ticketFacts } from './facts';
import { needsVerdict } from './verdict';

/**
 * The word `approve` has to be one that `verdictOf` counts as fine. Any other word there is read
 * as `changes`.
 */
const APPROVED = {
  reply: 'It does what was asked.',
  actions: [{ type: 'verdict', verdict: 'approve', comments: [] }],
};
const CHANGES = {
  reply: 'One thing to mend.',
  actions: [
    {
      type: 'verdict',
      verdict: 'changes',
      comments: ['src/list.ts:12 sorts the list of the caller.'],
    },
  ],
};

/** Someone other than the developer reads the change. */
export function reviewBrief(ticket: OfficeTicket, whole: OfficeTicket | undefined): Brief {
  // Comments of the review on the ticket come first as `earlier-comments`. The note of its return
  // stands in only when the ticket has no such list.
  return {
    may: READING,
    check: needsVerdict,
    brief: sections(
      'Review this change. The folder holds the project with the change in it. Look for what would break for users, for cases that were forgotten, and for what was asked and is missing. Each comment names the file and line, what goes wrong and when. Taste is no reason to send work back.',
      ticketFacts(ticket, whole),
      quoted('earlier-comments', ticket.detail.review?.comments?.join('\n') ?? comeBack(ticket)),
      changeFacts(ticket),
      answerForm(APPROVED, CHANGES),
    ),
  };
}
