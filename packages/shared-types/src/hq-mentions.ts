import type { ProjectGrant } from './hq-company';
import type { StaffAgent } from './hq-roles';

/** The agents and projects that a message mentions with "@", in the order of the first mention. */
export interface Mentions {
  readonly agents: readonly StaffAgent[];
  readonly projects: readonly ProjectGrant[];
}

/**
 * An agent can be mentioned by its full name, its first name or its id, and a project or room by its name. The longest
 * matching name is used, so "@Maya Chen" does not mention another Maya.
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
  // After a letter, a digit or a dot, the "@" belongs to an e-mail address.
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
