/*
 * Shows the stage of a ticket as a chip with a coloured dot; the stage is first reduced to a tone,
 * and the tone picks the colour.
 */
import type { TicketStage } from '@brenvik/shared-types';
import { Chip } from '../../app/controls/Chip';
import { Dot } from '../../app/controls/Dot';
import { type StageTone, stageTone, TICKET_STAGE_LABELS } from '../store/stages';

const COLORS: Readonly<Record<StageTone, string>> = {
  plan: 'var(--stage-plan)',
  build: 'var(--stage-build)',
  check: 'var(--stage-review)',
  back: 'var(--warn)',
  you: 'var(--lamp)',
  done: 'var(--stage-done)',
  stopped: 'var(--danger)',
};
/**
 * Shared with TicketActivity, so that a stage has the same colour in both places.
 */
export const stageColor = (stage: TicketStage) => COLORS[stageTone(stage)];

export const StageChip = ({ stage }: { stage: TicketStage }) => (
  <Chip>
    <Dot color={stageColor(stage)} />
    {TICKET_STAGE_LABELS[stage] ?? stage}
  </Chip>
);
