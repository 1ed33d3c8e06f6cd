/*
 * Closes the work on a ticket that was split into parts. `signOff` tests the joined change, lets
 * the lead judge it, and then offers it to the user or sends it back. `rework` makes a new part of
 * what was asked for and returns the ticket to "in-progress"; once that part is closed, the
 * condition for signing off holds again.
 */
import { signOffBrief } from '../briefs/signOff';
import { verdictOf } from '../briefs/verdict';
import { differenceOf } from '../workspace/ticketTrees';
import { setTree } from '../workspace/workingTrees';
import { checkChange, failureOf } from './checkChange';
import { offer } from './offer';
import { fileParts, leadOf } from './plan';
import { CLOSED, moved, once, sendBack, type TicketStep, told } from './ticketStep';

/** When all parts are closed, the lead looks at the whole. */
export const signOff: TicketStep = {
  who: leadOf,
  when: ({ parts }) => parts.every(({ stage }) => CLOSED.has(stage)),
  async act(work) {
    const { ticket, parts, agent } = work;
    // One part that was declined or stopped stops the whole ticket, which takes over the last note
    // of that part.
    const stuck = parts.find(({ stage }) => stage !== 'done');
    if (stuck) return { news: [moved(ticket, 'stopped', { note: stuck.history.at(-1)?.note })] };
    const trees = await work.trees();
    const { repository, whole, folder } = trees;
    // Fixed as a commit, so that the tests, the difference and the lead's working tree all concern
    // the same state.
    const tip = await repository.look(['rev-parse', `refs/heads/${whole.branch}`]);
    const base = await repository.look(['merge-base', await repository.head(), tip]);
    // Parts that work alone may not work together.
    const checked = parts.length > 1 ? await checkChange(work, trees, base, tip) : undefined;
    const tests = checked && { tests: checked.tests };
    // Failed tests send the ticket back before the lead is asked at all.
    if (checked && !checked.isFine) {
      const back = sendBack(work, 'changes-requested', failureOf(checked.tests));
      return { news: [told(ticket, { tests: checked.tests }), back] };
    }
    const answer = await once(work, 'answer', async () => {
      const change = await differenceOf(repository, base, tip);
      const detail = { ...ticket.detail, ...change, ...tests };
      return work.ask({
        ...signOffBrief({ ...ticket, detail }, parts),
        folder,
        prepare: () => setTree(repository, whole, tip),
      });
    });
    // An answer without a readable verdict counts as "changes", so it cannot pass for an approval.
    const verdict = verdictOf(answer);
    const notes = verdict?.comments ?? ['The answer held no verdict.'];
    const signed = { verdict: verdict?.verdict ?? 'changes', by: agent?.id, notes };
    const found = { ...tests, signOff: signed };
    if (verdict?.isFine) return offer(work, found, answer.reply);
    return { news: [told(ticket, found), sendBack(work, 'changes-requested', notes.join('\n'))] };
  },
};

/** What is to be changed on a finished ticket becomes a new part. */
export const rework: TicketStep = {
  async act(work) {
    const { ticket, parts, file } = work;
    // The last move carries the reason why the ticket came back.
    const { note = '', actor } = ticket.history.at(-1) ?? {};
    const name = (actor === 'user' && file.askedFor) || note;
    const [firstLine = ''] = name.trim().split('\n');
    // A line of 91 characters keeps 89 and gains the ellipsis, which makes 90.
    const title = firstLine.length > 90 ? `${firstLine.slice(0, 89)}…` : firstLine;
    const area = parts[0]?.ref.specialty;
    // When the user asks for changes, the ticket's assignee is preferred. Otherwise the part keeps
    // the preference of the whole ticket.
    const asked = actor === 'user' && ticket.assignee ? { prefer: [ticket.assignee] } : {};
    const part = { title: title || 'Rework', description: note, ...(area && { area }) };
    const filed = fileParts(work, [part], asked);
    return {
      news: [...filed.news, moved(ticket, 'in-progress')],
      records: filed.records,
    };
  },
};
