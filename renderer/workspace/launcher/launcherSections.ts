/*
 * Turns the flat list of saved projects into the sections that the launcher shows, either by state
 * and folder or as one ranked list of search results. Everything starts from one sort by last
 * opening, and the later steps rely on that order surviving their filters and stable sorts. The
 * functions work only on their arguments and leave the input array unchanged.
 */
import type { SavedProject } from '@brenvik/shared-types';
import { basename, tildePath } from '../../app/format';

export interface LauncherSection {
  /** "results", "open", "pinned", or "folder:" and the parent folder. */
  readonly id: string;
  readonly label: string;
  /** The path of the folder, because several folders may have the same name. */
  readonly hint?: string;
  readonly kind: 'results' | 'open' | 'pinned' | 'folder';
  readonly projects: readonly SavedProject[];
}

export interface LauncherFacts {
  readonly lastAccessed: Readonly<Record<string, number>>;
  readonly openPaths: ReadonlySet<string>;
  readonly homeDir: string | undefined;
}

/**
 * Compares runs of digits as numbers, so "app2" comes before "app10".
 */
const { compare } = new Intl.Collator(undefined, { numeric: true });

/** The newest first, then by name. */
export const byLastOpened =
  (lastAccessed: LauncherFacts['lastAccessed']) => (one: SavedProject, other: SavedProject) =>
    (lastAccessed[other.path] ?? 0) - (lastAccessed[one.path] ?? 0) ||
    compare(one.name, other.name);

/** Every word must be somewhere in the name or the path. */
export function matchesProjectQuery({ name, path }: SavedProject, query: string): boolean {
  // Lower case on both sides makes the search ignore case. A query word holds no white space, so
  // it cannot match across the gap between name and path.
  const text = `${name} ${path}`.toLowerCase();
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.includes(word));
}

export function parentFolder(path: string): string {
  // Without this step "/a/b/" would be its own last separator's folder, "/a/b", instead of "/a".
  const folder = path.replace(/[/\\]+$/, '');
  // The later of the two separators counts, so both path styles work. The floor of 0 matters for
  // "app": a slice up to -1 would return "ap", whereas the empty string becomes "/". The path "/a"
  // ends at "/" the same way.
  return folder.slice(0, Math.max(folder.lastIndexOf('/'), folder.lastIndexOf('\\'), 0)) || '/';
}

/** Open projects, then pinned ones, then the others by folder, the last used first. A search shows one list. */
export function groupProjects(
  projects: readonly SavedProject[],
  query: string,
  { lastAccessed, openPaths, homeDir }: LauncherFacts,
): LauncherSection[] {
  // Sorts a copy, because sort changes its array in place and the caller's list is read-only.
  const sorted = [...projects].sort(byLastOpened(lastAccessed));
  const wanted = query.trim().toLowerCase();
  if (wanted) {
    // A name that begins with the query outweighs a pin: 0 is both, 1 only the beginning, 2 only
    // the pin and 3 neither.
    const rank = ({ name, pinned }: SavedProject) =>
      (name.toLowerCase().startsWith(wanted) ? 0 : 2) + (pinned ? 0 : 1);
    // Sorting is stable, so projects of equal rank stay in the order of their last opening.
    const found = sorted
      .filter((project) => matchesProjectQuery(project, wanted))
      .sort((one, other) => rank(one) - rank(other));
    return found.length > 0
      ? [{ id: 'results', label: 'Results', kind: 'results', projects: found }]
      : [];
  }

  const open = sorted.filter(({ path }) => openPaths.has(path));
  // Being open takes precedence over being pinned, so no project is listed twice.
  const pinned = sorted.filter(({ path, pinned }) => pinned && !openPaths.has(path));
  const folders = new Map<string, SavedProject[]>();
  // Members are added in sorted order, which makes the first one the newest of its folder;
  // newestOf depends on this.
  for (const project of sorted) {
    if (project.pinned || openPaths.has(project.path)) continue;
    const parent = parentFolder(project.path);
    const members = folders.get(parent);
    if (members) members.push(project);
    else folders.set(parent, [project]);
  }
  const newestOf = (members: readonly SavedProject[]) => lastAccessed[members[0]?.path ?? ''] ?? 0;
  const sections: LauncherSection[] = [
    { id: 'open', label: 'Open now', kind: 'open', projects: open },
    { id: 'pinned', label: 'Pinned', kind: 'pinned', projects: pinned },
    ...[...folders]
      .sort(
        ([one, first], [other, second]) =>
          newestOf(second) - newestOf(first) || compare(basename(one), basename(other)),
      )
      .map(([parent, members]) => ({
        id: `folder:${parent}`,
        label: basename(parent),
        hint: tildePath(parent, homeDir),
        kind: 'folder' as const,
        projects: members,
      })),
  ];
  // Drops "Open now" and "Pinned" when they are empty, so no heading stands alone.
  return sections.filter((section) => section.projects.length > 0);
}
