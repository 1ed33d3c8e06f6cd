import { counted } from '../../app/format';
import type { FileDiffState } from './fileDiff';
import { type DiffRow, hasLineChanges, parseUnifiedDiff } from './unifiedDiff';

const CONTEXT_LINES = 3;

/**
 * The changes of one file for the user's decision: each changed line with three lines around it. A row tells how many
 * unchanged lines are left out.
 */
export function reviewPatch(section: string): FileDiffState {
  const parsed = parseUnifiedDiff(section);
  const rows: DiffRow[] = [];
  let nextLine = 1;
  let hidden = 0;
  for (const [index, hunk] of parsed.hunks.entries()) {
    hidden += Math.max(hunk.newStart - nextLine, 0);
    nextLine = hunk.newStart;
    for (const [place, row] of hunk.rows.entries()) {
      if (row.newNo !== null) nextLine = row.newNo + 1;
      const around = hunk.rows.slice(Math.max(place - CONTEXT_LINES, 0), place + CONTEXT_LINES + 1);
      if (row.kind === 'ctx' && !hasLineChanges(around)) {
        hidden += 1;
        continue;
      }
      if (hidden > 0) {
        const text = counted(hidden, 'unchanged line');
        rows.push({ kind: 'hunk', oldNo: null, newNo: null, text, hunk: index });
      }
      hidden = 0;
      rows.push(row);
    }
  }
  return {
    ...parsed,
    rows,
    state: 'ready',
    raw: section,
    note: rows.length > 0 ? null : noteFor(section),
  };
}

const noteFor = (section: string) =>
  /^(Binary files |GIT binary patch)/m.test(section)
    ? 'Binary file — no text diff.'
    : 'No changed lines.';

/** A whole new file, as lines that are added. */
export function reviewContent(content: string): FileDiffState {
  const rows = content
    .split('\n')
    .map((text, index): DiffRow => ({ kind: 'add', oldNo: null, newNo: index + 1, text, hunk: 0 }));
  const added = rows.length;
  return { rows, hunks: [], added, removed: 0, state: 'ready', raw: content, note: null };
}
