/*
 * Makes the task for somebody who answers a ticket in words. Commands may run, but files are not
 * to be edited, which is what `TRYING` stands for. The report is the `reply` of the answer.
 */
import type { OfficeTicket } from '@brenvik/shared-types';
import type { TicketFile } from '../ticketFile';
import { ASK_USER, answerForm } from './answer';
import { type Brief, comeBack, quoted, sections, TRYING, ticketFacts } from './facts';

const DONE = {
  reply: 'The search compares the text as it was typed. Three places do so: …',
  actions: [],
};

/** A ticket for somebody who changes no files. */
export function reportBrief(ticket: OfficeTicket, file: TicketFile = {}): Brief {
  // Undefined unless the ticket was sent back, and then the paragraph about wanting more is left
  // out.
  const note = comeBack(ticket);
  return {
    may: TRYING,
    brief: sections(
      'Answer this with a report. The folder is a working copy of the project, in which you read and try things. You change no files. "reply" is the report that the user reads. It may be long and use Markdown.',
      ticketFacts(ticket, undefined, file),
      note && sections('The user wants more, or something else:', quoted('came-back', note)),
      answerForm(DONE, ASK_USER),
    ),
  };
}
