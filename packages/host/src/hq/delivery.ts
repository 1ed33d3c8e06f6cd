import { type HqCompany, type HqSnapshot, IPC, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import type { CompanyLog } from './companyLog';

/** Pages keep no more of the log than this. */
const NEWEST = 3000;
export const EMPTY_COMPANY: HqCompany = {
  ...{ name: 'Brenvik HQ', departments: [], grants: [], connections: [] },
};

/** Brings the company's log to the pages. */
export function startDelivery({ router, events, clients }: HostCore, log: CompanyLog): Stop {
  /** A page that does not have everything reads what it lacks. */
  const position = () => ({ snapshot: { origin: log.origin(), lastSeq: log.lastSeq() } });

  /** Built in one turn, so it holds exactly the events that this page has been sent. */
  function getState(): HqSnapshot {
    const lastSeq = log.lastSeq();
    const oldestSeq = Math.max(1, lastSeq - NEWEST + 1);
    return {
      origin: log.origin(),
      company: log.record('company') ?? EMPTY_COMPANY,
      agents: log.record('roster') ?? [],
      events: log.eventsAfter(oldestSeq - 1, NEWEST),
      office: log.office(),
      ...{ lastSeq, oldestSeq },
      paused: log.record('paused') ?? false,
    };
  }
  return stopAll([
    log.onWrite(({ events: news, isRewritten }) => {
      if (news.length > 0) events.emit(IPC.hq.event, news);
      if (isRewritten) events.emit(IPC.hq.event, position());
    }),
    clients.onHear((clientId) => events.emitTo(clientId, IPC.hq.event, position())),
    router.register(IPC.hq.getState, getState),
    router.register(IPC.hq.eventsSince, (_, seq, count) => ({
      events: log.eventsAfter(seq, Math.min(Math.max(count, 0), 5000)),
    })),
  ]);
}
