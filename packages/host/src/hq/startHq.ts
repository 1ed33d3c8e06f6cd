import { type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { openCompanyLog } from './companyLog';
import { startDelivery } from './delivery';
import { type DueSource, startEngine } from './engine';

/** The company of agents. */
export function startHq(core: HostCore): Stop {
  const log = openCompanyLog(core.stateDir);
  /** All work of the company comes from these. */
  const sources: readonly DueSource[] = [];
  return stopAll([log.close, startDelivery(core, log), startEngine(log, sources).stop]);
}
