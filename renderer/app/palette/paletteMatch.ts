type PaletteScope = 'command' | 'settings' | 'file';

/** One row that a keyboard picker may show. */
export interface PaletteCandidate {
  /** What the picker acts on; unique within a list. */
  readonly id: string;
  readonly title: string;
  readonly group: string;
  readonly hint?: string;
  /** At the right of the row, and never searched: a shortcut, an age. */
  readonly meta?: string;
  readonly scope: PaletteScope;
}

const SCOPES: Readonly<Record<string, PaletteScope>> = {
  '>': 'command',
  '@': 'settings',
  '#': 'file',
};

/** "> git" looks for "git" among the commands alone. */
export function parsePaletteQuery(raw: string): { scope: PaletteScope | 'all'; query: string } {
  const text = raw.trim();
  const scope = SCOPES[text.charAt(0)];
  return scope ? { scope, query: text.slice(1).trimStart() } : { scope: 'all', query: text };
}

const CHARACTER = 10;
const ADJACENT = 8;
const AT_START = 40;
const AT_WORD_START = 24;
const PER_LENGTH = 0.01;
const HINT_WEIGHT = 0.7;
const GROUP_MATCH_SCORE = 0.35;

/** "New Terminal" and "ChatPanel" have two words each. */
export function isWordStart(text: string, position: number): boolean {
  if (position <= 0) return true;
  return (
    /[ \-_/.]/.test(text.charAt(position - 1)) ||
    (/[a-z]/.test(text.charAt(position - 1)) && /[A-Z]/.test(text.charAt(position)))
  );
}

/** The token's characters in order, each at its first place after the one before. */
function fuzzyMatch(token: string, text: string): { score: number; position: number } | undefined {
  const lower = text.toLowerCase();
  let score = CHARACTER * token.length - PER_LENGTH * text.length;
  let first = 0;
  let previous = -1;
  for (let index = 0; index < token.length; index++) {
    const position = lower.indexOf(token.charAt(index), previous + 1);
    if (position < 0) return undefined;
    if (index === 0) first = position;
    else if (position === previous + 1) score += ADJACENT;
    previous = position;
  }
  if (first === 0) score += AT_START;
  else if (isWordStart(text, first)) score += AT_WORD_START;
  return { score: score - first, position: first };
}

/** A group is named by the beginning of any of its words: "proj" names "Open Projects". */
export function groupMatches(token: string, group: string): boolean {
  if (!token) return false;
  const name = group.toLowerCase();
  return name.startsWith(token) || name.includes(` ${token}`);
}

type Searched = Pick<PaletteCandidate, 'title' | 'hint' | 'group'>;

/** The title decides when it matches at all, also where the hint would match better. */
function tokenScore(token: string, { title, hint, group }: Searched): number | undefined {
  const inTitle = fuzzyMatch(token, title);
  if (inTitle) return inTitle.score;
  const inHint = hint ? fuzzyMatch(token, hint) : undefined;
  if (inHint) return inHint.score * HINT_WEIGHT;
  return groupMatches(token, group) ? GROUP_MATCH_SCORE : undefined;
}

/** The words of a query, as they are looked for. */
export const paletteTokens = (query: string): string[] =>
  query.toLowerCase().split(/\s+/).filter(Boolean);

/** Nothing when one of the words is nowhere. A score may be negative and still is a match. */
export function scoreTokens(tokens: readonly string[], candidate: Searched): number | undefined {
  let sum = 0;
  for (const token of tokens) {
    const score = tokenScore(token, candidate);
    if (score === undefined) return undefined;
    sum += score;
  }
  return sum;
}

export const paletteScore = (query: string, candidate: Searched): number | undefined =>
  scoreTokens(paletteTokens(query), candidate);
