/*
 * Compares the branch of the whole ticket with the commit where it left the project's head, and
 * builds an inbox item from the result. The item, a message to the user, the ticket's details and
 * its move to "awaiting-approval" are returned together as one outcome, along with the updated
 * record.
 */
import type { InboxItem, TicketDetail } from '@brenvik/shared-types';
import type { Outcome } from '../engine';
import { recordAs } from '../records';
import { differenceOf } from '../workspace/ticketTrees';
import { moved, type TicketWork, told } from './ticketStep';

/** Puts the finished change before the user. Without a change, there is only a report. */
export async function offer(
  work: TicketWork,
  found: TicketDetail,
  reply = work.file.built?.reply ?? '',
): Promise<Outcome> {
  const { log, ticket, agent } = work;
  const { id: ticketId, key, title, description = '', projectId } = ticket.ref;
  const { repository, whole } = await work.trees();
  const tip = await repository.look(['rev-parse', `refs/heads/${whole.branch}`]);
  // What the project has gained since then is no part of the change.
  const base = await repository.look(['merge-base', await repository.head(), tip]);
  const { files, patch } = await differenceOf(repository, base, tip);

  // Read from the log here, because the whole record is written back at the end with `accepted`
  // cleared.
  const file = log.record(`ticket:${ticketId}`);
  // A first offer gets `inbox-7`, the second `inbox-7-r2`, so an earlier item keeps its own id.
  const offers = (file?.offers ?? 0) + 1;
  const id = `inbox-${ticketId}${offers > 1 ? `-r${offers}` : ''}`;
  // `passOn` hands over no agent, which makes the assignee the sender.
  const sender = agent?.id ?? ticket.assignee ?? '';
  // The first paragraph of the reply. If that is empty, the message falls back to the title.
  const summary = reply.trim().split('\n\n')[0] ?? '';
  const common = { id, agentId: sender, projectId, title: `${key} · ${title}`, summary };
  const item: InboxItem =
    files.length > 0
      ? { ...common, kind: 'patch', body: patch, files }
      : { ...common, kind: 'report', body: reply || summary, task: { title, description } };
  const message = { id: `ready-${id}`, from: sender, to: 'user', body: summary || title, ticketId };
  return {
    news: [
      { kind: 'inbox.added', item },
      {
        kind: 'crew.message',
        message: { ...message, kind: 'status', crewRunId: `crew-${projectId}` },
      },
      // A private repository is nothing that the user could look into.
      told(ticket, {
        ...{ ...found, files, patch, inboxItemId: id },
        ...(!file?.place?.isPrivate && { branch: whole.branch }),
      }),
      moved(ticket, 'awaiting-approval', { actor: sender || undefined }),
    ],
    records: recordAs(`ticket:${ticketId}`, { ...file, offers, accepted: undefined }),
  };
}
