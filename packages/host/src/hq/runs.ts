import { isResting, type OfficeAgentView } from '@brenvik/shared-types';
import type { CompanyLog, News } from './companyLog';

/** A run belongs to a step: its id begins with the step's. */
export const newRunId = (step: string) => `${step}/${Date.now().toString(36)}`;

/** The runs of one step, or of everyone, that have no end yet. */
export const openRuns = (log: CompanyLog, step?: string): readonly OfficeAgentView[] =>
  Object.values(log.office().agents).filter(
    ({ phase, runId }) =>
      runId &&
      !isResting(phase) &&
      phase !== 'failed' &&
      (step === undefined || runId.startsWith(`${step}/`)),
  );

/** A reason that begins with "Interrupted" counts as no failure. Without one, the runs have done their work. */
export const endRuns = (runs: readonly OfficeAgentView[], reason?: string): News[] =>
  runs.map(({ id: agentId, runId }) => ({
    ...{ kind: 'run.phase', agentId, runId, phase: reason ? 'failed' : 'done' },
    ...(reason && { detail: reason }),
  }));
