export type PaletteScope = 'command' | 'settings' | 'file';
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
/** "> git" looks for "git" among the commands alone. */
export declare function parsePaletteQuery(raw: string): {
  scope: PaletteScope | 'all';
  query: string;
};
/** "New Terminal" and "ChatPanel" have two words each. */
export declare function isWordStart(text: string, position: number): boolean;
/** The token's characters in order, each at its first place after the one before. */
export declare function fuzzyMatch(
  token: string,
  text: string,
):
  | {
      score: number;
      position: number;
    }
  | undefined;
/** A group is named by the beginning of any of its words: "proj" names "Open Projects". */
export declare function groupMatches(token: string, group: string): boolean;
type Searched = Pick<PaletteCandidate, 'title' | 'hint' | 'group'>;
/** The title decides when it matches at all, also where the hint would match better. */
export declare function tokenScore(
  token: string,
  { title, hint, group }: Searched,
): number | undefined;
/** The words of a query, as they are looked for. */
export declare const paletteTokens: (query: string) => string[];
/** Nothing when one of the words is nowhere. A score may be negative and still is a match. */
export declare function scoreTokens(
  tokens: readonly string[],
  candidate: Searched,
): number | undefined;
export declare const paletteScore: (query: string, candidate: Searched) => number | undefined;
