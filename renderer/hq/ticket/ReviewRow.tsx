/*
 * Draws one row of a diff: a hunk header as plain text, or a code line with a button for its
 * numbers, its sign and its text. The row handles no events itself and gives the table only its
 * index and its gutter class to go by. It is memoized, so a row whose props stay the same is
 * skipped while the pick moves elsewhere.
 */
import { memo, type ReactNode } from 'react';
import type { CodeRun } from '../../app/markdown/codeColors';
import { DIFF_LOOKS } from '../../files/review/InlineDiff';
import type { DiffRow } from '../../files/review/unifiedDiff';

interface ReviewRowProps {
  /**
   * The position among all rows of the file, not within the page. `ReviewDiff` reads it back from
   * `data-row` as a number.
   */
  index: number;
  row: DiffRow;
  /** The text in its colours. */
  runs: readonly CodeRun[] | undefined;
  /**
   * When false, the attribute is left out altogether. Written as `false` it would still be present
   * and match a selector such as `[data-picked]`.
   */
  isPicked: boolean;
  /** A comment is about it. */
  isMarked: boolean;
  /** Where Tab arrives. The arrows move from there. */
  isStop: boolean;
  /** Comments below the row. */
  children: ReactNode;
}

/** The table around it listens for presses. It finds the row by `data-row`. */
export const ReviewRow = memo(
  ({ index, row, runs, isPicked, isMarked, isStop, children }: ReviewRowProps) => {
    const { kind, oldNo, newNo, text } = row;
    // These rows carry neither `data-row` nor a gutter button, so they cannot be pressed or
    // reached with the arrow keys. Returning here also leaves only the kinds that are looked up in
    // `DIFF_LOOKS`.
    if (kind === 'hunk' || kind === 'note')
      return (
        <tr className="review-hunk">
          <td>{text || ' '}</td>
        </tr>
      );
    const { sign, kind: change } = DIFF_LOOKS[kind];
    return (
      <>
        <tr
          className="diff-row review-row"
          data-row={index}
          data-kind={change}
          data-picked={isPicked || undefined}
          data-commented={isMarked || undefined}
        >
          <td>
            <button
              type="button"
              className="review-gutter"
              tabIndex={isStop ? 0 : -1}
              title="Comment on this line — drag or shift-click for several"
              aria-label={`Comment on ${newNo === null ? 'old' : 'new'} line ${newNo ?? oldNo}`}
            >
              <b aria-hidden="true">{oldNo}</b>
              <b aria-hidden="true">{newNo}</b>
              <span aria-hidden="true">+</span>
            </button>
          </td>
          <td className="review-sign">{sign}</td>
          <td className="review-code">
            {runs
              ? runs.map(([part, color], position) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a run has nothing else
                  <span key={position} className={color}>
                    {part}
                  </span>
                ))
              : text || ' '}
          </td>
        </tr>
        {children && (
          <tr className="review-below">
            <td>{children}</td>
          </tr>
        )}
      </>
    );
  },
);
