import { stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { createAskAgent } from './askAgent';
import { createBudgets } from './budgets';
import type { CompanyLog } from './companyLog';
import { startPool } from './pool';
import { openRunLogs } from './runLogs';

/** All that a turn of a person needs: models, limits and a log of what was done. */
export function startTurns(core: HostCore, log: CompanyLog) {
  const runLogs = openRunLogs(core, log.folder);
  const budgets = createBudgets(log);
  const askAgent = createAskAgent(core, { log, runLogs, budgets });
  return { askAgent, budgets, stop: stopAll([runLogs.stop, budgets.stop, startPool(core, log)]) };
}
