/*
 * Narrows shells and people by what was typed and sorts what is left into labelled groups. The
 * filter runs once, before the grouping, so one agent can turn up in several groups, and a group
 * left without choices is dropped.
 */
import { type HqCompany, isSpaceRoom, type StaffAgent } from '@brenvik/shared-types';

export type TerminalChoice =
  | { readonly kind: 'shell'; readonly cwd: string; readonly label: string }
  | { readonly kind: 'person'; readonly agent: StaffAgent };

interface TerminalChoices {
  readonly label: string;
  readonly choices: readonly TerminalChoice[];
}

/**
 * What the user can put on the wall: shells in the home folder and in the projects, then people by project. Someone on
 * two teams stands in both.
 */
export function terminalChoices(
  { grants }: Pick<HqCompany, 'grants'>,
  people: readonly StaffAgent[],
  home: string | undefined,
  query: string,
): readonly TerminalChoices[] {
  // An empty query, or one of blanks, becomes an empty string, which every text includes, so
  // nothing is filtered out.
  const wanted = query.trim().toLowerCase();
  const has = (words: string) => words.toLowerCase().includes(wanted);
  // Typing "shell" keeps all of these, as the searched text starts with "terminal shell".
  const shells = [
    ...(home ? [{ cwd: home, label: 'Home folder' }] : []),
    ...grants.flatMap((grant) =>
      grant.path && !isSpaceRoom(grant) ? [{ cwd: grant.path, label: grant.name }] : [],
    ),
  ].filter(({ label }) => has(`terminal shell ${label}`));
  const found = people.filter(({ name, role, skill = '', specialties = [] }) =>
    has([name, role, skill, ...specialties].join(' ')),
  );
  const team = (label: string, isOnIt: (agent: StaffAgent) => boolean) => ({
    label,
    choices: found.filter(isOnIt).map((agent) => ({ kind: 'person' as const, agent })),
  });
  // The last group checks the teams of all grants, so it holds only people who are on none of
  // them.
  return [
    {
      label: 'Your own terminal',
      choices: shells.map((shell) => ({ kind: 'shell' as const, ...shell })),
    },
    ...grants.map((grant) => team(grant.name, ({ id }) => grant.team.includes(id))),
    team('Company staff', ({ id }) => !grants.some((grant) => grant.team.includes(id))),
  ].filter(({ choices }) => choices.length > 0);
}
