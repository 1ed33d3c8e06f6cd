import { type PaletteCandidate } from './paletteMatch';

interface RankingOptions {
  /** How many rows a group keeps. */
  readonly limitPerGroup?: number;
  /** For single groups, in place of the common limit. */
  readonly limits?: Readonly<Record<string, number>>;
  /** Groups that are not in it come last. */
  readonly groupOrder?: readonly string[];
}
/** What a keyboard picker shows for a query: the best of each group, and the group that was named first. */
export declare function rankCandidates<T extends PaletteCandidate>(
  candidates: readonly T[],
  rawQuery: string,
  { limitPerGroup, limits, groupOrder }?: RankingOptions,
): T[];
