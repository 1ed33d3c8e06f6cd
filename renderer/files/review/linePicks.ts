import type { DiffRow } from './unifiedDiff';

/** What is picked, inside one hunk; either end may be the larger. */
export interface LineRange {
  readonly hunk: number;
  readonly from: number;
  readonly to: number;
}

/** Pressing the only picked row again picks nothing; with Shift the range grows. */
export function pickLine(
  range: LineRange | undefined,
  hunk: number,
  row: number,
  isShift: boolean,
): LineRange | undefined {
  if (isShift && range?.hunk === hunk) return { ...range, to: row };
  const isOnlyOne = range?.hunk === hunk && range.from === row && range.to === row;
  return isOnlyOne ? undefined : { hunk, from: row, to: row };
}

/** One line of the two columns: what was there, and what stands there now. */
export interface DiffRowPair {
  readonly left: DiffRow | undefined;
  readonly right: DiffRow | undefined;
}

/** Removed lines stand beside the added ones that follow them. */
export function pairDiffRows(rows: readonly DiffRow[]): readonly DiffRowPair[] {
  const pairs: DiffRowPair[] = [];
  let removed: DiffRow[] = [];
  let added: DiffRow[] = [];
  function flush() {
    for (let line = 0; line < Math.max(removed.length, added.length); line++)
      pairs.push({ left: removed[line], right: added[line] });
    removed = [];
    added = [];
  }
  for (const row of rows) {
    if (row.kind === 'add') {
      added.push(row);
      continue;
    }
    if (row.kind !== 'del' || added.length > 0) flush();
    if (row.kind === 'del') removed.push(row);
    else pairs.push({ left: row, right: row });
  }
  flush();
  return pairs;
}
