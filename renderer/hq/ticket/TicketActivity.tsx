/*
 * Lists the history of a ticket as sentences of who moved it to which stage and when, with the
 * note of the move if there is one.
 */
import type { OfficeTicket } from '@brenvik/shared-types';
import { Chip } from '../../app/controls/Chip';
import { Dot } from '../../app/controls/Dot';
import { MiniAvatar } from '../controls/MiniAvatar';
import { officeTime } from '../store/labels';
import { TICKET_STAGE_LABELS } from '../store/stages';
import type { FindAgent } from './marks';
import { stageColor } from './StageChip';

/**
 * Names for actors that are not agents. An id found neither among the agents nor here is shown as
 * it is.
 */
const ACTORS: Readonly<Record<string, string>> = { user: 'You', system: 'Brenvik' };

/** The moves of a ticket, the latest first. */
export function TicketActivity({ ticket, byId }: { ticket: OfficeTicket; byId: FindAgent }) {
  const { history } = ticket;
  if (history.length === 0) return <p className="soft">It has not moved yet.</p>;
  // Keys count from the oldest move: of three moves the latest has key 3 and the first key 1. A
  // fourth gets key 4 and the others keep theirs, which an index from the top would not give.
  return (
    <ol className="ticket-activity" reversed>
      {history.toReversed().map(({ ts, stage, actor, note }, index) => {
        const agent = byId(actor);
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: moves are only added
          <li key={history.length - index}>
            <Dot color={stageColor(stage)} />
            {agent && <MiniAvatar agent={agent} size="sm" />}
            <b>{agent?.name ?? ACTORS[actor] ?? actor}</b> moved it to{' '}
            <Chip>{TICKET_STAGE_LABELS[stage] ?? stage}</Chip>
            <time className="label">{officeTime(ts)}</time>
            {note && <p dir="auto">{note}</p>}
          </li>
        );
      })}
    </ol>
  );
}
