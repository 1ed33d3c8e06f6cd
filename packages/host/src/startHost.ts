import { type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore, StartService } from './hostCore';

/** Later ones may ask the earlier ones; the stops run the other way round. */
const SERVICES: readonly StartService[] = [];

export function startServices(core: HostCore): Stop {
  return stopAll(SERVICES.map((start) => start(core)));
}
