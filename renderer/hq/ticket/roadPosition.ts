/*
 * Maps a ticket's stage to a step of TICKET_ROAD and a state, and puts that position in words.
 */
import type { OfficeTicket, TicketStage } from '@brenvik/shared-types';
import { TICKET_ROAD } from '../store/stages';

interface RoadPosition {
  /** The index of a step of the road. */
  readonly at: number;
  readonly state: 'done' | 'ended' | 'back' | 'moving';
}

const isEnd = (stage: TicketStage) => stage === 'stopped' || stage === 'declined';

/** A ticket that ended early stays at the step it had reached. */
export function roadPosition(
  { history }: Pick<OfficeTicket, 'history'>,
  stage: TicketStage,
): RoadPosition {
  // After planning, in-progress, in-review and stopped this gives in-review; a history with no
  // stage but ends gives intake.
  const placed = isEnd(stage)
    ? (history.findLast((entry) => !isEnd(entry.stage))?.stage ?? 'intake')
    : stage;
  // findIndex gives -1 for a stage that no step lists; such a ticket stands at the first step.
  const at = Math.max(
    TICKET_ROAD.findIndex(({ stages }) => stages.includes(placed)),
    0,
  );
  if (stage === 'done') return { at, state: 'done' };
  if (isEnd(stage)) return { at, state: 'ended' };
  const isBack = stage === 'changes-requested' || stage === 'qa-failed';
  return { at, state: isBack ? 'back' : 'moving' };
}

export function roadLabel({ at, state }: RoadPosition): string {
  const step = TICKET_ROAD[at]?.label;
  if (state === 'done') return 'All six steps done';
  if (state === 'ended') return `Ended at ${step}`;
  if (state === 'back') return `Sent back at ${step}`;
  // The last step has none after it, and the label then stops at the count.
  const next = TICKET_ROAD[at + 1]?.label;
  return `Step ${at + 1} of 6${next ? ` · next: ${next}` : ''}`;
}
