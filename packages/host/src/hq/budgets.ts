import type { OfficeEvent } from '@brenvik/shared-types';
import type { CompanyLog, News } from './companyLog';

type Usage = Extract<OfficeEvent, { kind: 'run.usage' }>;

const midnight = () => new Date().setHours(0, 0, 0, 0);
/** The user is told when so much of the company's limit is spent. */
const TELL_AT = 0.8;
const add = (sums: Map<string, number>, key: string, usd: number) =>
  sums.set(key, (sums.get(key) ?? 0) + usd);

/** What was spent today, from the stored log. It is counted once, and then follows the log. */
export function createBudgets(log: CompanyLog) {
  let day = 0;
  let origin = 0;
  let total = 0;
  const projects = new Map<string, number>();
  const runs = new Map<string, number>();

  function count({ projectId, runId, costUsd = 0 }: Usage): void {
    total += costUsd;
    if (projectId) add(projects, projectId, costUsd);
    add(runs, runId, costUsd);
  }
  function look(): void {
    if (day === midnight() && origin === log.origin()) return;
    day = midnight();
    origin = log.origin();
    total = 0;
    projects.clear();
    runs.clear();
    for (const event of log.eventsOfKind('run.usage', day)) count(event as Usage);
  }
  const stop = log.onWrite(({ events }) => {
    // Before the first question, and after midnight, everything is counted anew.
    if (day !== midnight() || origin !== log.origin()) return;
    for (const event of events) if (event.kind === 'run.usage') count(event);
  });

  return {
    stop,
    /** At the company's limit, no run begins before tomorrow. */
    isCompanySpent(): boolean {
      look();
      const limit = log.record('company')?.dailyBudgetUsd ?? 0;
      return limit > 0 && total >= limit;
    },
    /** At a project's limit, its open tickets stop. */
    isProjectSpent(projectId: string): boolean {
      look();
      const grant = log.record('company')?.grants.find((one) => one.projectId === projectId);
      const limit = grant?.budgetUsdPerDay ?? 0;
      return limit > 0 && (projects.get(projectId) ?? 0) >= limit;
    },
    spentByRun(runId: string): number {
      look();
      return runs.get(runId) ?? 0;
    },
    /** The notice that belongs to a new cost, once a day. */
    noticeFor(costUsd: number, agentId: string): readonly News[] {
      look();
      const limit = log.record('company')?.dailyBudgetUsd ?? 0;
      const line = limit * TELL_AT;
      if (limit <= 0 || total >= line || total + costUsd < line) return [];
      const spent = `$${(total + costUsd).toFixed(2)} of $${limit.toFixed(2)}`;
      const item = {
        id: `inbox-auto-budget-${day}-${limit}`,
        kind: 'report' as const,
        agentId,
        title: 'Most of today’s spending limit is used',
        summary: `${spent} spent today`,
        body: `The company has spent ${spent} today. At the limit, work waits for tomorrow. You can change the limit in the company's settings.`,
      };
      return [{ kind: 'inbox.added', item }];
    },
  };
}
export type Budgets = ReturnType<typeof createBudgets>;
