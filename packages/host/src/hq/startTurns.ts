/*
 * Builds what a turn needs in order of dependence: run logs and budgets first, then the tester
 * that uses the run logs, then askAgent, which takes them all. The returned stop ends the logs,
 * the budgets and the background services together; budgets are also returned because others need
 * the same limits.
 */
import { stopAll } from '@brenvik/shared-types';
import type { AgentAdapter } from '../agents/agentOrder';
import type { HostCore } from '../hostCore';
import { createBudgets } from './budgets';
import type { CompanyLog } from './companyLog';
import { createAskAgent } from './createAskAgent';
import { forgetAbsences, startPool } from './pool';
import { openRunLogs } from './runLogs';
import { createAppTester } from './tester/appTester';
import { startShots } from './tester/shots';

/** All that a turn of a person needs: models, limits and a log of what was done. */
export function startTurns(core: HostCore, log: CompanyLog, work?: AgentAdapter) {
  const runLogs = openRunLogs(core, log.folder);
  const budgets = createBudgets(log);
  const tester = createAppTester(core, log.folder, runLogs);
  const askAgent = createAskAgent(core, { log, runLogs, budgets, tester, work });
  const stops = [
    runLogs.stop,
    budgets.stop,
    startPool(core, log),
    forgetAbsences(core, log),
    startShots(core, log.folder),
  ];
  return { askAgent, budgets, stop: stopAll(stops) };
}
