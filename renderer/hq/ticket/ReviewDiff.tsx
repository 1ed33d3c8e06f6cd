/*
 * Shows the diff of one file and turns picked lines into review comments. Pointer and key events
 * are handled once on the table, which finds the row through `data-row` and moves `pick`. The
 * range from `pick` then decides which rows are marked and where the comment box stands. `add`
 * joins that range and the typed text into a comment for the parent and closes the box. Rows are
 * drawn in pages, and each page gets only the part of the state that concerns it.
 */
import type { ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import { type KeyboardEvent, memo, type PointerEvent, useEffect, useMemo, useState } from 'react';
import { Counts } from '../../app/controls/Counts';
import { usePages } from '../../app/usePages';
import { type DiffRow, parseUnifiedDiff } from '../../files/review/unifiedDiff';
import { diffSnippet, lineRangeLabel } from '../store/diffs';
import { CommentBox } from './CommentBox';
import { PAGE_ROWS, ReviewPage } from './ReviewPage';
import { firstMentioned, newCommentId, type ReviewComment } from './reviewComments';
import './ReviewDiff.css';
import { useDiffHighlight } from './useDiffHighlight';

interface ReviewDiffProps {
  file: string;
  /** From the first hunk on. */
  diff: string;
  /** Those on all files of the ticket. */
  comments: readonly ReviewComment[];
  /** Everyone who can be named. */
  people: readonly StaffAgent[];
  /** Who is suggested first. */
  team: readonly StaffAgent[];
  grants: readonly ProjectGrant[];
  /** Who has built this file. */
  fallbackTo: string | undefined;
  onAdd: (comment: ReviewComment) => void;
  onRemove: (id: string) => void;
}

/** The rows from where the pick began to where it reaches now. */
interface Pick {
  /**
   * Stays put while the pick grows, so `reach` may lie above or below it.
   */
  readonly anchor: number;
  readonly reach: number;
}

/**
 * Drops the notes and the empty context rows at the end; if nothing is left, the result is an
 * empty list. Comments keep their `from` and `to` as indexes into this list, so filtering it
 * differently would move them to other rows.
 */
export function readReviewRows(diff: string): readonly DiffRow[] {
  const rows = parseUnifiedDiff(diff).rows.filter(({ kind }) => kind !== 'note');
  const last = rows.findLastIndex(({ kind, text }) => kind !== 'ctx' || text !== '');
  return rows.slice(0, last + 1);
}

/**
 * Undefined for anything outside a row with `data-row`, which includes hunk headers.
 */
const rowAt = ({ target }: PointerEvent | MouseEvent | KeyboardEvent): number | undefined => {
  const row = target instanceof Element && target.closest<HTMLElement>('[data-row]');
  return row ? Number(row.dataset.row) : undefined;
};

/** One file of a ticket. The user picks lines at their numbers and writes what should change there. */
export const ReviewDiff = memo((props: ReviewDiffProps) => {
  const { file, diff, comments: all, people, team, grants, fallbackTo, onAdd, onRemove } = props;
  const comments = useMemo(() => all.filter((comment) => comment.file === file), [all, file]);
  const rows = useMemo(() => readReviewRows(diff), [diff]);
  const colors = useDiffHighlight(rows, file);
  const [pick, setPick] = useState<Pick>();
  const [isDragging, setDragging] = useState(false);
  const [entry, setEntry] = useState('');
  // Puts the ends in order: an anchor at 9 and a reach of 5 give 5 to 9. Without a pick both are
  // -1, which matches no row.
  const from = pick ? Math.min(pick.anchor, pick.reach) : -1;
  const to = pick ? Math.max(pick.anchor, pick.reach) : -1;

  // Listens on the window, because the button may be let go outside the table. Without this the
  // drag would go on when the pointer came back.
  useEffect(() => {
    if (!isDragging) return;
    const end = () => setDragging(false);
    const listening = new AbortController();
    for (const event of ['pointerup', 'pointercancel'])
      window.addEventListener(event, end, { signal: listening.signal });
    return () => listening.abort();
  }, [isDragging]);

  function pickRow(row: number, isShift: boolean) {
    // Shift moves only the reach and keeps the anchor. The typed text is not touched, so it
    // survives a new pick.
    setPick(isShift && pick ? { ...pick, reach: row } : { anchor: row, reach: row });
  }
  function close() {
    setPick(undefined);
    setEntry('');
  }
  function add() {
    const text = entry.trim();
    // The box can also submit from its input, where the disabled button does not help, so empty
    // text is stopped here.
    if (!text || !pick) return;
    // Settled when the comment is added and stored with it. It stays undefined when nobody is
    // named and the file has no fallback.
    const assignee = firstMentioned(text, people, grants) ?? fallbackTo;
    const lines = lineRangeLabel(rows, from, to);
    const code = diffSnippet(rows, from, to);
    onAdd({ id: newCommentId(), file, from, to, lines, code, text, assignee });
    close();
  }

  function onPointerDown(event: PointerEvent) {
    const row = rowAt(event);
    const isGutter = event.target instanceof Element && event.target.closest('.review-gutter');
    // Only the main button on a line number starts a pick, so the code itself can still be
    // selected as text.
    if (row === undefined || !isGutter || event.button !== 0) return;
    // The browser would select the text on the way.
    event.preventDefault();
    pickRow(row, event.shiftKey);
    setDragging(true);
  }
  function onPointerOver(event: PointerEvent) {
    const row = isDragging ? rowAt(event) : undefined;
    // Extends the pick as a shift press would. A hunk header cannot be its end, but a range may
    // run across one.
    if (row !== undefined && rows[row]?.kind !== 'hunk') pickRow(row, true);
  }
  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const { target, currentTarget } = event;
    if (!(target instanceof Element) || !target.matches('.review-gutter')) return;
    // Undefined for other keys. Those reach the bare `return` below, so Tab and the rest keep
    // their normal effect.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) {
      // Holds only the pages drawn so far. Past either end there is no element, and the focus
      // stays where it is.
      const gutters = [...currentTarget.querySelectorAll<HTMLElement>('.review-gutter')];
      gutters[gutters.indexOf(target as HTMLElement) + step]?.focus();
    } else if (event.key === 'Enter' || event.key === ' ') {
      const row = rowAt(event);
      if (row !== undefined) pickRow(row, event.shiftKey);
    } else return;
    event.preventDefault();
  }

  const added = rows.filter(({ kind }) => kind === 'add').length;
  const removed = rows.filter(({ kind }) => kind === 'del').length;
  // The one row that Tab reaches: the end of the pick, or else the first row that is not a hunk
  // header.
  const stop = pick?.reach ?? rows.findIndex(({ kind }) => kind !== 'hunk');
  const { pages, hasMore, end } = usePages<HTMLTableSectionElement>(
    Math.ceil(rows.length / PAGE_ROWS),
  );
  const box = pick && (
    <CommentBox
      {...{ file, people, team, grants, fallbackTo, entry }}
      lines={lineRangeLabel(rows, from, to)}
      onEntry={setEntry}
      onAdd={add}
      onCancel={close}
    />
  );
  return (
    <section className="review-diff">
      <header className="label">
        <span className="cut" title={file}>
          {file}
        </span>
        <Counts {...{ added, removed }} />
        <span>Click a line number to comment</span>
      </header>
      <table
        className="diff"
        aria-label={`Changes to ${file}`}
        {...{ onPointerDown, onPointerOver, onKeyDown }}
      >
        {Array.from({ length: pages }, (_none, page) => {
          // With a pick from 190 to 210, the pages starting at 0 and 200 both get the range, and
          // the one at 400 gets -1. Only the page at 200 holds row 210, so the box goes there once
          // the drag has ended.
          const start = page * PAGE_ROWS;
          const isWithin = (row: number) => row >= start && row < start + PAGE_ROWS;
          // A page that the pick does not reach is not drawn again.
          const isPicked = from < start + PAGE_ROWS && to >= start;
          return (
            <ReviewPage
              // biome-ignore lint/suspicious/noArrayIndexKey: a diff is replaced as a whole
              key={page}
              {...{ rows, start, colors, comments, people, onRemove }}
              from={isPicked ? from : -1}
              to={isPicked ? to : -1}
              stop={isWithin(stop) ? stop : -1}
              box={isWithin(to) && !isDragging && box}
            />
          );
        })}
        {hasMore && <tbody ref={end} />}
      </table>
    </section>
  );
});
