import { type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { openCompanyLog } from './companyLog';
import { startDelivery } from './delivery';

/** The company of agents. */
export function startHq(core: HostCore): Stop {
  const log = openCompanyLog(core.stateDir);
  return stopAll([log.close, startDelivery(core, log)]);
}
