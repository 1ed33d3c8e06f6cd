import type { DiffRow as ParsedRow } from '../../files/review/unifiedDiff';

/** What a comment needs of a row. */
type DiffRow = Pick<ParsedRow, 'kind' | 'text'> & Partial<Pick<ParsedRow, 'oldNo' | 'newNo'>>;

/** A longer diff is shown without colours. */
export const HIGHLIGHT_MAX_ROWS = 4000;

const EXTENSIONS = {
  typescript: 'ts tsx mts cts',
  javascript: 'js jsx mjs cjs',
  json: 'json',
  bash: 'sh bash zsh',
  css: 'css scss less',
  xml: 'html htm xml svg vue',
  markdown: 'md mdx',
  python: 'py',
  go: 'go',
  rust: 'rs',
  java: 'java kt',
  sql: 'sql',
  yaml: 'yml yaml',
  swift: 'swift',
} as const;
const LANGUAGES: ReadonlyMap<string, string> = new Map(
  Object.entries(EXTENSIONS).flatMap(([language, extensions]) =>
    extensions.split(' ').map((extension) => [extension, language] as const),
  ),
);
export const languageForPath = (path: string): string | undefined =>
  LANGUAGES.get(path.slice(path.lastIndexOf('.') + 1).toLowerCase());

const SIGNS = { add: '+', del: '-', ctx: ' ' } as const;
type DiffLine = DiffRow & { readonly kind: keyof typeof SIGNS };
const isDiffLine = (row: DiffRow): row is DiffLine => row.kind in SIGNS;

const linesOf = (rows: readonly DiffRow[], first: number, last: number) =>
  rows.slice(first, last + 1).filter(isDiffLine);

/** "line 12", "lines 12–15". Both indexes belong to the range. */
export function lineRangeLabel(rows: readonly DiffRow[], first: number, last: number): string {
  const numbers = linesOf(rows, first, last)
    .map(({ oldNo, newNo }) => newNo ?? oldNo)
    .filter((number) => typeof number === 'number');
  if (numbers.length === 0) return '';
  const [from, to] = [Math.min(...numbers), Math.max(...numbers)];
  return from === to ? `line ${from}` : `lines ${from}–${to}`;
}

export const diffSnippet = (rows: readonly DiffRow[], first: number, last: number): string =>
  linesOf(rows, first, last)
    .map(({ kind, text }) => SIGNS[kind] + text)
    .join('\n');

/** The diff of each file from its first hunk on, by path. */
export function hunksByFile(patch: string): Map<string, string> {
  const hunks = new Map<string, string>();
  for (const piece of patch.split(/^(?=diff --git )/m)) {
    const path = pathOf(piece);
    if (path) hunks.set(path, piece.slice(Math.max(piece.search(/^@@/m), 0)));
  }
  return hunks;
}

/** A path may contain blanks, so the header line alone does not tell where the second one begins. */
function pathOf(piece: string): string | undefined {
  const [header = '', ...lines] = piece.split('\n', 8);
  if (!header.startsWith('diff --git ')) return undefined;
  const named = (start: string) =>
    lines
      .find((line) => line.startsWith(start))
      ?.slice(start.length)
      .replace(/\t$/, '');
  const both = header.slice('diff --git '.length);
  // Pictures and empty files have no other lines with their path. There, the header names it twice.
  return named('+++ b/') ?? named('--- a/') ?? both.slice((both.length + 5) / 2);
}
