/** How much text is shown on each side of a match. */
const SNIPPET_CONTEXT_CHARS = 42;

/** Matches the query literally, ignoring case. */
export const queryPattern = (query: string, flags = '') =>
  new RegExp(query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'), `iu${flags}`);

/** Finds the query in the text, literally and ignoring case. */
export function findQueryMatch(
  text: string,
  query: string,
): { at: number; length: number } | undefined {
  if (!query) return undefined;
  const match = queryPattern(query).exec(text);
  return match ? { at: match.index, length: match[0].length } : undefined;
}

/** The match with a few words around it, on one line. */
export function matchSnippet(text: string, at: number, length: number): string {
  const start = Math.max(0, at - SNIPPET_CONTEXT_CHARS);
  const end = Math.min(text.length, at + length + SNIPPET_CONTEXT_CHARS);
  const shown = text.slice(start, end).replace(/\s+/g, ' ').trim();
  return `${start > 0 ? '…' : ''}${shown}${end < text.length ? '…' : ''}`;
}

/** The shells whose title contains the query, then those whose folder does. */
export function filterShells<Shell extends { readonly title: string; readonly cwd: string }>(
  shells: readonly Shell[],
  query: string,
): readonly Shell[] {
  const wanted = query.trim().toLowerCase();
  if (!wanted) return shells;
  const holds = (text: string) => text.toLowerCase().includes(wanted);
  const named = shells.filter(({ title }) => holds(title));
  return [...named, ...shells.filter(({ title, cwd }) => !holds(title) && holds(cwd))];
}
