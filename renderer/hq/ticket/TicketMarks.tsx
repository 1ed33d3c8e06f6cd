/*
 * Draws a chip for each check on a ticket that marksOf finds, and below them the text of the one
 * that was pressed. At most one is open, since a single id is remembered. The chip points to that
 * text by a shared id for screen readers, which also hear the outcome as a word, as it is
 * otherwise told by colour and icon.
 */
import type { TicketDetail } from '@brenvik/shared-types';
import { useId, useState } from 'react';
import { Chip } from '../../app/controls/Chip';
import { type FindAgent, type Mark, marksOf } from './marks';
import { QaScreenshots } from './QaScreenshots';
import './TicketMarks.css';

const LOOKS = {
  ok: { tone: 'success', icon: 'check' },
  bad: { tone: 'danger', icon: 'close' },
  skip: { tone: undefined, icon: 'minus' },
} as const;

/** How the checks of a ticket went. A press opens what one of them has said. */
export function TicketMarks({ detail, byId }: { detail: TicketDetail; byId: FindAgent }) {
  const textId = useId();
  const [openId, setOpenId] = useState<Mark['id']>();
  const marks = marksOf(detail, byId);
  if (marks.length === 0) return null;
  // Looked up anew on each render, so the text follows the latest detail, and it closes if its
  // mark is gone.
  const open = marks.find(({ id }) => id === openId);
  // The detail may lack the QA result or its app run; the list is then empty and no pictures are
  // drawn.
  const { screenshots = [] } = detail.qa?.app ?? {};
  return (
    <div className="ticket-marks">
      {marks.map(({ id, label, tone }) => (
        <Chip
          key={id}
          {...LOOKS[tone]}
          aria-expanded={id === openId}
          aria-controls={id === openId ? textId : undefined}
          // It may stand in a row that can be pressed itself.
          onClick={(event) => {
            event.stopPropagation();
            // A second press on the open mark closes it; a press on another moves there directly.
            setOpenId(id === openId ? undefined : id);
          }}
        >
          {label}
          <span className="spoken">
            {tone === 'ok' ? ' passed' : tone === 'bad' ? ' failed' : ' skipped'}
          </span>
        </Chip>
      ))}
      {open && (
        <div id={textId} className="ticket-marks-open">
          <p dir="auto">{open.text}</p>
          {open.id === 'qa' && screenshots.length > 0 && <QaScreenshots files={screenshots} />}
        </div>
      )}
    </div>
  );
}
