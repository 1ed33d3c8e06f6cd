/*
 * Gives both ways of searching one form of request and one form of answer, so that a caller need
 * not know which of them ran.
 */
import type { SearchOptions } from '@brenvik/shared-types';
import type { LineMatch } from './linePattern';

export interface SearchRequest {
  readonly folder: string;
  readonly query: string;
  readonly options: SearchOptions;
  readonly signal: AbortSignal;
}
export interface FoundLine {
  /** Within the folder. */
  readonly path: string;
  readonly line: number;
  /**
   * Without the line break at its end.
   */
  readonly content: string;
  readonly matches: readonly LineMatch[];
}
/** Some at a time. */
export type FoundLines = AsyncGenerator<readonly FoundLine[]>;
