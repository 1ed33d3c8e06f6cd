import {
  DEFAULT_PROCESS,
  type ProjectGrant,
  type roomKind,
  type StaffAgent,
  type StandingDuty,
} from '@brenvik/shared-types';
import { roleIdOf } from '../status/agentStatus';
import { ROLE_CHOICES } from '../store/labels';
import { roomIdFor } from './roomIdFor';

export type GrantKind = ReturnType<typeof roomKind>;

/** What the dialog can change. */
export interface GrantForm {
  readonly name: string;
  readonly purpose: string;
  readonly scope: ProjectGrant['scope'];
  readonly web: boolean;
  readonly folders: NonNullable<ProjectGrant['folders']>;
  readonly allowPartialSandbox: boolean;
  readonly installs: boolean;
  /** In dollars for each day. Empty for no limit. */
  readonly limit: string;
  readonly duties: readonly StandingDuty[];
  /** Missing until the user types or chooses: the stored branches, or the repository's own. */
  readonly startBranches?: string;
}

export const MAX_PURPOSE = 160;

export const formOf = (grant: ProjectGrant | undefined): GrantForm => ({
  name: grant?.name ?? '',
  purpose: grant?.purpose ?? '',
  scope: grant?.scope ?? 'run',
  web: grant?.web !== false,
  folders: grant?.folders ?? [],
  allowPartialSandbox: grant?.allowPartialSandbox === true,
  installs: grant?.installs === true,
  limit: limitText(grant),
  duties: grant?.duties ?? [],
});

const limitText = (grant: ProjectGrant | undefined) =>
  grant?.budgetUsdPerDay ? String(grant.budgetUsdPerDay) : '';

/** Undefined for a text that is no amount. */
export function readLimit(text: string): number | undefined {
  const amount = Number(text);
  return Number.isFinite(amount) && amount >= 0 ? amount : undefined;
}

/** "main" is what a new project gets before anybody has looked at its repository. */
export function startBranchesOf(
  grant: ProjectGrant | undefined,
  defaultBranch: string | undefined,
): string {
  const stored = grant?.branches ?? [];
  const isGuess = stored.join() === 'main' && defaultBranch && defaultBranch !== 'main';
  return stored.length > 0 && !isGuess ? stored.join(', ') : (defaultBranch ?? '');
}

export interface GrantFacts {
  readonly kind: GrantKind;
  /** The stored record, when the dialog changes one. */
  readonly grant?: ProjectGrant;
  /** The folder of a new code project. */
  readonly project?: { readonly path: string; readonly name: string };
  /** Agent ids, in the order of the roster. */
  readonly team: readonly string[];
  readonly startBranches: string;
  /** Some of the team use a tool that cannot hide credentials. */
  readonly hasPartialSandbox: boolean;
  readonly now: number;
}

/** The record to save. What the dialog does not show stays as it is stored: the company sets some fields itself. */
export function grantOf(form: GrantForm, facts: GrantFacts): ProjectGrant {
  const { kind, grant, project, team, now } = facts;
  const before: Partial<ProjectGrant> = grant ?? {};
  const { purpose: _purpose, allowPartialSandbox: _partial, ...stored } = before;
  const purpose = form.purpose.trim().slice(0, MAX_PURPOSE);
  const shared = {
    scope: form.scope,
    team,
    budgetUsdPerDay: readLimit(form.limit) ?? grant?.budgetUsdPerDay ?? 0,
    grantedAt: grant?.grantedAt ?? now,
    ...(purpose && { purpose }),
    ...(form.allowPartialSandbox && facts.hasPartialSandbox && { allowPartialSandbox: true }),
  };
  if (kind === 'space') {
    const { web: _web, folders: _folders, installs: _installs, ...room } = stored;
    const name = form.name.trim();
    return {
      ...room,
      ...shared,
      projectId: grant?.projectId ?? roomIdFor(name, now),
      name,
      kind,
      branches: [],
      ...(!form.web && { web: false }),
      ...(form.folders.length > 0 && { folders: form.folders }),
    };
  }
  const { installs: _installs, ...code } = stored;
  const path = project?.path ?? '';
  return {
    path: grant?.projectId ?? path,
    process: DEFAULT_PROCESS,
    ...code,
    ...shared,
    projectId: grant?.projectId ?? path,
    name: grant?.name ?? project?.name ?? '',
    branches: facts.startBranches
      .split(',')
      .map((name) => name.trim())
      .filter(Boolean),
    duties: form.duties,
    ...(form.installs && { installs: true }),
  };
}

const ROLE_ORDER: readonly string[] = ROLE_CHOICES.map(({ id }) => id);

export function roleLabelOf(agent: StaffAgent): string {
  const roleId = roleIdOf(agent);
  return ROLE_CHOICES.find(({ id }) => id === roleId)?.label ?? agent.role;
}

/** By role, then by name. Those without a role on the list come last. */
export function inRoleOrder(staff: readonly StaffAgent[]): StaffAgent[] {
  const placeOf = (agent: StaffAgent) => {
    const place = ROLE_ORDER.indexOf(roleIdOf(agent) ?? '');
    return place < 0 ? ROLE_ORDER.length : place;
  };
  return staff.toSorted(
    (one, other) => placeOf(one) - placeOf(other) || one.name.localeCompare(other.name),
  );
}
