/*
 * Asks for a plan and reads it back out of the answer. `planBrief` makes the task, and its `check`
 * runs `planOf` on the answer, so what counts as a plan is decided in one place. A question to the
 * user passes the check as well, without a plan.
 */
import { DEVELOPER_AREAS, type OfficeTicket, textOf } from '@brenvik/shared-types';
import type { AgentAnswer } from '../askAgent';
import type { TicketFile } from '../ticketFile';
import { ASK_USER, actionsOf, answerForm, questionOf, textsOf } from './answer';
import { type Brief, quoted, READING, sections, ticketFacts } from './facts';

/**
 * Both the text of the brief and the reading of the answer use this list, so an area added here is
 * offered and accepted alike.
 */
const AREAS = [...DEVELOPER_AREAS.map(({ id }) => id), 'mobile'];
const MOST_PARTS = 8;

export interface PlannedPart {
  readonly title: string;
  readonly area?: string;
  /** What to build, and how a person can see that it works. */
  readonly description: string;
}

const EXAMPLE = {
  reply: 'Lists are sorted by name. That is one change in one place.',
  actions: [
    {
      type: 'plan',
      criteria: ['Names are sorted without regard to case', 'An empty list shows as before'],
      parts: [{ title: 'Sort the list by name', area: 'frontend', text: 'src/list.ts draws it.' }],
    },
  ],
};

/** A ticket is split into parts that developers build one by one. */
export function planBrief(ticket: OfficeTicket, file: TicketFile = {}): Brief {
  return {
    may: READING,
    check: (answer) =>
      planOf(answer).length > 0 || questionOf(answer) ? undefined : 'It holds no plan with parts.',
    brief: sections(
      `Plan this ticket. Read as much of the project as you need, and change nothing. Name 1 to ${MOST_PARTS} parts, as few as possible: each is built, reviewed and tested alone, in this order. "area" is one of ${AREAS.join(', ')}. "criteria" say what a person can observe when it works.`,
      ticketFacts(ticket, undefined, file),
      quoted('added-by-the-user', file.typed),
      answerForm(EXAMPLE, ASK_USER),
    ),
  };
}

/** The parts of a plan. None, when the answer holds no plan. */
export function planOf(answer: AgentAnswer): readonly PlannedPart[] {
  // Only the first `plan` action counts.
  const [plan] = actionsOf(answer, 'plan');
  const parts: readonly unknown[] = Array.isArray(plan?.parts) ? plan.parts : [];
  // These lines go into the description of every part, since each part is built alone.
  const criteria = textsOf(plan?.criteria).map((text) => `- ${text}`);
  // The cut comes before the parts are looked at: of ten parts whose first has no title, seven
  // remain, from the second to the eighth.
  return parts.slice(0, MOST_PARTS).flatMap((given) => {
    // `Object(null)` is an empty object, so a null in the list does not throw here.
    const { title, area, text } = Object(given) as Record<string, unknown>;
    // Line breaks and runs of spaces become one space. A part without a usable title is dropped.
    const name = textOf(title)?.replace(/\s+/g, ' ').trim().slice(0, 200);
    if (!name) return [];
    const details = textOf(text)?.trim().slice(0, 8000);
    const description = sections(
      details,
      criteria.length > 0 && ['It is done when:', ...criteria].join('\n'),
    );
    // Compared exactly, case included. With an unknown area the part stays, only without `area`.
    const known = AREAS.find((one) => one === area);
    return [{ title: name, description, ...(known && { area: known }) }];
  });
}
