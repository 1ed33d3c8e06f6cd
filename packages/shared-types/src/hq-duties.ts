import type { AgentTrigger, StaffAgent, StaffPosition } from './hq-roles';

export type DutyKind = 'inspect' | 'tests' | 'research' | 'audit' | 'custom';
export type DutyWhen = 'change' | 'hourly' | 'daily' | 'weekly';

/** Work that the team of a project does regularly without being asked. */
export interface StandingDuty {
  readonly id: string;
  readonly kind: DutyKind;
  readonly when: DutyWhen;
  readonly on: boolean;
  /** Limits the duty. For a "custom" duty, it says what to do. */
  readonly brief?: string;
  /** Agent ids. When missing, any suitable agent can do it. */
  readonly who?: readonly string[];
}

export const DUTY_LABELS: Readonly<Record<DutyKind, string>> = {
  inspect: 'Look the app over for bugs',
  tests: 'Run the tests, fix what breaks',
  research: 'Research how to make it better',
  audit: 'Audit its security',
  custom: 'Something else',
};

export const DUTY_WHEN_LABELS: Readonly<Record<DutyWhen, string>> = {
  change: 'When the app changes',
  hourly: 'Every hour',
  daily: 'Every day',
  weekly: 'Every week',
};

/** Which positions suit a duty when no agent is named, the best first. */
const FIT: Readonly<Record<DutyKind, readonly StaffPosition[]>> = {
  inspect: ['qa', 'developer', 'team-lead'],
  tests: ['qa', 'developer', 'team-lead'],
  research: ['product-manager', 'team-lead', 'developer'],
  audit: ['security', 'team-lead', 'qa'],
  custom: ['team-lead', 'developer', 'qa', 'product-manager', 'security'],
};

const SPECS: Readonly<Record<Exclude<DutyWhen, 'change'>, string>> = {
  hourly: '0 * * * *',
  daily: '0 9 * * *',
  weekly: '0 9 * * 1',
};

/** What the woken agent is told to do. */
export function dutyTask({ kind, brief }: Pick<StandingDuty, 'kind' | 'brief'>): string {
  const words = brief?.trim();
  if (kind === 'custom') return words || 'Do your standing duty';
  return words ? `${DUTY_LABELS[kind]} — ${words}` : DUTY_LABELS[kind];
}

export function dutyTrigger(duty: Pick<StandingDuty, 'kind' | 'brief' | 'when'>): AgentTrigger {
  return duty.when === 'change'
    ? { kind: 'git', event: 'commit' }
    : { kind: 'cron', spec: SPECS[duty.when], task: dutyTask(duty) };
}

/** The assistant works for the whole company and takes no duties of a single project. */
const membersOf = (team: readonly StaffAgent[]) =>
  team.filter((agent) => agent.position !== 'assistant');

export function dutyAssignees(
  duty: Pick<StandingDuty, 'kind' | 'who'>,
  team: readonly StaffAgent[],
): StaffAgent[] {
  const members = membersOf(team);
  const named = (duty.who ?? []).flatMap((id) => members.find((agent) => agent.id === id) ?? []);
  if (named.length > 0) return named;

  const fitting = FIT[duty.kind].flatMap(
    (position) => members.find((agent) => agent.position === position) ?? [],
  );
  return [...fitting, ...members].slice(0, 1);
}

/** Suggests suitable duties for a team. `makeId` creates the id for each index. */
export function proposeDuties(
  team: readonly StaffAgent[],
  hasTests: boolean,
  makeId: (index: number) => string = (index) => `duty-${index + 1}`,
): StandingDuty[] {
  const positions = new Set(membersOf(team).map((agent) => agent.position));
  if (positions.size === 0) return [];

  const planned: Pick<StandingDuty, 'kind' | 'when'>[] = [{ kind: 'inspect', when: 'change' }];
  if (hasTests) planned.push({ kind: 'tests', when: 'change' });
  if (positions.has('product-manager') || positions.has('team-lead')) {
    planned.push({ kind: 'research', when: 'weekly' });
  }
  if (positions.has('security')) planned.push({ kind: 'audit', when: 'weekly' });
  return planned.map((duty, index) => ({ id: makeId(index), ...duty, on: true }));
}
