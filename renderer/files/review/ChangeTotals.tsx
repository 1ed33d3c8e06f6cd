/*
 * Adds up the line counts of the changed files and shows them beside the number of files. Each
 * part is left out when it is zero, so with no changes nothing is drawn.
 */
import { memo } from 'react';
import { Tooltip } from '../../app/controls/Tooltip';
import { formatLineCount } from './changedFile';
import type { LineCounts } from './readChanges';

/** How many files changed, and how many lines in all of them. */
export const ChangeTotals = memo(({ files = 0, stats }: { files?: number; stats: LineCounts }) => {
  const lines = Object.values(stats);
  // With two files of 3 and 4 added lines this gives 7 for "added"; with no files it gives 0.
  const total = (side: 'added' | 'removed') => lines.reduce((sum, file) => sum + file[side], 0);
  const [added, removed] = [total('added'), total('removed')];
  return (
    <>
      {files > 0 && <span className="label">{files}</span>}
      {added + removed > 0 && (
        <Tooltip label={`${added} added, ${removed} removed`}>
          <span className="counts">
            <ins>+{formatLineCount(added)}</ins>
            <del>−{formatLineCount(removed)}</del>
          </span>
        </Tooltip>
      )}
    </>
  );
});
