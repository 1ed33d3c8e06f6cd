/*
 * Makes the two tasks for a room, whose work is files and not code: doing the work, and looking it
 * over. Both describe the room and the ticket and may edit the folder. They differ in what they
 * expect back: the first takes a report or a question, the second insists on a verdict.
 */
import type { OfficeTicket, ProjectGrant } from '@brenvik/shared-types';
import type { TicketFile } from '../ticketFile';
import { ASK_USER, answerForm } from './answer';
import { type Brief, BUILDING, comeBack, quoted, sections, ticketFacts } from './facts';
import { needsVerdict } from './verdict';

const DONE = {
  reply: 'The newsletter for May is ready: 400 words, with two options for the headline.',
  actions: [],
};
const READY = {
  reply: 'It is ready. I mended two typing errors.',
  actions: [{ type: 'verdict', verdict: 'approve', comments: [] }],
};
const BACK = {
  reply: 'The second source says something else.',
  actions: [
    {
      type: 'verdict',
      verdict: 'changes',
      comments: ['2026-05-newsletter.md: the price is 12 €.'],
    },
  ],
};

/**
 * A missing purpose leaves no empty line, as blank entries are filtered out before joining. Each
 * further folder adds one line with its path.
 */
const roomFacts = ({ name, purpose, folders = [] }: ProjectGrant) =>
  quoted(
    'room',
    [name, purpose, ...folders.map(({ path }) => `You may also read ${path}`)]
      .filter(Boolean)
      .join('\n'),
  );

/** Work that is no code. What stands in the room's folder at the end is the result. */
export function roomBrief(ticket: OfficeTicket, grant: ProjectGrant, file: TicketFile = {}): Brief {
  // The note is there only after the ticket was sent back, so a first round shows no `came-back`
  // block.
  const note = comeBack(ticket);
  return {
    may: BUILDING,
    brief: sections(
      'Do this piece of work. The folder belongs to the room. Finished files stand at its top, and what you only worked with lies in folders below it. "reply" is the report that the user reads: what you made, where it is, and what is to be decided. It may be long and use Markdown.',
      roomFacts(grant),
      ticketFacts(ticket, undefined, file),
      note && sections('It came back, so mend this:', quoted('came-back', note)),
      answerForm(DONE, ASK_USER),
    ),
  };
}

/** A member with `reviews` reads the result before the user does. */
export function roomReviewBrief(ticket: OfficeTicket, grant: ProjectGrant, report: string): Brief {
  // The reviewer gets `BUILDING`, not `READING`, because the brief asks for small things to be
  // mended on the spot. The report comes as an argument, since the ticket is not where this code
  // looks for it.
  return {
    may: BUILDING,
    check: needsVerdict,
    brief: sections(
      'Look over this piece of work before it reaches the user. Its files are in the folder. Mend small things yourself, and send back what is bigger, with what is wrong and where.',
      roomFacts(grant),
      ticketFacts(ticket, undefined),
      quoted('report', report),
      answerForm(READY, BACK),
    ),
  };
}
