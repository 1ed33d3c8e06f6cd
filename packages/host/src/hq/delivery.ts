import {
  type HqCompany,
  type HqSnapshot,
  IPC,
  type OfficeEvent,
  type OfficeState,
  type Stop,
  stopAll,
} from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { type CompanyLog, NEWEST } from './companyLog';

export const EMPTY_COMPANY: HqCompany = {
  ...{ name: 'Brenvik HQ', departments: [], grants: [], connections: [] },
};

/** Steps of runs come in bursts, and nobody sees so many at a time. */
const BURST_MS = 50;
/** The changes of very old tickets stay in the log. */
const MOST_PATCH_CHARS = 4_000_000;

/** The office as pages get it: with the changes of the newest tickets, and of all that wait for the user. */
function lean(office: OfficeState): OfficeState {
  let left = MOST_PATCH_CHARS;
  const fits = (text: string) => {
    left -= text.length;
    return left > 0;
  };
  const tickets = office.tickets.toReversed().map((ticket) => {
    const { patch = '' } = ticket.detail;
    const isKept = fits(patch) || ticket.stage === 'awaiting-approval';
    return isKept ? ticket : { ...ticket, detail: { ...ticket.detail, patch: '' } };
  });
  left = MOST_PATCH_CHARS;
  const inbox = office.inbox.toReversed().map((item) => {
    const isKept = fits(item.body) || item.kind !== 'patch' || !office.decided[item.id];
    return isKept ? item : { ...item, body: '' };
  });
  return { ...office, tickets: tickets.reverse(), inbox: inbox.reverse() };
}

/** Brings the company's log to the pages. */
export function startDelivery({ router, events, clients }: HostCore, log: CompanyLog): Stop {
  /** A page that does not have everything reads what it lacks. */
  const position = () => ({ snapshot: { origin: log.origin(), lastSeq: log.lastSeq() } });
  const waiting: OfficeEvent[] = [];
  let timer: NodeJS.Timeout | undefined;
  function flush() {
    clearTimeout(timer);
    timer = undefined;
    if (waiting.length > 0) events.emit(IPC.hq.event, waiting.splice(0));
  }

  /** Built in one turn, so it holds exactly the events that this page has been sent. */
  function getState(part?: 'records'): HqSnapshot {
    flush();
    const records = {
      company: log.record('company') ?? EMPTY_COMPANY,
      agents: log.record('roster') ?? [],
      paused: log.record('paused') ?? false,
    };
    if (part === 'records') return { ...records, events: [] };
    const lastSeq = log.lastSeq();
    const oldestSeq = Math.max(1, lastSeq - NEWEST + 1);
    return {
      ...records,
      origin: log.origin(),
      events: log.eventsAfter(oldestSeq - 1, NEWEST),
      office: lean(log.office()),
      ...{ lastSeq, oldestSeq },
      ...(log.recoveryError && { recoveryError: log.recoveryError }),
    };
  }
  return stopAll([
    flush,
    log.onWrite(({ events: news, isRewritten }) => {
      waiting.push(...news);
      if (news.some(({ kind }) => kind !== 'run.phase')) flush();
      else if (news.length > 0) timer ??= setTimeout(flush, BURST_MS);
      if (!isRewritten) return;
      flush();
      events.emit(IPC.hq.event, position());
    }),
    clients.onHear((clientId) => {
      flush();
      events.emitTo(clientId, IPC.hq.event, position());
    }),
    router.register(IPC.hq.getState, (_, part) => getState(part)),
    router.register(IPC.hq.eventsSince, (_, seq, count) => ({
      events: log.eventsAfter(seq, Math.min(Math.max(count, 0), 5000)),
    })),
  ]);
}
