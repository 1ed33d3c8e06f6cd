/*
 * Shows the running terminal of the person who holds a part, or one sentence on why nothing is
 * running. The holder's view in the office state decides between the two, and `whyQuiet` then
 * explains the quiet case from the part's stage.
 */
import type { AgentPhase, OfficeState, OfficeTicket, StaffAgent } from '@brenvik/shared-types';
import { RunTerminal } from '../controls/RunTerminal';
import type { RunLog } from '../store/hqState';
import { hasWord } from '../store/labels';
import { TICKET_STAGE_LABELS } from '../store/stages';

interface PartLiveViewProps {
  part: OfficeTicket;
  /** Who has the part in hand. */
  holder: StaffAgent | undefined;
  office: OfficeState;
  /** Of the holder. */
  log: RunLog | undefined;
}

/**
 * Lists the phases that are not a run, so a phase added to the type later counts as running until
 * it is named here.
 */
const isRunPhase = (phase: AgentPhase | undefined) =>
  phase !== undefined && phase !== 'idle' && phase !== 'done' && phase !== 'failed';

/** What is being done for one part, as it happens, or why nothing is. */
export function PartLiveView({ part, holder, office, log }: PartLiveViewProps) {
  const { key } = part.ref;
  const view = holder && office.agents[holder.id];
  // A run alone is not enough: its reason must also name this part's key. Otherwise a holder who
  // is busy with another part would show that work here.
  const isLive = view?.runId && isRunPhase(view.phase) && key && hasWord(view.reason, key);
  if (holder && isLive) return <RunTerminal log={log} live name={holder.name} />;
  return <p className="soft">{whyQuiet(part, holder)}</p>;
}

/**
 * The stage is asked before the holder, so a finished or stopped part says so even while someone
 * still holds it.
 */
function whyQuiet({ stage }: OfficeTicket, holder: StaffAgent | undefined): string {
  if (stage === 'done' || stage === 'awaiting-approval')
    return 'Finished — nothing is running on it.';
  if (stage === 'stopped' || stage === 'declined') return 'Not running — it was stopped.';
  return holder
    ? `${holder.name} is not on it this moment — it is ${TICKET_STAGE_LABELS[stage].toLowerCase()}.`
    : 'Nobody is on it this moment.';
}
