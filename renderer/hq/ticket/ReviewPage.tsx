import type { StaffAgent } from '@brenvik/shared-types';
import { memo, type ReactNode } from 'react';
import type { DiffRow } from '../../files/review/unifiedDiff';
import { CommentNote } from './CommentNote';
import type { DiffColors } from './diffColors';
import { ReviewRow } from './ReviewRow';
import type { ReviewComment } from './reviewComments';

export const PAGE_ROWS = 200;

interface ReviewPageProps {
  /** All of the file. */
  rows: readonly DiffRow[];
  start: number;
  colors: DiffColors;
  /** The picked rows, or -1. */
  from: number;
  to: number;
  /** The row where Tab arrives, or -1. */
  stop: number;
  comments: readonly ReviewComment[];
  people: readonly StaffAgent[];
  onRemove: (id: string) => void;
  /** The comment that is being written, below the last picked row. */
  box: ReactNode;
}

/** Some rows of a long diff. */
export const ReviewPage = memo(
  ({ rows, start, colors, from, to, stop, comments, people, onRemove, box }: ReviewPageProps) => {
    /** Nothing for most rows, which then need not be drawn again. */
    function below(row: number): ReactNode {
      const own = comments.filter((comment) => comment.to === row);
      if (own.length === 0 && !(box && row === to)) return undefined;
      return (
        <>
          {own.map((comment) => (
            <CommentNote key={comment.id} {...{ comment, people, onRemove }} />
          ))}
          {row === to && box}
        </>
      );
    }
    return (
      <tbody className="review-page">
        {rows.slice(start, start + PAGE_ROWS).map((row, offset) => {
          const index = start + offset;
          return (
            <ReviewRow
              key={index}
              index={index}
              row={row}
              runs={colors.get(row)}
              isPicked={index >= from && index <= to}
              isMarked={comments.some((one) => index >= one.from && index <= one.to)}
              isStop={index === stop}
            >
              {below(index)}
            </ReviewRow>
          );
        })}
      </tbody>
    );
  },
);
