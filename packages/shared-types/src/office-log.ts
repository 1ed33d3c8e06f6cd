import type { OfficeEvent } from './office-events';
import type { CrewMessage, RecordRef, RecordScope, TicketStage } from './office-records';

const ENDED: ReadonlySet<TicketStage> = new Set(['done', 'declined', 'stopped']);

/** The record to which an event belongs. When the record is deleted permanently, so is the event. */
export function recordOf(event: OfficeEvent): RecordRef | undefined {
  switch (event.kind) {
    case 'ticket.created':
      return { scope: 'tickets', id: event.ticket.id };
    case 'ticket.moved':
    case 'ticket.detail':
      return { scope: 'tickets', id: event.ticketId };
    case 'inbox.added':
      return { scope: 'inbox', id: event.item.id };
    case 'inbox.decided':
      return { scope: 'inbox', id: event.itemId };
    default:
      return undefined;
  }
}

/**
 * Those of the given records that can be deleted because nothing depends on them any more. A ticket includes its parts.
 */
export function clearableRecords(
  events: readonly OfficeEvent[],
  scope: RecordScope,
  asked: readonly string[],
): string[] {
  const ids = [...new Set(asked)];
  return scope === 'inbox' ? clearableItems(events, ids) : clearableTickets(events, ids);
}

function clearableItems(events: readonly OfficeEvent[], ids: readonly string[]): string[] {
  const settled = new Set<string>();
  for (const event of events) {
    if (event.kind !== 'inbox.decided') continue;
    if (event.ok && event.decision !== 'changes') settled.add(event.itemId);
  }
  return ids.filter((id) => settled.has(id));
}

function clearableTickets(events: readonly OfficeEvent[], ids: readonly string[]): string[] {
  const stages = new Map<string, TicketStage>();
  const partsOf = new Map<string, string[]>();
  const parts = new Set<string>();
  for (const event of events) {
    if (event.kind === 'ticket.created' && !stages.has(event.ticket.id)) {
      const { id, parentId } = event.ticket;
      stages.set(id, 'intake');
      if (!parentId) continue;
      parts.add(id);
      const siblings = partsOf.get(parentId);
      if (siblings) siblings.push(id);
      else partsOf.set(parentId, [id]);
    } else if (event.kind === 'ticket.moved' && stages.has(event.ticketId)) {
      stages.set(event.ticketId, event.stage);
    }
  }
  const hasEnded = (id: string) => ENDED.has(stages.get(id) ?? 'intake');
  return ids.flatMap((id) => {
    if (parts.has(id) || !hasEnded(id)) return [];
    const own = partsOf.get(id) ?? [];
    return stages.get(id) === 'done' || own.every(hasEnded) ? [id, ...own] : [];
  });
}

/** Whether an event is removed with the conversation of an agent. Without an agent, it is the team chat. */
export function clearedBy(
  { from, to }: Pick<CrewMessage, 'from' | 'to'>,
  agentId?: string | null,
): boolean {
  if (typeof agentId !== 'string') return true;
  return (from === 'user' && to === agentId) || (from === agentId && to === 'user');
}

/**
 * The costs since a given time, in dollars. Budgets have to use the stored log: a live office drops its oldest events,
 * and their costs with them.
 */
export function spentSince(seen: readonly OfficeEvent[], since: number): number {
  let usd = 0;
  for (const event of seen) {
    if (event.kind === 'run.usage' && event.ts >= since) usd += event.costUsd ?? 0;
  }
  return usd;
}
