export interface DiffRow {
  readonly kind: 'hunk' | 'ctx' | 'add' | 'del' | 'note';
  readonly oldNo: number | null;
  readonly newNo: number | null;
  /** Without the sign in front; of a hunk, the name of the section it stands in. */
  readonly text: string;
  /** The position of its hunk. */
  readonly hunk: number;
}

export interface DiffHunk {
  readonly header: string;
  readonly oldStart: number;
  readonly newStart: number;
  readonly added: number;
  readonly removed: number;
  /** All but the row of the hunk itself. */
  readonly rows: readonly DiffRow[];
}

export interface ParsedDiff {
  readonly rows: readonly DiffRow[];
  readonly hunks: readonly DiffHunk[];
  readonly added: number;
  readonly removed: number;
}

const HUNK = /^@@ -(\d+)(?:,\d+)? \+(\d+)(?:,\d+)? @@ ?(.*)$/s;

/** The changes of one file, as git prints them. */
export function parseUnifiedDiff(diff: string): ParsedDiff {
  const rows: DiffRow[] = [];
  const hunks: { -readonly [Field in keyof DiffHunk]: DiffHunk[Field] }[] = [];
  let ofHunk: DiffRow[] = [];
  let oldNo = 0;
  let newNo = 0;

  // Every line ends with a line feed, so what follows the last one is no line.
  for (const line of diff.replace(/\n$/, '').split('\n')) {
    if (line.startsWith('@@')) {
      const [, oldStart, newStart, section = ''] = HUNK.exec(line) ?? [];
      if (!oldStart || !newStart) continue;
      oldNo = Number(oldStart);
      newNo = Number(newStart);
      rows.push({ kind: 'hunk', oldNo: null, newNo: null, text: section, hunk: hunks.length });
      ofHunk = [];
      hunks.push({
        header: line,
        oldStart: oldNo,
        newStart: newNo,
        added: 0,
        removed: 0,
        rows: ofHunk,
      });
      continue;
    }
    const current = hunks.at(-1);
    if (!current) continue; // the lines that name the file
    const row = { hunk: hunks.length - 1, oldNo: null, newNo: null };
    const push = (next: DiffRow) => {
      rows.push(next);
      ofHunk.push(next);
    };
    if (line.startsWith('\\')) {
      push({ ...row, kind: 'note', text: line.replace(/^\\ ?/, '') });
    } else if (line.startsWith('+')) {
      push({ ...row, kind: 'add', newNo: newNo++, text: line.slice(1) });
      current.added += 1;
    } else if (line.startsWith('-')) {
      push({ ...row, kind: 'del', oldNo: oldNo++, text: line.slice(1) });
      current.removed += 1;
    } else {
      push({ ...row, kind: 'ctx', oldNo: oldNo++, newNo: newNo++, text: line.replace(/^ /, '') });
    }
  }
  const total = (count: 'added' | 'removed') => hunks.reduce((sum, hunk) => sum + hunk[count], 0);
  return { rows, hunks, added: total('added'), removed: total('removed') };
}

interface PatchLine {
  sign: ' ' | '+' | '-';
  readonly text: string;
  /** git's remark on a last line that has no line feed. */
  remark?: string;
}

/**
 * The patch for some rows of a hunk, or for all of them. One made against the old side stages them; one made against
 * the new side is applied backwards, to unstage or discard them.
 */
export function buildPartialPatch(
  hunk: DiffHunk,
  side: 'old' | 'new',
  chosen: ReadonlySet<DiffRow> | null,
): string {
  const lines: PatchLine[] = [];
  const staysHere = { old: 'del', new: 'add' }[side];
  let last: PatchLine | undefined;
  for (const row of hunk.rows) {
    if (row.kind === 'note') {
      if (last) last.remark = row.text;
      continue;
    }
    const sign = row.kind === 'add' ? '+' : row.kind === 'del' ? '-' : ' ';
    const isChosen = !chosen || chosen.has(row);
    // What was not chosen stays as it is on the side that the patch is made for, and is missing on the other.
    if (isChosen || sign === ' ') last = { sign, text: row.text };
    else last = row.kind === staysHere ? { sign: ' ', text: row.text } : undefined;
    if (last) lines.push(last);
  }
  const written = endLinesInside(lines, side);
  const count = (other: string) => written.filter(({ sign }) => sign !== other).length;
  const start = side === 'old' ? hunk.oldStart : hunk.newStart;
  return [
    `@@ -${start},${count('+')} +${start},${count('-')} @@`,
    ...written.flatMap(({ sign, text, remark }) =>
      remark === undefined ? [sign + text] : [sign + text, `\\ ${remark}`],
    ),
    '',
  ].join('\n');
}

/**
 * A part of a change can put lines behind one that was the last and has no line feed. git would join the two, so that
 * line gets its line feed on the side that the patch makes.
 */
function endLinesInside(lines: readonly PatchLine[], side: 'old' | 'new'): readonly PatchLine[] {
  const onlyBefore = side === 'old' ? '-' : '+';
  const lastMade = lines.findLastIndex(({ sign }) => sign !== onlyBefore);
  return lines.flatMap((line, index) => {
    if (line.remark === undefined || line.sign === onlyBefore || index === lastMade) return [line];
    const { sign, text, remark } = line;
    if (sign !== ' ') return [{ sign, text }];
    const removed: PatchLine = { sign: '-', text };
    const added: PatchLine = { sign: '+', text };
    (side === 'old' ? removed : added).remark = remark;
    return [removed, added];
  });
}

export const hasLineChanges = (rows: readonly DiffRow[]) =>
  rows.some(({ kind }) => kind === 'add' || kind === 'del');
