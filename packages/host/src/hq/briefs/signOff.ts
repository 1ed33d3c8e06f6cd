/*
 * Makes the last look at a ticket whose parts were built separately. The parts are listed with the
 * verdicts they got, followed by the joined change, and the reader may edit nothing. A verdict is
 * required, and with an approval `reply` is the text meant for the user.
 */
import type { OfficeTicket } from '@brenvik/shared-types';
import { answerForm } from './answer';
import { type Brief, changeFacts, quoted, READING, sections, ticketFacts } from './facts';
import { needsVerdict } from './verdict';

const APPROVED = {
  reply: 'Lists are sorted by name now. Entries without a name come last.',
  actions: [{ type: 'verdict', verdict: 'approve', comments: [] }],
};
const CHANGES = {
  reply: 'The phone app still shows the old order.',
  actions: [{ type: 'verdict', verdict: 'changes', comments: ['Sort the list in the phone app.'] }],
};

/** The lead looks at the joined parts, and tells the user what has changed. */
export function signOffBrief(ticket: OfficeTicket, parts: readonly OfficeTicket[]): Brief {
  const list = parts.map(({ ref, detail }) => {
    const { review, qa } = detail;
    // A missing review or test gives undefined and is filtered out below. A part with only an
    // approved review ends in `(review: approve)`, and one with both in `(review: approve, test:
    // pass)`.
    const checks = [review && `review: ${review.verdict}`, qa && `test: ${qa.verdict}`];
    return `${ref.key} · ${ref.title} (${checks.filter(Boolean).join(', ')})`;
  });
  return {
    may: READING,
    check: needsVerdict,
    brief: sections(
      'All parts of this ticket are built and joined in the folder. Decide whether the whole does what the user asked for. Then it is offered to the user, and "reply" is what the user reads first: what is different now, in two or three sentences. Otherwise say in "comments" what is missing. It becomes the next part.',
      ticketFacts(ticket, undefined),
      quoted('parts', list.join('\n')),
      changeFacts(ticket),
      answerForm(APPROVED, CHANGES),
    ),
  };
}
