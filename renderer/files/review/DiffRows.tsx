/*
 * Draws the rows of a parsed diff, either in one column where lines can be picked and hunks
 * staged, or in two columns to read. The unified view keeps no selection of its own: pointer and
 * arrow keys are both turned into a hunk index and a place within that hunk, reported through a
 * callback, and the new range comes back as props. Each line carries that pair in a data
 * attribute, which ties a click to its row and lets the keyboard scroll to it.
 */
import { type KeyboardEvent, memo, type PointerEvent, useMemo } from 'react';
import { Button } from '../../app/controls/Button';
import { DIFF_LOOKS } from './InlineDiff';
import { type LineRange, pairDiffRows } from './linePicks';
import type { ReviewSide } from './reviewRows';
import type { DiffHunk, DiffRow } from './unifiedDiff';

export type HunkAction = 'stage' | 'unstage' | 'discard';

interface UnifiedDiffRowsProps {
  rows: readonly DiffRow[];
  hunks: readonly DiffHunk[];
  side: ReviewSide;
  isBusy: boolean;
  /**
   * Lies within one hunk. Its "to" is the end that the arrows move on from, and it may be above
   * "from".
   */
  range: LineRange | undefined;
  /**
   * Looked up by object, so it has to hold the very rows that are passed in, not copies.
   */
  picked: ReadonlySet<DiffRow>;
  onPick: (hunk: number, row: number, isShift: boolean) => void;
  onHunk: (hunk: DiffHunk, action: HunkAction) => void;
}

/** A file's changes line by line. Lines are picked with the pointer, or with the arrows once the rows have the focus. */
export function UnifiedDiffRows(props: UnifiedDiffRowsProps) {
  const { rows, hunks, side, isBusy, range, picked, onPick, onHunk } = props;
  // A range picked upwards, from 7 to 3, gives first 3 and last 7. With no range the defaults 0
  // and -1 leave nothing between them. The compare function matters, as a plain sort would put 10
  // before 9.
  const [first = 0, last = -1] = range ? [range.from, range.to].sort((a, b) => a - b) : [];
  // From a row object to its place in its hunk. It works because the flat list and the hunks share
  // the same objects; a row found in no hunk has no place and can't be picked.
  const places = useMemo(
    () => new Map(hunks.flatMap((hunk) => hunk.rows.map((row, place) => [row, place] as const))),
    [hunks],
  );

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    // The press usually lands on a number or the text inside a line, so this climbs to the element
    // that carries the pair. Hunk heads and notes have none and are ignored.
    const line = (event.target as Element).closest<HTMLElement>('[data-line]')?.dataset.line;
    if (line === undefined || event.button !== 0) return;
    const [hunk = 0, row = 0] = line.split(':').map(Number);
    // The browser would select all the text between.
    if (event.shiftKey) event.preventDefault();
    onPick(hunk, row, event.shiftKey);
  }
  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Keys pressed on a button inside a hunk head bubble up to here too, and are left alone.
    if (!step || event.target !== event.currentTarget) return;
    // Outside, the arrows go from file to file.
    event.preventDefault();
    event.stopPropagation();
    // The arrows skip context lines. With Shift held, lines of other hunks are dropped as well, so
    // a growing range can't leave its hunk.
    const changed = rows.filter(
      ({ kind, hunk }) =>
        (kind === 'add' || kind === 'del') && !(event.shiftKey && range && hunk !== range.hunk),
    );
    const now = range ? hunks[range.hunk]?.rows[range.to] : undefined;
    // Past either end the index finds nothing and the pick stays where it is, without wrapping
    // around. With no range yet, Down starts at the first changed line and Up at the last.
    const next = now ? changed[changed.indexOf(now) + step] : changed.at(step > 0 ? 0 : -1);
    const place = next && places.get(next);
    if (!next || place === undefined) return;
    onPick(next.hunk, place, event.shiftKey);
    // The line is already in the page, as a pick changes its marks and not which rows are drawn.
    event.currentTarget
      .querySelector(`[data-line="${next.hunk}:${place}"]`)
      ?.scrollIntoView({ block: 'nearest' });
  }

  return (
    <section
      className="diff-lines"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrows pick lines here
      tabIndex={0}
      aria-label="Changed lines"
      onPointerDown={onPointerDown}
      onKeyDown={onKeyDown}
    >
      {rows.map((row, index) => {
        if (row.kind === 'hunk')
          // biome-ignore lint/suspicious/noArrayIndexKey: a diff is replaced as a whole
          return <HunkHead key={index} {...{ row, side, isBusy, onHunk }} hunk={hunks[row.hunk]} />;
        const place = places.get(row);
        const isMarked =
          place !== undefined && row.hunk === range?.hunk && place >= first && place <= last;
        return (
          <DiffLine
            // biome-ignore lint/suspicious/noArrayIndexKey: a diff is replaced as a whole
            key={index}
            row={row}
            place={place}
            isMarked={isMarked}
            isPicked={picked.has(row)}
          />
        );
      })}
    </section>
  );
}

