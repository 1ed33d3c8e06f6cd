import {
  clearableRecords,
  clearedBy,
  done,
  failure,
  type InboxItem,
  type OfficeEvent,
  type RecordScope,
  type Result,
  recordOf,
  type TicketStage,
} from '@brenvik/shared-types';
import type { CompanyLog } from '../companyLog';
import { cleared } from './saveCompany';

interface Asked {
  readonly scope: RecordScope;
  readonly ids: readonly string[];
  readonly forget: boolean;
}

const KINDS = {
  tickets: ['ticket.created', 'ticket.moved', 'ticket.detail'],
  inbox: ['inbox.added', 'inbox.decided'],
} as const satisfies Record<RecordScope, readonly OfficeEvent['kind'][]>;

/** Archives ended records, or deletes them for good. What is still in progress stays. */
export function clearRecords(
  log: CompanyLog,
  { scope, ids, forget }: Asked,
): Result<{ readonly kept?: number }> {
  const kinds = ['ticket.created', 'ticket.moved', 'inbox.decided'] as const;
  const events = kinds.flatMap((kind) => log.eventsOfKind(kind, 0)).sort((a, b) => a.seq - b.seq);
  const clearable = new Set(clearableRecords(events, scope, ids));
  if (scope === 'inbox') {
    for (const id of replacedReports(log)) if (ids.includes(id)) clearable.add(id);
  }
  const kept = ids.filter((id) => !clearable.has(id)).length;
  if (clearable.size > 0) {
    const isGone = (event: OfficeEvent) => {
      const record = recordOf(event);
      return record?.scope === scope && clearable.has(record.id);
    };
    // The ticket's own record stays until its branch and its folder are gone.
    log.write(cleared(scope, [...clearable], forget));
    if (forget) log.forget(KINDS[scope], isGone);
  }
  return { ...done, ...(kept > 0 && { kept }) };
}

const taskOf = ({ agentId, projectId, task }: InboxItem) =>
  `${agentId}\0${projectId}\0${task?.title}`;

/** The inbox shows only the newest report of a task. The older ones wait for no decision any more. */
function replacedReports(log: CompanyLog): string[] {
  const { inbox, decided } = log.office();
  const reports = inbox.filter(({ id, kind, task }) => kind === 'report' && task && !decided[id]);
  const newest = new Map(reports.map((item) => [taskOf(item), item]));
  return reports.filter((item) => newest.get(taskOf(item)) !== item).map(({ id }) => id);
}

/** Deletes the conversation with one person, or the chat of the whole team. */
export function clearChat(log: CompanyLog, agentId: string | null): Result {
  log.write([{ kind: 'chat.cleared', agentId }]);
  log.forget(
    ['crew.message'],
    (event) => event.kind === 'crew.message' && clearedBy(event.message, agentId),
  );
  return done;
}

/** Deletes the company's history. Its people and projects stay. */
export function clearLog(log: CompanyLog): Result {
  const { tickets } = log.office();
  if (tickets.some(({ stage }) => !isEnded(stage))) {
    return failure('There are tickets in progress. Stop them, then clear the history.');
  }
  log.forgetAll();
  return done;
}
const isEnded = (stage: TicketStage) => /^(done|declined|stopped)$/.test(stage);
