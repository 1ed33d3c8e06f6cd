import type { ProjectGrant } from './hq-company';
import type { StaffAgent } from './hq-roles';

/** Whom and what a message addresses with "@", in order of first mention. */
export interface Mentions {
  readonly agents: readonly StaffAgent[];
  readonly projects: readonly ProjectGrant[];
}

/**
 * An agent answers to its full name, its first name and its id, a project or room to its name.
 * The longest fitting name wins: "@Maya Chen" is not the other Maya.
 */
export function findMentions(
  body: string,
  agents: readonly StaffAgent[],
  grants: readonly ProjectGrant[],
): Mentions {
  const called = [
    ...agents.flatMap((agent) =>
      [...new Set([agent.name, agent.name.split(' ')[0] ?? '', agent.id])].map((name) => ({
        key: name.toLowerCase(),
        agent,
      })),
    ),
    ...grants.map((grant) => ({ key: grant.name.toLowerCase(), grant })),
  ]
    .filter(({ key }) => key !== '')
    .sort((a, b) => b.key.length - a.key.length);

  const text = body.toLowerCase();
  const mentionedAgents = new Set<StaffAgent>();
  const mentionedGrants = new Set<ProjectGrant>();
  // A letter, digit or dot before the "@" makes it part of an address.
  for (const { index } of text.matchAll(/(?<![a-z0-9_.])@/g)) {
    const rest = text.slice(index + 1);
    const found = called.find(
      ({ key }) => rest.startsWith(key) && !/^[a-z0-9_-]/.test(rest.slice(key.length)),
    );
    if (!found) continue;
    if ('agent' in found) mentionedAgents.add(found.agent);
    else mentionedGrants.add(found.grant);
  }
  return { agents: [...mentionedAgents], projects: [...mentionedGrants] };
}
