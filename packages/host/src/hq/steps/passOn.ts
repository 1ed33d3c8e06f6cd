import {
  afterBuild,
  afterReview,
  type TicketDetail,
  type TicketStage,
} from '@brenvik/shared-types';
import type { Outcome } from '../engine';
import { joinBranch } from '../workspace/workingTrees';
import { chooseReviewer, chooseTester } from './handOut';
import { offer } from './offer';
import { isWhole, moved, processOf, type TicketWork, told } from './ticketStep';

/**
 * On to the next check, past those that nobody can do; after the last one into the change of the ticket. `found` is what
 * this step has to tell of the ticket.
 */
export async function passOn(work: TicketWork, found: TicketDetail): Promise<Outcome> {
  const { ticket, grant } = work;
  const process = processOf(grant);
  let detail: TicketDetail = found;
  const facts = { ...work, ticket: { ...ticket, detail: { ...ticket.detail, ...found } } };
  let next: TicketStage = CHECKED.has(ticket.stage)
    ? ticket.stage === 'in-review'
      ? afterReview(process)
      : 'done'
    : afterBuild(process);

  if (next === 'in-review') {
    const choice = chooseReviewer(facts);
    if ('agent' in choice) {
      const move = moved(ticket, next, { reviewer: choice.agent.id });
      return { news: [told(ticket, detail), move] };
    }
    detail = { ...detail, review: { verdict: 'skipped', comments: [choice.skipped] } };
    next = afterReview(process);
  }
  if (next === 'in-qa') {
    const choice = chooseTester(facts);
    if ('agent' in choice) {
      const move = moved(ticket, next, { tester: choice.agent.id });
      return { news: [told(ticket, detail), move] };
    }
    detail = { ...detail, qa: { verdict: 'skipped', note: choice.skipped } };
  }
  // The words are those of whoever built it, and not of the last who checked.
  if (isWhole(ticket))
    return offer({ ...work, agent: undefined, ticket: { ...ticket, detail } }, detail);

  const { repository, own, whole } = await work.trees();
  const conflict = await joinBranch(repository, own.branch, whole.branch);
  if (conflict.length === 0) return { news: [told(ticket, detail), moved(ticket, 'done')] };
  // Nobody found a fault, so it does not count as sent back. The developer gets both changes, with git's marks.
  const base = await repository.look(['rev-parse', `refs/heads/${whole.branch}`]);
  const note = `Another part has changed the same: ${conflict.join(', ')}`;
  return { news: [told(ticket, { ...detail, base }), moved(ticket, 'in-progress', { note })] };
}

const CHECKED: ReadonlySet<TicketStage> = new Set(['in-review', 'in-qa']);