interface HunkHeadProps extends Pick<UnifiedDiffRowsProps, 'side' | 'isBusy' | 'onHunk'> {
  row: DiffRow;
  hunk: DiffHunk | undefined;
}

function HunkHead({ row, hunk, side, isBusy, onHunk }: HunkHeadProps) {
  // Gives nothing when the head has no hunk, since there would be nothing to act on.
  const button = (action: HunkAction, label: string, kind: 'quiet' | 'danger' = 'quiet') =>
    hunk && (
      <Button small kind={kind} disabled={isBusy} onClick={() => onHunk(hunk, action)}>
        {label}
      </Button>
    );
  return (
    <div className="diff-hunk">
      <span className="cut">{row.text || `+${hunk?.added ?? 0} −${hunk?.removed ?? 0}`}</span>
      <span className="diff-hunk-tools">
        {side === 'staged' ? (
          button('unstage', 'Unstage hunk')
        ) : (
          <>
            {button('stage', 'Stage hunk')}
            {button('discard', 'Discard hunk', 'danger')}
          </>
        )}
      </span>
    </div>
  );
}

interface DiffLineProps {
  row: DiffRow;
  place: number | undefined;
  isMarked: boolean;
  isPicked: boolean;
}

/**
 * While a range grows, most lines get the same props as before and are not drawn again. That
 * relies on the row objects staying the same between renders.
 */
const DiffLine = memo(({ row, place, isMarked, isPicked }: DiffLineProps) => {
  if (row.kind === 'note' || row.kind === 'hunk')
    return <div className="diff-note">{row.text}</div>;
  const { sign, kind } = DIFF_LOOKS[row.kind];
  return (
    <div
      className="diff-row"
      data-kind={kind}
      data-line={place === undefined ? undefined : `${row.hunk}:${place}`}
      data-marked={isMarked || undefined}
      data-picked={isPicked || undefined}
    >
      <b>{row.oldNo}</b>
      <b>{row.newNo}</b>
      <i>{sign}</i>
      <span>{row.text || ' '}</span>
    </div>
  );
});

/** Before and after, in two columns. */
export function SplitDiffRows({ rows }: { rows: readonly DiffRow[] }) {
  // Notes belong to neither side and are taken out before the pairing.
  const pairs = useMemo(() => pairDiffRows(rows.filter(({ kind }) => kind !== 'note')), [rows]);
  return (
    <div className="diff-pairs">
      {pairs.map((pair, index) => {
        const { left, right } = pair;
        // One side may be missing, for example beside a line that was only added, so the kind is
        // read from whichever is there.
        const head = left ?? right;
        return head?.kind === 'hunk' ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a diff is replaced as a whole
          <div key={index} className="diff-hunk">
            {head.text}
          </div>
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: a diff is replaced as a whole
          <div key={index} className="diff-pair">
            <HalfRow row={left} number={left?.oldNo} kind={left?.kind === 'del' && 'removed'} />
            <HalfRow row={right} number={right?.newNo} kind={right?.kind === 'add' && 'added'} />
          </div>
        );
      })}
    </div>
  );
}

interface HalfRowProps {
  row: DiffRow | undefined;
  number: number | null | undefined;
  kind: 'added' | 'removed' | false;
}
/**
 * A missing side is marked as empty, while a blank line of the file still gets a space as its
 * text.
 */
const HalfRow = ({ row, number, kind }: HalfRowProps) => (
  <div className="diff-row" data-kind={kind || undefined} data-empty={!row || undefined}>
    <b>{number}</b>
    <span>{row && (row.text || ' ')}</span>
  </div>
);
