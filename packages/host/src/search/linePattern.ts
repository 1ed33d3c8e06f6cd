import { runInNewContext } from 'node:vm';
import { failure, messageOf, type Result, type SearchOptions } from '@brenvik/shared-types';
import { errorCodeOf } from '@brenvik/state';

export interface LineMatch {
  /** Counts from 1. */
  readonly column: number;
  readonly length: number;
}

const PATIENCE_MS = 2000;

/** A person's query as a pattern for single lines. */
export function linePattern(
  query: string,
  { caseSensitive, wholeWord, useRegex }: SearchOptions,
): Result<{ readonly pattern: RegExp }> {
  const source = useRegex ? query : query.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&');
  const flags = caseSensitive ? 'g' : 'gi';
  // Word characters of every alphabet need the strict form, which knows fewer escapes.
  const forms = [
    [wholeWord ? `(?<![\\p{L}\\p{N}_])(?:${source})(?![\\p{L}\\p{N}_])` : source, `${flags}u`],
    [wholeWord ? `(?<!\\w)(?:${source})(?!\\w)` : source, flags],
  ] as const;
  let fault = '';
  for (const [text, form] of forms) {
    try {
      return { success: true, pattern: new RegExp(text, form) };
    } catch (error) {
      fault = messageOf(error);
    }
  }
  const reason = fault.replace(/^Invalid regular expression: \/.*\/\w*: /s, '');
  return failure(`This is not a valid expression: ${reason}.`);
}

/** Some patterns take ages on some lines; this thread also carries the terminals. */
export function patiently<T>(act: () => T): T {
  try {
    return runInNewContext('act()', { act }, { timeout: PATIENCE_MS }) as T;
  } catch (error) {
    if (errorCodeOf(error) !== 'ERR_SCRIPT_EXECUTION_TIMEOUT') throw error;
    throw new Error('This pattern takes too long on these files.');
  }
}

export function matchesIn(line: string, pattern: RegExp): LineMatch[] {
  return [...line.matchAll(pattern)]
    .filter(([text]) => text.length > 0)
    .map((match) => ({ column: match.index + 1, length: match[0].length }));
}

export interface Replacement {
  readonly pattern: RegExp;
  readonly text: string;
  /** Whether "$1" and its like stand for groups of the match. */
  readonly useGroups?: boolean;
  /** The one match to replace. */
  readonly only?: { readonly line: number; readonly column: number };
}

/** Line by line, as the search shows the matches; line ends stay as they are. */
export function replaceIn(
  content: string,
  { pattern, text, useGroups, only }: Replacement,
): { readonly content: string; readonly replaced: number } {
  let replaced = 0;
  const lines = content.split('\n').map((line, index) => {
    if (only && only.line !== index + 1) return line;
    let rest = 0;
    let result = '';
    for (const match of line.replace(/\r$/, '').matchAll(pattern)) {
      if (match[0].length === 0 || (only && only.column !== match.index + 1)) continue;
      result += line.slice(rest, match.index) + (useGroups ? fillGroups(text, match) : text);
      rest = match.index + match[0].length;
      replaced += 1;
    }
    return result + line.slice(rest);
  });
  return { content: lines.join('\n'), replaced };
}

function fillGroups(text: string, match: RegExpExecArray): string {
  return text.replace(/\$(\$|&|\d{1,2})/g, (whole, group: string) => {
    if (group === '$') return '$';
    if (group === '&') return match[0];
    return Number(group) < match.length ? (match[Number(group)] ?? '') : whole;
  });
}
