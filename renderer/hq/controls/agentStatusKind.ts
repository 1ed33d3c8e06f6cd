import type { AgentPhase, OfficeAgentView } from '@brenvik/shared-types';

type AgentStatusKind = 'idle' | 'busy' | 'you' | 'failed';

const ENDED: ReadonlySet<AgentPhase> = new Set(['idle', 'done', 'failed']);
/** Also while the agent waits for something. */
export const isActivePhase = (phase: AgentPhase | undefined): boolean =>
  phase !== undefined && !ENDED.has(phase);

/** What colours an agent: "you" when the agent waits for the user. */
export function statusKindOf(view: OfficeAgentView | undefined): AgentStatusKind {
  if (!view) return 'idle';
  if (view.phase === 'failed') return 'failed';
  if (view.talking || view.phase === 'waiting-approval') return 'you';
  return isActivePhase(view.phase) && view.runId ? 'busy' : 'idle';
}
