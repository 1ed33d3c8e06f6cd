/*
 * Flattens the answer of a text search into one list, each file followed by its matches, and words
 * the summary for it. The text of a hit is trimmed, so its highlight is moved to fit, while line,
 * column and length stay as the search gave them, for opening the file.
 */
import type { SearchFile, SearchMatch } from '@brenvik/shared-types';
import { counted } from '../../app/format';

interface OfFile {
  readonly id: string;
  readonly filePath: string;
  readonly relativePath: string;
}
export interface FileRow extends OfFile {
  readonly kind: 'file';
  readonly count: number;
  readonly collapsed: boolean;
}
export interface HitRow extends OfFile {
  readonly kind: 'hit';
  readonly line: number;
  readonly column: number;
  readonly length: number;
  /** The line without the white space around it. */
  readonly text: string;
  /** Where the match begins and ends in the text. */
  readonly highlight: readonly [start: number, end: number];
}
export type SearchRow = FileRow | HitRow;

/** Each file, and below it its matches, unless it is collapsed. */
export function buildSearchRows(
  results: readonly SearchFile[],
  collapsed: ReadonlySet<string>,
): SearchRow[] {
  return results.flatMap(({ filePath, relativePath, matches }): SearchRow[] => {
    const isCollapsed = collapsed.has(filePath);
    const ofFile = { filePath, relativePath };
    // Taken before folding, so a collapsed file still tells how many matches it has.
    const count = matches.length;
    return [
      { kind: 'file', id: `file:${filePath}`, ...ofFile, count, collapsed: isCollapsed },
      ...(isCollapsed ? [] : matches).map((match) => hitRow(match, ofFile)),
    ];
  });
}

function hitRow(
  { line, column, length, lineContent, contentStart = 0 }: SearchMatch,
  ofFile: Omit<OfFile, 'id'>,
): HitRow {
  const text = lineContent.trim();
  const indent = lineContent.length - lineContent.trimStart().length;
  // Keeps both ends inside the text when a match reaches into the white space that was trimmed.
  const at = (position: number) => Math.min(Math.max(position, 0), text.length);
  // Column 9 with an indent of 2 gives 6. For content that starts at 72000 in its line, column
  // 72003 gives 2.
  const start = column - 1 - contentStart - indent;
  const id = `hit:${ofFile.filePath}:${line}:${column}`;
  const highlight = [at(start), at(start + length)] as const;
  return { kind: 'hit', id, ...ofFile, line, column, length, text, highlight };
}

/**
 * The total is passed in because the results may hold fewer matches than were found.
 */
export function searchSummary(results: readonly SearchFile[], total: number): string {
  if (total === 0) return 'No results';
  return `${counted(total, 'match', 'matches')} in ${counted(results.length, 'file')}`;
}
