/*
 * Chooses the people for a part and hands it on. `handOut` moves a part to "in-progress" with a
 * developer and notes the lead, branch, working tree and base commit. `chooseReviewer` and
 * `chooseTester` serve `passOn`, which turns an agent into a move and a `skipped` reason into a
 * verdict. All of them weigh how busy people are through `freeTimes`, which is counted anew from
 * the log at each call.
 */
import {
  type OfficeTicket,
  pickDeveloper,
  pickReviewer,
  pickTester,
  type StaffAgent,
} from '@brenvik/shared-types';
import type { News } from '../companyLog';
import { leadOf } from './plan';
import {
  CLOSED,
  moved,
  needsYou,
  type TicketFacts,
  type TicketStep,
  type TicketWork,
  told,
} from './ticketStep';

/** A guess at how long a part keeps somebody. It only has to tell the busy from the free. */
const PART_MS = 5 * 60_000;

/**
 * A ticket under review or test counts for whoever checks it and no longer for its developer. If
 * that person is not set, it stays with the assignee.
 */
const holderOf = ({ stage, assignee, reviewer, tester }: OfficeTicket) =>
  (stage === 'in-review' && reviewer) || (stage === 'in-qa' && tester) || assignee;

/** When each person is free, by the open tickets in their hands. */
function freeTimes({ log }: TicketFacts): ReadonlyMap<string, number> {
  const times = new Map<string, number>();
  for (const ticket of log.office().tickets) {
    const holder = CLOSED.has(ticket.stage) ? undefined : holderOf(ticket);
    // The sums are lengths of work and not clock times: two open tickets give 600,000, and
    // somebody without any is missing from the map.
    if (holder) times.set(holder, (times.get(holder) ?? 0) + PART_MS);
  }
  return times;
}

const find = (team: readonly StaffAgent[], id: string | undefined) =>
  team.find((member) => member.id === id);

/** The lead gives a part to a developer. */
export const handOut: TicketStep = {
  async act(work) {
    const { ticket, whole, team, file } = work;
    const { title, specialty } = ticket.ref;
    const free = freeTimes(work);
    const asked = team.filter(({ id }) => file.prefer?.includes(id));
    // First a preferred person who suits the specialty, then the first preferred one regardless,
    // and only then the rest of the team.
    const developer =
      pickDeveloper(asked, specialty, free) ?? asked[0] ?? pickDeveloper(team, specialty, free);
    if (!developer) {
      const note = needsYou('nobody on the team can build this. Hire a developer first');
      return { news: [moved(ticket, 'stopped', { note })] };
    }
    const lead = leadOf(work);
    const { own, repository } = await work.trees();
    const base = await repository.head();
    const facts = { lead: lead?.id, branch: own.branch, worktree: own.folder, base };
    const news: News[] = [
      moved(ticket, 'in-progress', { actor: lead?.id, assignee: developer.id }),
      told(ticket, facts),
    ];
    // The lead belongs to the whole ticket, so it is told once and not again with each further
    // part.
    if (lead && whole.detail.lead !== lead.id) news.push(told(whole, { lead: lead.id }));
    if (lead && lead.id !== developer.id) news.push(handOver(work, lead.id, developer.id, title));
    return { news };
  },
};

function handOver({ ticket }: TicketWork, from: string, to: string, body: string): News {
  const { key, projectId } = ticket.ref;
  // The history grows with every move, so a step that begins again before its move makes the same
  // id, while a later handing out gets a new one.
  const id = `handoff-${ticket.ref.id}-${ticket.history.length}`;
  const message = { id, from, to, body: `${key} · ${body}`, crewRunId: `crew-${projectId}` };
  return { kind: 'crew.message', message: { ...message, kind: 'handoff' } };
}

/** Why nobody reviews or tests, or who does. */
type Choice = { readonly agent: StaffAgent } | { readonly skipped: string };

export function chooseReviewer(facts: TicketFacts): Choice {
  const { ticket, team, file } = facts;
  const { assignee = '', ref, detail } = ticket;
  if (file.picked?.reviewer === 'none') return { skipped: 'You asked for no review.' };
  const files = detail.files ?? [];
  if (files.length === 0) return { skipped: 'Nothing was changed.' };
  const picked = find(team, file.picked?.reviewer);
  // A picked reviewer who also built the part is passed over, as is one who has left the team.
  const agent =
    (picked?.id !== assignee && picked) ||
    pickReviewer(team, assignee, ref.specialty, freeTimes(facts), [], files);
  return agent ? { agent } : { skipped: 'Nobody else on the team can review code.' };
}

/** Texts and settings hold nothing that could be tried. */
const NOTHING_TO_TRY =
  /(^|\/)(docs?|tests?|__tests__|\.github)\/|\.(md|mdx|txt|rst|test\.\w+|spec\.\w+|ya?ml|toml|ini)$|(^|\/)(LICENSE|\.\w+ignore|\.editorconfig)$/i;

export function chooseTester(facts: TicketFacts): Choice {
  const { ticket, team, file } = facts;
  const files = ticket.detail.files ?? [];
  if (file.picked?.tester === 'none') return { skipped: 'You asked for no test.' };
  if (files.length === 0) return { skipped: 'Nothing was changed.' };
  // `every` also holds for an empty list, so that case has to be answered before. `docs/a.ts` with
  // `README.md` is skipped; one `src/a.ts` among them calls for a test.
  if (files.every(({ path }) => NOTHING_TO_TRY.test(path)))
    return { skipped: 'It changes only texts, tests or settings, so there is nothing to try.' };
  const agent = find(team, file.picked?.tester) ?? pickTester(team, freeTimes(facts));
  return agent ? { agent } : { skipped: 'Nobody on the team tests.' };
}
