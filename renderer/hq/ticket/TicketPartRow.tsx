/*
 * Draws one part of a ticket as a row that folds open, with its checks and files below the button.
 * Whether it is open is kept by the parent: the row calls onToggle and takes isOpen back. Only an
 * open row mounts LivePart, which picks the holder's log from the store and hands it to
 * PartLiveView.
 */
import type { OfficeState, OfficeTicket } from '@brenvik/shared-types';
import { useId } from 'react';
import { Button } from '../../app/controls/Button';
import { counted } from '../../app/format';
import { MiniAvatar } from '../controls/MiniAvatar';
import { TICKET_STAGE_LABELS } from '../store/stages';
import { useHqField } from '../store/useHq';
import type { FindAgent } from './marks';
import { PartLiveView } from './PartLiveView';
import { TicketMarks } from './TicketMarks';
import { TicketPartIcon } from './TicketPartIcon';
import { holderOf } from './ticketView';

interface TicketPartRowProps {
  part: OfficeTicket;
  office: OfficeState;
  byId: FindAgent;
  isOpen: boolean;
  onToggle: () => void;
  onShowFiles: () => void;
}

export function TicketPartRow({
  part,
  office,
  byId,
  isOpen,
  onToggle,
  onShowFiles,
}: TicketPartRowProps) {
  // Ties the button to the region it opens. aria-controls is left out while the row is closed,
  // since no element has that id then.
  const liveId = useId();
  const { ref, stage, detail } = part;
  // Name and avatar are left out when byId finds nobody.
  const holder = byId(holderOf(part) ?? '');
  const files = detail.files?.length ?? 0;
  return (
    <div className="ticket-part">
      <button
        type="button"
        className="row row-two"
        aria-expanded={isOpen}
        aria-controls={isOpen ? liveId : undefined}
        onClick={onToggle}
      >
        <TicketPartIcon stage={stage} />
        <span className="row-title">
          {ref.title}
          <small>
            {ref.key} · {TICKET_STAGE_LABELS[stage] ?? stage}
          </small>
        </span>
        {holder && (
          <span className="row-end">
            {holder.name} <MiniAvatar agent={holder} size="sm" />
          </span>
        )}
      </button>
      <div className="ticket-part-checks">
        <TicketMarks detail={detail} byId={byId} />
        {files > 0 && (
          <Button small kind="quiet" onClick={onShowFiles}>
            {counted(files, 'file')}
          </Button>
        )}
      </div>
      {isOpen && (
        <div id={liveId} className="ticket-part-live">
          <LivePart {...{ part, holder, office }} />
        </div>
      )}
    </div>
  );
}

/** Reads the log only while it is shown. */
function LivePart(props: Omit<Parameters<typeof PartLiveView>[0], 'log'>) {
  const { holder } = props;
  // Picks the log of one agent, not the whole of runLogs; a part without a holder gets undefined.
  const log = useHqField(({ runLogs }) => (holder ? runLogs[holder.id] : undefined));
  return <PartLiveView {...props} log={log} />;
}
