/*
 * Scores each file against the words of a query, drops those without a score and lets keepBest
 * gather the others, up to 200.
 */
import { type PaletteCandidate, paletteTokens, scoreTokens } from '../../app/palette/paletteMatch';
import { keepBest, type Scored } from '../../app/palette/rankCandidates';

const MOST_FOUND = 200;

/** The best first; of equally good ones, those that lie less deep. */
export function findFiles(files: readonly PaletteCandidate[], query: string): PaletteCandidate[] {
  const tokens = paletteTokens(query);
  const best: Scored<PaletteCandidate>[] = [];
  if (tokens.length === 0) return [];
  for (const row of files) {
    const score = scoreTokens(tokens, row);
    if (score === undefined) continue;
    // A higher score goes first. At equal scores the shorter hint wins: "src/a.ts" with 8
    // characters comes before "src/old/a.ts" with 12.
    keepBest(
      best,
      { row, score },
      MOST_FOUND,
      (one, other) =>
        other.score - one.score || (one.row.hint?.length ?? 0) - (other.row.hint?.length ?? 0),
    );
  }
  return best.map(({ row }) => row);
}
