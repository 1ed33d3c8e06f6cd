/*
 * Turns a snapshot of notes, links and last uses into suggestions and changes nothing itself.
 * Notes without supersededBy are grouped by title, and groups of two or more become merges with a
 * joined body. Replaced notes and unused ones become at most two archive suggestions, one for each
 * reason. The time comes in with the facts, so the same facts give the same result, and bodyOf is
 * asked only for notes of a shared title.
 */
import type { MaintenanceSuggestion, NoteSummary } from '@brenvik/shared-types';
import { joinLines } from './joinLines';

const UNUSED_MS = 90 * 24 * 60 * 60 * 1000;

interface CleanupFacts {
  readonly notes: readonly NoteSummary[];
  readonly links: readonly { readonly target: string }[];
  /** When an agent last asked for each note. */
  readonly uses: ReadonlyMap<string, { readonly last: number }>;
  readonly bodyOf: (slug: string) => string | undefined;
  readonly now: number;
}
type Suggestion = Omit<MaintenanceSuggestion, 'id' | 'source'>;

/** What can be tidied up without reading for meaning: notes of one title, replaced ones and unused ones. */
export function suggestCleanup({ notes, links, uses, bodyOf, now }: CleanupFacts): Suggestion[] {
  const current = notes.filter(({ supersededBy }) => supersededBy === undefined);
  const byTitle = new Map<string, NoteSummary[]>();
  for (const note of current) {
    // Case does not count: "Beans" and "beans" fall into one group.
    const name = note.title.toLowerCase();
    byTitle.set(name, [...(byTitle.get(name) ?? []), note]);
  }
  const merges = [...byTitle.values()].flatMap((same): Suggestion[] => {
    const [first] = same;
    if (!first || same.length < 2) return [];
    const slugs = same.map(({ slug }) => slug);
    const bodies = slugs.map((slug) => bodyOf(slug) ?? '');
    // There is no common earlier text to compare with, hence the undefined base. The reduce needs
    // no start value, as a group here has at least two bodies.
    const body = bodies.reduce((joined, one) => joinLines(undefined, joined, one));
    const merged = { title: first.title, body };
    return [{ kind: 'merge', reason: 'These notes have the same title.', slugs, merged }];
  });
  const present = new Set(notes.map(({ slug }) => slug));
  // A note whose replacement is not among the notes is left out here, and it is not in current
  // either, so nothing is suggested for it.
  const replaced = notes.filter(({ supersededBy }) => supersededBy && present.has(supersededBy));
  const linked = new Set(links.map(({ target }) => target));
  const isOld = (time: number) => now - time > UNUSED_MS;
  // All three conditions must hold. A note that was never asked for counts as last used at time 0,
  // which is old. An updatedAt that cannot be parsed gives NaN, and a comparison with NaN is
  // false, so that note is kept. Exactly 90 days is not yet old.
  const unused = current.filter(
    ({ slug, updatedAt }) =>
      isOld(Date.parse(updatedAt)) && isOld(uses.get(slug)?.last ?? 0) && !linked.has(slug),
  );
  const archives = [
    { reason: 'Newer notes have replaced these.', found: replaced },
    {
      reason: 'No agent has looked for these notes in 90 days, and no note links to them.',
      found: unused,
    },
  ].flatMap(({ reason, found }): Suggestion[] =>
    found.length > 0 ? [{ kind: 'archive', reason, slugs: found.map(({ slug }) => slug) }] : [],
  );
  return [...merges, ...archives];
}
