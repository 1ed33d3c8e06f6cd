import { type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { startStaff } from './acts/startStaff';
import { startAgentFiles } from './agentFiles';
import { openCompanyLog } from './companyLog';
import { startDelivery } from './delivery';
import { type DueSource, startEngine } from './engine';
import { startSkills } from './skills/startSkills';
import { startTurns } from './startTurns';

/** The company of agents. */
export function startHq(core: HostCore): Stop {
  const log = openCompanyLog(core.stateDir);
  const turns = startTurns(core, log);
  /** All work of the company comes from these. */
  const sources: readonly DueSource[] = [];
  return stopAll([
    log.close,
    turns.stop,
    startDelivery(core, log),
    startStaff(core, log, () => []),
    startAgentFiles(core, log),
    startSkills(core, log),
    startEngine(log, sources).stop,
  ]);
}
