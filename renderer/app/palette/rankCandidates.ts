import {
  groupMatches,
  type PaletteCandidate,
  paletteTokens,
  parsePaletteQuery,
  scoreTokens,
} from './paletteMatch';

const DEFAULT_GROUP_LIMIT = 8;

interface RankingOptions {
  /** How many rows a group keeps. */
  readonly limitPerGroup?: number;
  /** For single groups, in place of the common limit. */
  readonly limits?: Readonly<Record<string, number>>;
  /** Groups that are not in it come last. */
  readonly groupOrder?: readonly string[];
}

export interface Scored<T> {
  readonly row: T;
  readonly score: number;
}
type Order = (one: Scored<PaletteCandidate>, other: Scored<PaletteCandidate>) => number;

const { compare } = new Intl.Collator();
const byScore: Order = (one, other) =>
  other.score - one.score ||
  one.row.title.length - other.row.title.length ||
  compare(one.row.title, other.row.title);
const asGiven: Order = () => 0;

/** Of thousands of rows a picker shows a few, so the others are never sorted. */
export function keepBest<T extends PaletteCandidate>(
  best: Scored<T>[],
  scored: Scored<T>,
  limit: number,
  order: Order,
): void {
  let place = best.length;
  for (let above = best[place - 1]; above && order(scored, above) < 0; above = best[place - 1])
    place -= 1;
  if (place >= limit) return;
  best.splice(place, 0, scored);
  if (best.length > limit) best.pop();
}

/** What a keyboard picker shows for a query: the best of each group, and the group that was named first. */
export function rankCandidates<T extends PaletteCandidate>(
  candidates: readonly T[],
  rawQuery: string,
  { limitPerGroup = DEFAULT_GROUP_LIMIT, limits = {}, groupOrder = [] }: RankingOptions = {},
): T[] {
  const { scope, query } = parsePaletteQuery(rawQuery);
  const tokens = paletteTokens(query);
  const order = tokens.length > 0 ? byScore : asGiven;

  // In the order in which the groups are first met.
  const groups = new Map<string, Scored<T>[]>();
  for (const row of candidates) {
    if (scope !== 'all' && row.scope !== scope) continue;
    const best = groups.get(row.group) ?? [];
    groups.set(row.group, best);
    const score = scoreTokens(tokens, row);
    if (score !== undefined)
      keepBest(best, { row, score }, limits[row.group] ?? limitPerGroup, order);
  }

  return [...groups]
    .map(([name, best]) => ({
      best,
      isNamed: tokens.some((token) => groupMatches(token, name)),
      place: groupOrder.includes(name) ? groupOrder.indexOf(name) : groupOrder.length,
      score: best[0]?.score ?? 0,
    }))
    .sort(
      (one, other) =>
        Number(other.isNamed) - Number(one.isNamed) ||
        one.place - other.place ||
        other.score - one.score,
    )
    .flatMap(({ best }) => best.map(({ row }) => row));
}
