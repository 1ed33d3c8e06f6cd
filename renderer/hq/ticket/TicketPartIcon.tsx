import type { TicketStage } from '@brenvik/shared-types';
import { Icon } from '../../app/controls/Icon';
import { stageTone } from '../store/stages';

const LOOKS = {
  plan: 'idle',
  build: 'busy',
  check: 'busy',
  back: 'back',
  you: 'done',
  done: 'done',
  stopped: 'bad',
} as const;

/** The state of a part at first sight. Its stage stands beside it in words. */
export function TicketPartIcon({ stage }: { stage: TicketStage }) {
  const look = LOOKS[stageTone(stage)];
  return (
    <i className="part-icon" data-look={look} aria-hidden="true">
      {look === 'done' && <Icon name="check" />}
      {look === 'bad' && <Icon name="close" />}
    </i>
  );
}
