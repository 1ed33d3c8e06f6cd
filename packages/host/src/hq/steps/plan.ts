/*
 * Turns a ticket into parts. `plan` asks an agent for a plan, then either puts the agent's
 * question to the user or files the parts and moves the ticket to "in-progress". Both planning
 * steps share it and differ only in who does the work. `fileParts` and `leadOf` also serve the
 * later steps, so numbering and the choice of a lead stay the same everywhere.
 */
import { pickProductManager, pickTeamLead, type TicketRef } from '@brenvik/shared-types';
import { questionOf } from '../briefs/answer';
import { type PlannedPart, planBrief, planOf } from '../briefs/plan';
import type { News } from '../companyLog';
import { recordAs } from '../records';
import type { TicketFile } from '../ticketFile';
import { readyTree } from '../workspace/ticketTrees';
import { askTheUser } from './askTheUser';
import {
  moved,
  once,
  type TicketFacts,
  type TicketStep,
  type TicketWork,
  told,
} from './ticketStep';

/**
 * Empty, so that nobody counts as busy. The lead is worked out anew in each step and should not
 * change with the load.
 */
const FREE = new Map<string, number>();

const leadFor = (team: TicketFacts['team'], area?: string) =>
  pickTeamLead(team, FREE, area) ??
  pickProductManager(team, FREE) ??
  team.find(({ position }) => position === 'developer') ??
  team[0];
/**
 * The first part's specialty decides. Before there are parts, the lead is chosen without an area.
 */
export const leadOf = ({ team, parts }: Pick<TicketFacts, 'team' | 'parts'>) =>
  leadFor(team, parts[0]?.ref.specialty);

/** Files parts of a ticket. They are "ready" at once: one that is left in "intake" would pull the whole card back. */
export function fileParts(
  { whole, parts, wholeFile }: Pick<TicketFacts, 'whole' | 'parts' | 'wholeFile'>,
  planned: readonly PlannedPart[],
  extras: TicketFile = {},
) {
  const { id: parentId, key, projectId } = whole.ref;
  // Numbers go on after the highest one: after `.1` and `.3` comes `.4`, and the 0 lets the first
  // part be `.1`. They are compared as numbers, so `.10` follows `.9`.
  const last = Math.max(0, ...parts.map(({ ref }) => Number(ref.key.split('.').at(-1))));
  const { prefer, picked, urgent, place } = wholeFile;
  const news: News[] = [];
  let records = {};
  planned.forEach(({ title, description, area: specialty }, index) => {
    const number = last + index + 1;
    const names = { id: `${parentId}.${number}`, key: `${key}.${number}`, parentId, projectId };
    const ticket: TicketRef = { ...names, title, description, ...(specialty && { specialty }) };
    news.push({ kind: 'ticket.created', ticket }, moved({ ref: ticket }, 'ready'));
    // Each part gets a branch of its own, named after that of the whole ticket with the part's
    // number.
    const own = place && { ...place, branch: `${place.branch}.${number}` };
    const file: TicketFile = { prefer, picked, urgent, place: own, ...extras };
    records = { ...records, ...recordAs(`ticket:${ticket.id}`, file) };
  });
  return { news, records };
}

async function plan(work: TicketWork) {
  const { ticket, wholeFile, agent } = work;
  const answer = await once(work, 'answer', async () => {
    const trees = await work.trees();
    return work.ask({
      ...planBrief(ticket, wholeFile),
      folder: trees.folder,
      prepare: async () => readyTree(trees, await trees.repository.head()),
    });
  });
  const question = questionOf(answer);
  // A question ends the step before any part is filed.
  if (question) return askTheUser(work, question);
  const planned = planOf(answer);
  const { title, description = '' } = ticket.ref;
  // A plan that nobody delivers becomes one part with the ticket's own words.
  const filed = fileParts(work, planned.length > 0 ? planned : [{ title, description }]);
  // The new parts are not yet in `work.parts`, so the area comes from the plan itself.
  const lead = leadFor(work.team, planned[0]?.area);
  const begins = moved(ticket, 'in-progress', { actor: agent?.id });
  const leads = lead ? [told(ticket, { lead: lead.id })] : [];
  return { news: [...filed.news, begins, ...leads], records: filed.records };
}

/** A product manager shapes the ticket. */
export const planning: TicketStep = {
  who: (facts) => pickProductManager(facts.team, FREE) ?? leadOf(facts),
  act: plan,
};
/** Without one, the lead plans alone. */
export const planningByLead: TicketStep = { who: leadOf, act: plan };
