/*
 * Follows the spending of one day through a real log in a temporary folder, up to both limits, and
 * then opens the log again.
 */
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test } from 'vitest';
import { createBudgets } from './budgets';
import { openCompanyLog } from './companyLog';
import { EMPTY_COMPANY } from './delivery';

test('limits count what the log holds for today, also after a restart', () => {
  const stateDir = temporaryFolder();
  // Each call makes a new log and new budgets on the same folder, which stands for a restart.
  const open = () => {
    const log = openCompanyLog(stateDir);
    onTestFinished(log.close);
    return { log, budgets: createBudgets(log) };
  };
  const { log, budgets } = open();
  const grant = { projectId: 'garden', name: 'Garden', scope: 'run' } as const;
  const grants = [{ ...grant, team: [], branches: [], budgetUsdPerDay: 2, grantedAt: 0 }];
  log.write([], { company: { ...EMPTY_COMPANY, dailyBudgetUsd: 5, grants } });
  const spend = (costUsd: number, projectId: string) => {
    // Asked before the write, because `noticeFor` adds the new cost to the total itself.
    const told = budgets.noticeFor(costUsd, 'maya').length;
    const usage = { agentId: 'maya', runId: 'run', tokens: 1, costUsd, projectId };
    log.write([{ kind: 'run.usage', ...usage }]);
    return [told, budgets.isProjectSpent('garden'), budgets.isCompanySpent()];
  };

  // The notice is due at 80% of 5, which is 4. The totals run 1.5, 2, 4 and 5, so only the third
  // cost crosses it. The garden reaches its own limit of 2 with the second.
  expect(spend(1.5, 'garden')).toEqual([0, false, false]);
  expect(spend(0.5, 'garden')).toEqual([0, true, false]);
  expect(spend(2, 'other')).toEqual([1, true, false]);
  expect(spend(1, 'other')).toEqual([0, true, true]);
  const again = open().budgets;
  expect([again.isProjectSpent('garden'), again.isCompanySpent(), again.spentByRun('run')]).toEqual(
    [true, true, 5],
  );
});
