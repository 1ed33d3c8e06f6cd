/*
 * Makes the task for a tester, who may run commands but edits no files. `usesApp` sets this brief
 * apart from the others here, and a verdict is required. The note of the previous test is passed
 * along as `found-before`, when there is one.
 */
import type { OfficeTicket } from '@brenvik/shared-types';
import { answerForm } from './answer';
import { type Brief, changeFacts, quoted, sections, TRYING, ticketFacts } from './facts';
import { needsVerdict } from './verdict';

/**
 * The tester's words stand in `note`, where a reviewer uses `comments`. `verdictOf` joins the two,
 * so either arrives as comments of the verdict.
 */
const PASSED = {
  reply: 'It works.',
  actions: [
    { type: 'verdict', verdict: 'pass', note: 'Sorted 0, 1 and 50 entries.', unverified: '' },
  ],
};
const FAILED = {
  reply: 'An empty list breaks the page.',
  actions: [
    {
      type: 'verdict',
      verdict: 'changes',
      note: 'Delete the last entry: the page stays white. It should say that there is none.',
      unverified: 'The phone layout',
    },
  ],
};

/** Someone tries the change as a user would. `tester/` adds the running app to it. */
export function testBrief(ticket: OfficeTicket, whole: OfficeTicket | undefined): Brief {
  // `TRYING` is marked as scratch, so what the commands leave behind is not part of the change.
  return {
    may: TRYING,
    usesApp: true,
    check: needsVerdict,
    brief: sections(
      'Test this change. The folder holds the project with the change in it. Try what was asked, its edge cases, and what stands beside it and could have broken. Run the tests that concern it. A problem is told with the steps to see it, what happens and what should happen. "unverified" names what you did not try, and why. Never pass what you did not try at all.',
      ticketFacts(ticket, whole),
      quoted('found-before', ticket.detail.qa?.note),
      changeFacts(ticket),
      answerForm(PASSED, FAILED),
    ),
  };
}
