import { memo, useMemo } from 'react';
import { usePages } from '../../app/usePages';
import { InlineRow } from '../../files/review/InlineDiff';
import { reviewPatch } from '../../files/review/reviewPatch';
import type { DiffRow } from '../../files/review/unifiedDiff';
import './PatchDiffView.css';

/** How many lines are drawn at once. The next ones come when the user scrolls near the last. */
const PAGE = 300;

/** The changed lines of one file, of any length. */
export function PatchDiffView({ diff }: { diff: string }) {
  const { rows, note } = useMemo(() => reviewPatch(diff), [diff]);
  const { pages, hasMore, end } = usePages<HTMLDivElement>(Math.ceil(rows.length / PAGE));

  if (note) return <p className="inline-diff-note">{note}</p>;
  return (
    <div className="diff inline-diff">
      <div>
        {Array.from({ length: pages }, (_none, page) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a diff is replaced as a whole
          <DiffPage key={page} rows={rows} from={page * PAGE} />
        ))}
        {hasMore && <div ref={end} className="patch-diff-end" />}
      </div>
    </div>
  );
}

const DiffPage = memo(({ rows, from }: { rows: readonly DiffRow[]; from: number }) => (
  <div className="patch-diff-page">
    {rows.slice(from, from + PAGE).map((row, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a diff is replaced as a whole
      <InlineRow key={index} row={row} />
    ))}
  </div>
));
