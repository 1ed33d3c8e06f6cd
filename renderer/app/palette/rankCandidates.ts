import {
  groupMatches,
  type PaletteCandidate,
  paletteTokens,
  parsePaletteQuery,
  scoreTokens,
} from './paletteMatch';

interface RankingOptions {
  /** How many rows a group keeps. */
  readonly limitPerGroup?: number;
  /** For single groups, in place of the common limit. */
  readonly limits?: Readonly<Record<string, number>>;
  /** Groups that are not in it come last. */
  readonly groupOrder?: readonly string[];
}

interface Scored<T> {
  readonly candidate: T;
  readonly score: number;
}
interface Group<T> {
  readonly name: string;
  readonly isNamed: boolean;
  readonly place: number;
  readonly best: number;
  readonly firstSeen: number;
  readonly members: Scored<T>[];
}

const { compare } = new Intl.Collator();

const byScore = <T extends PaletteCandidate>(one: Scored<T>, other: Scored<T>) =>
  other.score - one.score ||
  one.candidate.title.length - other.candidate.title.length ||
  compare(one.candidate.title, other.candidate.title);

/** What a keyboard picker shows for a query: the best of each group, and the group that was named first. */
export function rankCandidates<T extends PaletteCandidate>(
  candidates: readonly T[],
  rawQuery: string,
  { limitPerGroup = 8, limits = {}, groupOrder = [] }: RankingOptions = {},
): T[] {
  const { scope, query } = parsePaletteQuery(rawQuery);
  const tokens = paletteTokens(query);

  const firstSeen = new Map<string, number>();
  const kept: Scored<T>[] = [];
  candidates.forEach((candidate, position) => {
    if (scope !== 'all' && candidate.scope !== scope) return;
    if (!firstSeen.has(candidate.group)) firstSeen.set(candidate.group, position);
    const score = scoreTokens(tokens, candidate);
    if (score !== undefined) kept.push({ candidate, score });
  });
  if (tokens.length > 0) kept.sort(byScore);

  const groups = new Map<string, Group<T>>();
  for (const scored of kept) {
    const name = scored.candidate.group;
    const group = groups.get(name);
    if (group) {
      group.members.push(scored);
      continue;
    }
    const place = groupOrder.indexOf(name);
    groups.set(name, {
      name,
      isNamed: tokens.some((token) => groupMatches(token, name)),
      place: place < 0 ? groupOrder.length : place,
      best: scored.score,
      firstSeen: firstSeen.get(name) ?? 0,
      members: [scored],
    });
  }
  return [...groups.values()]
    .sort(
      (one, other) =>
        Number(other.isNamed) - Number(one.isNamed) ||
        one.place - other.place ||
        other.best - one.best ||
        one.firstSeen - other.firstSeen,
    )
    .flatMap(({ name, members }) => members.slice(0, limits[name] ?? limitPerGroup))
    .map(({ candidate }) => candidate);
}
