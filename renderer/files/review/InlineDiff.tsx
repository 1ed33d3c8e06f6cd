/*
 * Shows a file's diff in short form: a note while it loads or when there is something to say
 * instead, otherwise its rows with a button for the rest of a long one. Whether all of it is shown
 * is decided by the parent.
 */
import { Button } from '../../app/controls/Button';
import type { FileDiffState } from './fileDiff';
import './InlineDiff.css';
import type { DiffRow } from './unifiedDiff';

const ROWS_SHOWN = 500;

interface InlineDiffProps {
  diff: FileDiffState | undefined;
  /** Also what is left of a long one. */
  isWhole: boolean;
  onShowAll: () => void;
}

/** A file's changes below its row. */
export function InlineDiff({ diff, isWhole, onShowAll }: InlineDiffProps) {
  if (!diff || diff.state === 'loading') return <p className="inline-diff-note">Loading diff…</p>;
  if (diff.note) return <p className="inline-diff-note">{diff.note}</p>;
  // The first hunk needs no line above it.
  const rows = diff.rows[0]?.kind === 'hunk' ? diff.rows.slice(1) : diff.rows;
  // With 1200 rows, 500 are drawn and the button offers the remaining 700. With 500 or fewer this
  // is 0 and there is no button.
  const left = isWhole ? 0 : Math.max(rows.length - ROWS_SHOWN, 0);
  return (
    <div className="diff inline-diff">
      <div>
        {rows.slice(0, rows.length - left).map((row, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a diff is replaced as a whole
          <InlineRow key={place} row={row} />
        ))}
      </div>
      {left > 0 && (
        <Button kind="quiet" small onClick={onShowAll}>
          Show remaining {left} lines
        </Button>
      )}
    </div>
  );
}

/**
 * Shared with the larger diff view. It has no entry for hunks and notes, so both users deal with
 * those kinds before looking here.
 */
export const DIFF_LOOKS = {
  add: { sign: '+', kind: 'added' },
  del: { sign: '−', kind: 'removed' },
  ctx: { sign: ' ', kind: undefined },
} as const;

export function InlineRow({ row: { kind, oldNo, newNo, text } }: { row: DiffRow }) {
  if (kind === 'hunk') return <div className="inline-diff-part">{text}</div>;
  if (kind === 'note') return <div className="inline-diff-note">{text}</div>;
  const look = DIFF_LOOKS[kind];
  return (
    <div className="diff-row" data-kind={look.kind}>
      <b>{oldNo}</b>
      <b>{newNo}</b>
      <i>{look.sign}</i>
      <span>{text || ' '}</span>
    </div>
  );
}
