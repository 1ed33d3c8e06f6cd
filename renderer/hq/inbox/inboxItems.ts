import type { InboxDecision, InboxItem, OfficeState, OfficeTicket } from '@brenvik/shared-types';
import { inboxTicketId } from '../store/stages';

export const INBOX_KIND_LABELS: Readonly<Record<InboxItem['kind'], string>> = {
  patch: 'Ready to apply',
  question: 'Asks you',
  review: 'Review',
  report: 'Report',
};

interface ItemWords {
  /** The buttons. */
  readonly yes: string;
  readonly no: string;
  /** What the item says once it is decided. */
  readonly applied: string;
  readonly declined: string;
  /** It changes a project or who works here, so a press of Enter in a list does not decide it. */
  readonly isWeighty?: true;
}

/** By the beginning of the item's id. */
const OFFERS: Readonly<Record<string, ItemWords>> = {
  'inbox-hire-': {
    yes: 'Hire',
    no: 'Decline',
    applied: 'Hired',
    declined: 'Not hired',
    isWeighty: true,
  },
  'inbox-fire-': {
    yes: 'Let go',
    no: 'Keep',
    applied: 'Let go',
    declined: 'Kept',
    isWeighty: true,
  },
  'inbox-staff-': {
    yes: 'Staff it',
    no: 'Not now',
    applied: 'Staffed',
    declined: 'Not staffed',
    isWeighty: true,
  },
  'inbox-duties-': {
    yes: 'Set them up',
    no: 'Not now',
    applied: 'Set up',
    declined: 'Not set up',
  },
};
const TO_READ: ItemWords = {
  yes: 'Mark read',
  no: 'Dismiss',
  applied: 'Read',
  declined: 'Dismissed',
};
const BY_KIND: Readonly<Record<InboxItem['kind'], ItemWords>> = {
  patch: {
    yes: 'Apply',
    no: 'Decline',
    applied: 'Applied',
    declined: 'Declined',
    isWeighty: true,
  },
  question: {
    yes: 'Answer',
    no: 'Let them decide',
    applied: 'Answered',
    declined: 'Not answered',
  },
  review: TO_READ,
  report: TO_READ,
};

type Kind = Pick<InboxItem, 'id' | 'kind'>;

/** The words of an item are the same wherever it can be decided. */
export function wordsOf({ id, kind }: Kind): ItemWords {
  const offer = Object.keys(OFFERS).find((prefix) => id.startsWith(prefix));
  return (offer && OFFERS[offer]) || BY_KIND[kind];
}
/** An offer of the assistant, which is neither read nor answered. */
export const isOffer = ({ id }: Kind) =>
  Object.keys(OFFERS).some((prefix) => id.startsWith(prefix));

export const kindLabel = (item: Kind) =>
  item.id.startsWith('inbox-hire-') ? 'Hiring' : INBOX_KIND_LABELS[item.kind];

export const decidedLabel = (item: Kind, decision: InboxDecision): string =>
  decision === 'changes' ? 'Changes asked' : wordsOf(item)[decision];

/** The ids of open reports that a newer one on the same task replaces. The newest item comes first. */
export function replacedReports(
  newestFirst: readonly InboxItem[],
  isDecided: (item: InboxItem) => boolean,
): ReadonlySet<string> {
  const met = new Set<string>();
  const replaced = new Set<string>();
  for (const item of newestFirst) {
    const { id, kind, agentId, projectId, task } = item;
    if (kind !== 'report' || !projectId || !task || isDecided(item)) continue;
    const key = [agentId, projectId, task.title].join('\0');
    if (met.has(key)) replaced.add(id);
    met.add(key);
  }
  return replaced;
}

type Tickets = OfficeState['tickets'];
const idsOfLists = new WeakMap<Tickets, ReadonlyMap<string, OfficeTicket>>();

/** The ticket whose change or report an item is. Many items are asked for at once, so a list is read only once. */
export function ticketOfItem(tickets: Tickets, itemId: string): OfficeTicket | undefined {
  const ticketId = inboxTicketId(itemId);
  if (ticketId === null) return undefined;
  const byId =
    idsOfLists.get(tickets) ?? new Map(tickets.map((ticket) => [ticket.ref.id, ticket] as const));
  idsOfLists.set(tickets, byId);
  return byId.get(ticketId);
}
