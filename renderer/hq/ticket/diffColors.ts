import type { CodeRun } from '../../app/markdown/codeColors';
import { highlightCode } from '../../app/markdown/highlightCode';
import type { DiffRow } from '../../files/review/unifiedDiff';

/** Pieces of a line, with their colours. */
export type DiffColors = ReadonlyMap<DiffRow, readonly CodeRun[]>;

/** Below what the highlighter takes at once. */
const PIECE_CHARS = 40_000;

/** The lines of a side that follow each other, so that a comment over several lines is one. */
export function codePieces(
  rows: readonly DiffRow[],
  changed: 'add' | 'del',
): readonly (readonly DiffRow[])[] {
  const pieces: DiffRow[][] = [];
  let hunk = -1;
  let chars = 0;
  for (const row of rows) {
    if (row.kind !== changed && row.kind !== 'ctx') continue;
    if (row.hunk !== hunk || chars > PIECE_CHARS) {
      pieces.push([]);
      chars = 0;
    }
    hunk = row.hunk;
    chars += row.text.length + 1;
    pieces.at(-1)?.push(row);
  }
  return pieces.filter((piece) => piece.some(({ kind }) => kind === changed));
}

/** The runs of a text with several lines, line by line. */
export function splitRuns(runs: readonly CodeRun[]): readonly (readonly CodeRun[])[] {
  const lines: CodeRun[][] = [[]];
  for (const [text, color] of runs) {
    for (const [index, part] of text.split('\n').entries()) {
      if (index > 0) lines.push([]);
      if (part) lines.at(-1)?.push([part, color]);
    }
  }
  return lines;
}

export async function colorDiff(rows: readonly DiffRow[], language: string): Promise<DiffColors> {
  const colors = new Map<DiffRow, readonly CodeRun[]>();
  // Unchanged lines stand on both sides, and take the colours of the new one.
  const pieces = [...codePieces(rows, 'del'), ...codePieces(rows, 'add')];
  const colored = await Promise.all(
    pieces.map((piece) => highlightCode(piece.map(({ text }) => text).join('\n'), language)),
  );
  for (const [index, runs] of colored.entries()) {
    const lines = runs && splitRuns(runs);
    for (const [line, row] of (pieces[index] ?? []).entries()) {
      const found = lines?.[line];
      if (found) colors.set(row, found);
    }
  }
  return colors;
}
