import type {
  AgentPhase,
  InboxItem,
  OfficeState,
  OfficeTicket,
  TicketStage,
} from '@brenvik/shared-types';
import { readStoredJson, writeStorage } from '../../app/storage';
import { type BoardColumnId, inboxTicketId } from './stages';

/** Whoever owns a ticket and is in one of these works on it. */
export const AGENT_WORKING_PHASES: ReadonlySet<AgentPhase> = new Set([
  'thinking',
  'reading',
  'editing',
  'running-cmd',
  'waking',
]);

/** The columns of the work in progress. Finished tickets are in none. */
export const WORK_STRIP_COLUMNS: readonly {
  readonly id: BoardColumnId;
  readonly label: string;
  readonly stages: readonly TicketStage[];
}[] = [
  { id: 'you', label: 'Your approval', stages: ['awaiting-approval'] },
  { id: 'plan', label: 'Planning', stages: ['intake', 'planning'] },
  { id: 'ready', label: 'Ready', stages: ['ready'] },
  { id: 'build', label: 'Building', stages: ['in-progress', 'changes-requested', 'qa-failed'] },
  { id: 'review', label: 'Review', stages: ['in-review'] },
  { id: 'qa', label: 'QA', stages: ['in-qa'] },
];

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

/** The project of an inbox item. One that names none belongs to where its agent works. */
export function waitingItemProject(
  { id, agentId, projectId }: Pick<InboxItem, 'id' | 'agentId' | 'projectId'>,
  { tickets, agents }: Pick<OfficeState, 'tickets' | 'agents'>,
): string | undefined {
  const ticket = ticketOfItem(tickets, id);
  const sender = agents[agentId];
  return ticket?.ref.projectId || projectId || sender?.projectId || sender?.engaged;
}

export const userSpokeLast = ({ history }: Pick<OfficeTicket, 'history'>) =>
  history.at(-1)?.actor === 'user';

/** Whose turn it is. Nobody has a ticket that is being planned, or that waits for the user. */
export function ticketOwner({
  stage,
  assignee,
  reviewer,
  tester,
}: Pick<OfficeTicket, 'stage' | 'assignee' | 'reviewer' | 'tester'>): string | undefined {
  switch (stage) {
    case 'in-review':
      return reviewer;
    case 'in-qa':
      return tester;
    case 'intake':
    case 'planning':
    case 'awaiting-approval':
      return undefined;
    default:
      return assignee;
  }
}

const HIDDEN_KEY = 'hq.hiddenStopped';
const MOST_HIDDEN = 500;

/** Stopped tickets that the user does not want to be reminded of. */
export function loadHiddenStopped(): ReadonlySet<string> {
  const stored = readStoredJson(HIDDEN_KEY);
  return new Set(Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []);
}
export const saveHiddenStopped = (ticketIds: readonly string[]) =>
  writeStorage(HIDDEN_KEY, JSON.stringify(ticketIds.slice(-MOST_HIDDEN)));
