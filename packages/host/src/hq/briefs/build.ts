/*
 * Makes the task for a developer who may edit files and run commands freely, without network. The
 * pieces pass through `sections`, which drops the empty ones, so a missing context or note leaves
 * no gap. No `check` is set, so this brief puts no condition on the answer's actions.
 */
import type { OfficeTicket } from '@brenvik/shared-types';
import type { TicketFile } from '../ticketFile';
import { ASK_USER, answerForm } from './answer';
import { type Brief, BUILDING, comeBack, quoted, sections, ticketFacts } from './facts';

const DONE = {
  reply: 'The list is sorted by name. I tried it with 0, 1 and 50 entries.',
  actions: [],
};

/** The developer's files are the answer. What was changed counts, not what was said about it. */
export function buildBrief(
  ticket: OfficeTicket,
  whole: OfficeTicket | undefined,
  file: TicketFile = {},
): Brief {
  // Holds the newest history note, and only in the stages `changes-requested` and `qa-failed`. In
  // any other stage it is undefined, and the `&&` below leaves the paragraph out.
  const note = comeBack(ticket);
  return {
    may: BUILDING,
    brief: sections(
      'Build this in the folder, which is a working copy of your own. Keep to what is asked, and write in the way of the code around it. If you can run commands, run the checks of the project that concern your change. Do not commit, and leave no files that nobody needs. Files with conflict marks (<<<<<<<) come from changes that others made: solve them.',
      ticketFacts(ticket, whole, file),
      note &&
        sections(
          'Your work is in the folder. It came back, so mend this:',
          quoted('came-back', note),
        ),
      'Ask the user only what neither the project nor common sense can tell.',
      answerForm(DONE, ASK_USER),
    ),
  };
}
