import { memo, useEffect, useMemo, useRef, useState } from 'react';
import { InlineRow } from '../../files/review/InlineDiff';
import { reviewPatch } from '../../files/review/reviewPatch';
import type { DiffRow } from '../../files/review/unifiedDiff';

/** How many lines are drawn at once. The next ones come when the user scrolls near the last. */
const PAGE = 300;

/** The changed lines of one file, of any length. */
export function PatchDiffView({ diff }: { diff: string }) {
  const { rows, note } = useMemo(() => reviewPatch(diff), [diff]);
  const [pages, setPages] = useState(1);
  const end = useRef<HTMLDivElement>(null);
  const isWhole = pages * PAGE >= rows.length;

  useEffect(() => {
    if (isWhole || !end.current) return;
    const options: IntersectionObserverInit & { scrollMargin: string } = { scrollMargin: '1000px' };
    // A new observer tells at once whether the end is still near. A busy page hears of several changes together.
    const observer = new IntersectionObserver((changes) => {
      if (changes.some(({ isIntersecting }) => isIntersecting)) setPages(pages + 1);
    }, options);
    observer.observe(end.current);
    return () => observer.disconnect();
  }, [isWhole, pages]);

  if (note) return <p className="inline-diff-note">{note}</p>;
  return (
    <div className="diff inline-diff">
      <div>
        {Array.from({ length: Math.min(pages, Math.ceil(rows.length / PAGE)) }, (_none, page) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a diff is replaced as a whole
          <DiffPage key={page} rows={rows} from={page * PAGE} />
        ))}
        {!isWhole && <div ref={end} className="patch-diff-end" />}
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
