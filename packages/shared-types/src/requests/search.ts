import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

export interface SearchOptions {
  readonly caseSensitive?: boolean;
  readonly wholeWord?: boolean;
  readonly useRegex?: boolean;
  readonly includePattern?: string;
  readonly excludePattern?: string;
}
/** Lines and columns count from 1. */
export interface SearchMatch {
  readonly line: number;
  readonly column: number;
  readonly length: number;
  /** The line with the match. For a very long line, the text around the match. */
  readonly lineContent: string;
  /** The number of characters before `lineContent` in the line. Missing when there are none. */
  readonly contentStart?: number;
}
export interface SearchFile {
  readonly filePath: string;
  readonly relativePath: string;
  readonly matches: readonly SearchMatch[];
}

export interface SearchRequests {
  'search:searchInProject': (
    dirPath: string,
    query: string,
    options?: SearchOptions,
  ) => Result<{
    readonly results: readonly SearchFile[];
    readonly totalMatches: number;
    readonly truncated: boolean;
  }>;
  /** With a line and a column, replaces only the match at that position. */
  'search:replaceInFile': (
    filePath: string,
    searchQuery: string,
    replaceText: string,
    options?: SearchOptions,
    targetLine?: number,
    targetColumn?: number,
  ) => Result<{ readonly replaced: number }>;
  'search:replaceAll': (
    dirPath: string,
    searchQuery: string,
    replaceText: string,
    options?: SearchOptions,
  ) => Result<{ readonly replaced: number; readonly files: number }>;
}

export const searchArguments: ArgumentKinds<SearchRequests> = {
  'search:searchInProject': ['text', 'text', 'record?'],
  'search:replaceInFile': ['text', 'text', 'text', 'record?', 'number?', 'number?'],
  'search:replaceAll': ['text', 'text', 'text', 'record?'],
};
