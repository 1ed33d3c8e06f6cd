/*
 * Turns an edit, given as a diff or as the texts before and after, into rows to show, and counts
 * its added and removed lines. Both exported functions read the same full list of rows, so the
 * counts do not depend on how many rows are shown.
 */
import type { TraceEdit } from '@brenvik/shared-types';

export interface EditRow {
  readonly kind: 'add' | 'del' | 'ctx';
  readonly text: string;
}

const SHOWN_ROWS = 24;
const FILE_NAMES = /^(\+\+\+|index |diff --git )/;

/**
 * One final line break ends the last line and must not become an empty row.
 */
function linesOf(text: string | undefined): string[] {
  return text ? text.replace(/\n$/, '').split('\n') : [];
}

function allRows({ diff, before, after }: TraceEdit): EditRow[] {
  if (!diff) {
    return [
      ...linesOf(before).map((text) => ({ kind: 'del', text }) as const),
      ...linesOf(after).map((text) => ({ kind: 'add', text }) as const),
    ];
  }
  // Below the first "@@", "+++i" is an added line and not the name of a file.
  let isBody = false;
  return linesOf(diff).flatMap((line): EditRow[] => {
    if (line.startsWith('@@')) isBody = true;
    // All files pass through one loop, so each new file has to start in its header again.
    if (line.startsWith('diff --git ')) isBody = false;
    if (!isBody && FILE_NAMES.test(line)) return [];
    if (line.startsWith('+')) return [{ kind: 'add', text: line.slice(1) }];
    if (line.startsWith('-') && (isBody || !line.startsWith('---')))
      return [{ kind: 'del', text: line.slice(1) }];
    return [{ kind: 'ctx', text: line.replace(/^ /, '') }];
  });
}

/** The first rows of an edit, or the last ones while it is still being written. */
export function editDiffRows(
  edit: TraceEdit,
  limit = SHOWN_ROWS,
  direction: 'head' | 'tail' = 'head',
): { readonly rows: readonly EditRow[]; readonly hidden: number } {
  const all = allRows(edit);
  const hidden = Math.max(all.length - limit, 0);
  // With 40 rows and a limit of 24, 16 are hidden and the tail starts at row 17. Unlike
  // slice(-limit), this also gives no rows for a limit of 0.
  const rows = direction === 'head' ? all.slice(0, limit) : all.slice(hidden);
  return { rows, hidden };
}

export function editDiffStats(edit: TraceEdit): { added: number; removed: number } {
  const count = (wanted: EditRow['kind']) =>
    allRows(edit).filter(({ kind }) => kind === wanted).length;
  return { added: count('add'), removed: count('del') };
}
