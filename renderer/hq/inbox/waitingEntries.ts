/*
 * Gathers what waits for the user into one list and works out the buttons for each entry.
 * waitingEntries derives the list afresh from the company, roster, office and decisions it is
 * given, and changes none of them. waitingItemActions then takes one entry and ties its labels to
 * hqActions, or to the two callbacks of the list. The `type` of an entry decides which fields it
 * has and which actions it gets.
 */
import {
  type HqCompany,
  type InboxDecision,
  type InboxItem,
  isResting,
  type OfficeState,
  type OfficeTicket,
  type StaffAgent,
} from '@brenvik/shared-types';
import { hqActions } from '../store/hqActions';
import { replacedReports, ticketOfItem, userSpokeLast, waitingItemProject } from '../store/waiting';
import { wordsOf } from './inboxItems';

/** Something that waits for the user: an inbox item, an agent who has answered, or a ticket that stopped by itself. */
export type WaitingEntry = {
  readonly id: string;
  readonly agent?: StaffAgent;
  /** Missing while the company has a single project. */
  readonly projectName?: string;
} & (
  | {
      readonly type: 'item';
      readonly item: InboxItem;
      readonly projectId?: string;
      /** The ticket whose change or report it is. */
      readonly ticketId?: string;
      /** Why the change could not be put into the project. */
      readonly conflict?: string;
    }
  | { readonly type: 'talk'; readonly agent: StaffAgent; readonly text: string }
  | { readonly type: 'stopped'; readonly ticket: OfficeTicket }
);

export interface WaitingSource {
  readonly company: HqCompany;
  readonly roster: readonly StaffAgent[];
  readonly office: OfficeState;
  readonly decisions: Readonly<Record<string, InboxDecision>>;
}

export function waitingEntries(
  { company: { grants }, roster, office, decisions }: WaitingSource,
  hiddenTickets: ReadonlySet<string>,
): WaitingEntry[] {
  // With one grant this gives undefined, since a name would tell nothing apart. An unknown project
  // id also gives undefined.
  const nameOf = (projectId: string | undefined) =>
    grants.length > 1 ? grants.find((grant) => grant.projectId === projectId)?.name : undefined;
  // It is enough that a decision is recorded, whichever it is: 'changes' takes an item off the
  // list just as 'applied' does.
  const isDecided = ({ id }: InboxItem) => id in decisions;
  // A reversed copy, so the inbox of the office keeps its order. replacedReports depends on this
  // direction: the report it meets first is the one that stays.
  const newestFirst = office.inbox.toReversed();
  const replaced = replacedReports(newestFirst, isDecided);
  const agents = new Map(roster.map((agent) => [agent.id, agent]));

  const items = newestFirst
    .filter((item) => !isDecided(item) && !replaced.has(item.id))
    .map((item): WaitingEntry => {
      const projectId = waitingItemProject(item, office);
      return {
        type: 'item',
        id: item.id,
        item,
        agent: agents.get(item.agentId),
        projectId,
        ticketId: ticketOfItem(office.tickets, item.id)?.ref.id,
        projectName: nameOf(projectId),
        conflict: office.unapplied[item.id]?.error,
      };
    });
  // An agent counts only when there is talk and the phase is a resting one, so one who is still at
  // work is left out. The prefix keeps the entry's id apart from the agent's own id.
  const talks = roster.flatMap((agent): WaitingEntry[] => {
    const view = office.agents[agent.id];
    return view?.talking && isResting(view.phase)
      ? [{ type: 'talk', id: `talk-${agent.id}`, agent, text: view.talking.text }]
      : [];
  });
  // A stopped ticket is left out if it has a parent, has been started again, was hidden, or if the
  // user had the last word on it.
  const stopped = office.tickets
    .filter(
      (ticket) =>
        ticket.stage === 'stopped' &&
        !ticket.ref.parentId &&
        !ticket.startedAgainAs &&
        !hiddenTickets.has(ticket.ref.id) &&
        !userSpokeLast(ticket),
    )
    .map((ticket): WaitingEntry => {
      const { id, projectId } = ticket.ref;
      return { type: 'stopped', id, ticket, projectName: nameOf(projectId) };
    });
  // Grouped by type, not by time: the items with the newest first, then talks in roster order,
  // then stopped tickets in office order.
  return [...items, ...talks, ...stopped];
}

interface WaitingAct {
  readonly label: string;
  readonly run: () => void;
  /** Enter in the list only moves the focus to its button. */
  readonly isWeighty?: true;
}
export type WaitingActs = Readonly<Partial<Record<'yes' | 'no' | 'reply' | 'open', WaitingAct>>>;

interface ListActs {
  readonly hide: (ticketId: string) => void;
  readonly toggleReply: () => void;
}

/** What the user can do about an entry. A question has its own form in place of the buttons. */
export function waitingItemActions(
  entry: WaitingEntry,
  { hide, toggleReply }: ListActs,
): WaitingActs {
  // The entry's own id is `talk-` and the agent's id, so the actions must take the id from the
  // agent.
  if (entry.type === 'talk') {
    const { id } = entry.agent;
    const talk = () => hqActions.talkWith(id);
    return {
      yes: { label: 'OK', run: () => void hqActions.endChat(id) },
      reply: { label: 'Reply', run: talk },
      open: { label: 'Open chat', run: talk },
    };
  }
  const { id } = entry;
  if (entry.type === 'stopped') {
    return {
      yes: { label: 'Start again', run: () => hqActions.retryTicket(id) },
      no: { label: 'Hide', run: () => hide(id) },
      open: { label: 'Open ticket', run: () => hqActions.peekTicket(id) },
    };
  }
  const open = { label: 'Open', run: () => hqActions.openInboxItem(id) };
  // This has to come before wordsOf, which does have yes and no words for a question; they would
  // turn into buttons that decide it without an answer.
  if (entry.item.kind === 'question') return { open };
  const { yes, no, isWeighty, isToRead } = wordsOf(entry.item);
  // Only yes carries isWeighty. Reply is undefined unless the words are to be read: a plain review
  // has it, but a review whose id begins with inbox-hire- does not.
  return {
    yes: { label: yes, run: () => void hqActions.decide(id, 'applied'), isWeighty },
    no: { label: no, run: () => void hqActions.decide(id, 'declined') },
    reply: isToRead && { label: 'Reply', run: toggleReply },
    open,
  };
}
