import type { StartService } from '../hostCore';
import { endAbandonedRuns } from './program/runProcesses';

/** Agents of a host that was killed would still change files. */
export const startAgents: StartService = () => {
  void endAbandonedRuns().catch(() => {
    // The processes of this system cannot be listed. The programs end by themselves when they find no reader.
  });
  return () => {};
};
