/** What the user types: mentions, commands, and additions to a text that was there before. */
export const MENTION_MAX_PEOPLE = 6;
export const MENTION_MAX_PROJECTS = 4;
export const MENTION_GROUP_LABELS = {
  agent: 'People',
  project: 'Projects',
  command: 'Commands',
} as const;

/** The command being typed. Only a text that begins with a slash and has no blank is one. */
export const slashCommandQuery = (text: string): string | null =>
  /^\/(\S*)$/.exec(text)?.[1]?.toLowerCase() ?? null;

interface MentionQuery {
  /** Where the "@" stands. */
  readonly start: number;
  readonly query: string;
}
/** The mention that ends at the caret. */
export function mentionQueryAt(text: string, caret: number): MentionQuery | null {
  const query = /(?:^|\s)@([^\s@]*)$/.exec(text.slice(0, caret))?.[1];
  if (query === undefined) return null;
  return { start: caret - query.length - 1, query: query.toLowerCase() };
}

/** What the user has added to a text that was filled in. */
export function typedPart(current: string, prefilled: string): string {
  const text = current.trim();
  const given = prefilled.trim();
  const most = Math.min(text.length, given.length);
  let start = 0;
  while (start < most && text[start] === given[start]) start += 1;
  let end = 0;
  while (end < most - start && text.at(-1 - end) === given.at(-1 - end)) end += 1;
  return text.slice(start, text.length - end).trim();
}
