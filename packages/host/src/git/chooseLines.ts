interface Row {
  readonly sign: string;
  readonly text: string;
  /** The line of the new file that it stands for, or that stands in its place. */
  readonly line: number;
  /** It is the last of its side, and has no line break. */
  readonly isUnended: boolean;
}

/** A removed line goes with the added one that takes its place; where none does, with the line that follows. */
function readRows(lines: readonly string[], start: number): Row[] {
  const rows: Row[] = [];
  let next = start;
  for (let at = 0; at < lines.length; ) {
    const length = (sign: string, from: number) => {
      let end = from;
      while (lines[end]?.startsWith(sign) || (end > from && lines[end]?.startsWith('\\'))) end += 1;
      return end;
    };
    const removedEnd = length('-', at);
    const addedEnd = length('+', removedEnd);
    const added = lines.slice(removedEnd, addedEnd).filter((line) => !line.startsWith('\\')).length;
    const end = Math.max(addedEnd, at + 1);
    let [removedSeen, addedSeen] = [0, 0];
    for (; at < end; at += 1) {
      const line = lines[at] ?? '';
      const sign = line.charAt(0);
      if (sign === '\\') continue;
      const row = {
        sign,
        text: line.slice(1),
        isUnended: lines[at + 1]?.startsWith('\\') === true,
      };
      if (sign === '-') {
        rows.push({ ...row, line: next + Math.min(removedSeen, Math.max(added - 1, 0)) });
        removedSeen += 1;
      } else {
        rows.push({ ...row, line: next + addedSeen });
        addedSeen += 1;
      }
    }
    next += addedSeen;
  }
  return rows;
}

/**
 * The part of a file's diff that touches some lines of its new side, as hunks of their own. They fit the old side, or
 * with `isReverse` the new one, from which they are then taken back.
 */
export function chooseLines(diff: string, from: number, to: number, isReverse: boolean): string[] {
  return diff
    .split(/^(?=@@ )/m)
    .slice(1)
    .flatMap((hunk) => {
      const [header = '', ...lines] = hunk.replace(/\n$/, '').split('\n');
      const [, oldStart, newStart] = /^@@ -(\d+)\S* \+(\d+)/.exec(header) ?? [];
      const rows = readRows(lines, Number(newStart));
      const isChosen = ({ sign, line }: Row) => sign !== ' ' && line >= from && line <= to;
      if (!rows.some(isChosen)) return [];
      // Changes that are not chosen do not exist on the side that stays.
      const [gone, kept] = isReverse ? ['-', '+'] : ['+', '-'];
      const chosen = rows.flatMap((row) => {
        const sign = isChosen(row) ? row.sign : row.sign === kept ? ' ' : row.sign;
        if (!isChosen(row) && row.sign === gone) return [];
        return [sign + row.text, ...(row.isUnended ? ['\\'] : [])];
      });
      const start = isReverse ? newStart : oldStart;
      return [`@@ -${start},0 +${start},0 @@\n${chosen.join('\n')}\n`];
    });
}
