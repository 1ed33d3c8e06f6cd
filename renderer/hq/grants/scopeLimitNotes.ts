/*
 * Tells which teammates are held back by a project's scope, in up to three sentences with their
 * names. Under 'run' the result is empty.
 */
import type { ProjectGrant, StaffAgent } from '@brenvik/shared-types';

/** What some of a team cannot do under the limit of their project. */
export function scopeLimitNotes(
  team: readonly StaffAgent[],
  scope: ProjectGrant['scope'],
): string[] {
  // Names follow the order of the team; without a match the result is an empty string.
  const namesOf = (isMeant: (agent: StaffAgent) => boolean) =>
    team
      .filter(isMeant)
      .map(({ name }) => name)
      .join(', ');
  // Gives false when the scope does not apply, and an empty string when nobody matches.
  const developers = scope === 'read' && namesOf(({ position }) => position === 'developer');
  const testers = scope !== 'run' && namesOf(({ position }) => position === 'qa');
  // A developer with Bash is named here and, under 'read', in the first note too.
  const others =
    scope !== 'run' &&
    namesOf(
      ({ position, tools }) =>
        position !== 'qa' && position !== 'assistant' && tools.includes('Bash'),
    );
  // Both false and the empty string drop out here, so no sentence appears without a name.
  return [
    developers &&
      `${developers} can't build here: the project is read only, so no tickets are taken.`,
    testers && `${testers} can't run the app or the tests here — QA checks by reading the change.`,
    others &&
      `${others} may run commands, but not on this project: tests and builds are read, not run.`,
  ].filter((note) => typeof note === 'string' && note !== '') as string[];
}
