/*
 * Filters commands, people and projects by the beginning of a name and shapes them into one common
 * row type. The key prefixes `c:`, `a:` and `p:` keep a person and a project with the same id
 * apart. Names are lower-cased here but the query is not, so callers have to pass it in lower
 * case.
 */
import type { ProjectGrant, StaffAgent } from '@brenvik/shared-types';
import { MENTION_MAX_PEOPLE, MENTION_MAX_PROJECTS } from '../store/typing';

export interface MentionCommand {
  readonly name: string;
  readonly detail: string;
}
/** People who are suggested first, and why. */
export interface FeaturedPeople {
  readonly ids: readonly string[];
  readonly note: string;
}
export interface Suggestion {
  readonly key: string;
  readonly kind: 'command' | 'agent' | 'project';
  readonly label: string;
  readonly detail: string;
  /** The name that is put into the text. */
  readonly insert: string;
  /**
   * Set for people; commands and projects leave it out.
   */
  readonly hue?: number;
}

export const commandSuggestions = (
  commands: readonly MentionCommand[],
  query: string,
): readonly Suggestion[] =>
  commands
    .filter(({ name }) => name.toLowerCase().startsWith(query))
    .map(({ name, detail }) => ({
      key: `c:${name}`,
      kind: 'command',
      label: `/${name}`,
      detail,
      insert: name,
    }));

/** The beginning of the name, or of any word in it. */
function isNamed(name: string, query: string): boolean {
  const plain = name.toLowerCase();
  // The whole name is tried as well, because a query may hold a space: in "Ann Cole", "cole"
  // begins a word, while "ann c" only begins the name.
  return plain.startsWith(query) || plain.split(/[\s-]+/).some((word) => word.startsWith(query));
}

export function mentionSuggestions(
  query: string,
  agents: readonly StaffAgent[],
  projects: readonly ProjectGrant[],
  featured?: FeaturedPeople,
): readonly Suggestion[] {
  const isFeatured = ({ id }: StaffAgent) => featured?.ids.includes(id) ?? false;
  const people = agents.filter(({ name }) => isNamed(name, query));
  // The cut comes after the sorting, so a long roster cannot push featured people out. Projects
  // have a limit of their own.
  return [
    ...[...people.filter(isFeatured), ...people.filter((agent) => !isFeatured(agent))]
      .slice(0, MENTION_MAX_PEOPLE)
      .map((agent) => ({
        key: `a:${agent.id}`,
        kind: 'agent' as const,
        label: agent.name,
        detail: featured && isFeatured(agent) ? `${featured.note} · ${agent.role}` : agent.role,
        insert: agent.name,
        hue: agent.hue,
      })),
    ...projects
      .filter(({ name }) => isNamed(name, query))
      .slice(0, MENTION_MAX_PROJECTS)
      .map(({ projectId, name }) => ({
        key: `p:${projectId}`,
        kind: 'project' as const,
        label: name,
        detail: 'Project',
        insert: name,
      })),
  ];
}
