import type { NewTicket } from '@brenvik/shared-types';
import type { CompanyLog, News, Records } from '../companyLog';
import type { TicketFile } from '../ticketFile';

/** A ticket that the company files by itself, in the same write as what caused it. */
export interface TicketOrder extends NewTicket, Pick<TicketFile, 'isOwnIdea'> {}

interface Filed {
  readonly news: readonly News[];
  readonly records: Records;
  readonly keys: readonly string[];
}

/** Answers the write that files tickets. The road moves them on. Call it once for each write: it counts the keys. */
export function fileTickets(log: CompanyLog, orders: readonly TicketOrder[]): Filed {
  const last = log.record('lastTicket') ?? 0;
  const files: Record<`ticket:${string}`, TicketFile> = {};
  const keys = orders.map((_, index) => `T-${last + index + 1}`);
  const news = orders.flatMap((order, index): News[] => {
    const key = keys[index] ?? '';
    const id = `hq#${key}`;
    const { title, description, projectId, ...file } = order;
    files[`ticket:${id}`] = file;
    return [
      { kind: 'ticket.created', ticket: { id, key, title, description, projectId } },
      ...(order.urgent
        ? [{ kind: 'ticket.detail', ticketId: id, detail: { urgent: true } } as const]
        : []),
    ];
  });
  return { news, records: { ...files, lastTicket: last + orders.length }, keys };
}
