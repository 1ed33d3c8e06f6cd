import { signOffBrief } from '../briefs/signOff';
import { verdictOf } from '../briefs/verdict';
import { differenceOf } from '../workspace/ticketTrees';
import { setTree } from '../workspace/workingTrees';
import { offer } from './offer';
import { fileParts, leadOf } from './plan';
import { CLOSED, moved, once, sendBack, type TicketStep, told } from './ticketStep';

/** When all parts are closed, the lead looks at the whole. */
export const signOff: TicketStep = {
  who: leadOf,
  when: ({ parts }) => parts.every(({ stage }) => CLOSED.has(stage)),
  async act(work) {
    const { ticket, parts, agent } = work;
    const stuck = parts.find(({ stage }) => stage !== 'done');
    if (stuck) return { news: [moved(ticket, 'stopped', { note: stuck.history.at(-1)?.note })] };
    const answer = await once(work, 'answer', async () => {
      const { repository, whole, folder } = await work.trees();
      const tip = await repository.look(['rev-parse', `refs/heads/${whole.branch}`]);
      const base = await repository.look(['merge-base', await repository.head(), tip]);
      const detail = { ...ticket.detail, ...(await differenceOf(repository, base, tip)) };
      return work.ask({
        ...signOffBrief({ ...ticket, detail }, parts),
        folder,
        prepare: () => setTree(repository, whole, tip),
      });
    });
    const verdict = verdictOf(answer);
    const notes = verdict?.comments ?? ['The answer held no verdict.'];
    const found = { signOff: { verdict: verdict?.verdict ?? 'changes', by: agent?.id, notes } };
    if (verdict?.isFine) return offer(work, found, answer.reply);
    return { news: [told(ticket, found), sendBack(work, 'changes-requested', notes.join('\n'))] };
  },
};

/** What is to be changed on a finished ticket becomes a new part. */
export const rework: TicketStep = {
  async act(work) {
    const { ticket, parts } = work;
    const { note = '', actor } = ticket.history.at(-1) ?? {};
    const [firstLine = ''] = note.trim().split('\n');
    const title = firstLine.length > 90 ? `${firstLine.slice(0, 89)}…` : firstLine;
    const area = parts[0]?.ref.specialty;
    const asked = actor === 'user' && ticket.assignee ? { prefer: [ticket.assignee] } : {};
    const part = { title: title || 'Rework', description: note, ...(area && { area }) };
    const filed = fileParts(work, [part], asked);
    return {
      news: [...filed.news, moved(ticket, 'in-progress')],
      records: filed.records,
    };
  },
};
