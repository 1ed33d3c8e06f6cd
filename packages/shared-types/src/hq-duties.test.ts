/*
 * Checks what a duty tells an agent, what wakes it, who takes it and which duties a new team is
 * offered. The teams are built from positions alone, with each agent's id equal to its position,
 * so expected takers can be listed as plain names.
 */
import { expect, test } from 'vitest';
import {
  dutyAssignees,
  dutyTask,
  dutyTrigger,
  proposeDuties,
  type StandingDuty,
} from './hq-duties';
import type { StaffPosition } from './hq-roles';
import { STARTER_SECURITY } from './hq-starter';

/** One agent for each position, named after it. */
const team = (...positions: StaffPosition[]) =>
  positions.map((position) => ({ ...STARTER_SECURITY, id: position, position }));

// A blank brief counts as none.
test.each([
  ['custom', '  ', 'Do your standing duty'],
  ['custom', ' Tidy the docs ', 'Tidy the docs'],
  ['inspect', undefined, 'Look the app over for bugs'],
  ['inspect', 'only checkout', 'Look the app over for bugs — only checkout'],
] as const)('the task of a duty to %s with the brief "%s" is "%s"', (kind, brief, task) => {
  expect(dutyTask({ kind, brief })).toBe(task);
});

test('a duty on change wakes with a commit, any other by its schedule', () => {
  expect(dutyTrigger({ kind: 'tests', when: 'change' })).toEqual({ kind: 'git', event: 'commit' });
  expect(dutyTrigger({ kind: 'audit', when: 'weekly' })).toEqual({
    kind: 'cron',
    spec: '0 9 * * 1',
    task: 'Audit its security',
  });
});

// Named agents all take the duty, in the order of `who`; unknown ids and the assistant are
// skipped. When nobody named is left, one agent takes it: the best position for that kind, or else
// the first member who is not the assistant, as with the developer for an audit.
test.each<[Pick<StandingDuty, 'kind' | 'who'>, StaffPosition[], string[]]>([
  [{ kind: 'audit' }, ['developer', 'qa', 'team-lead'], ['team-lead']],
  [{ kind: 'audit' }, ['developer', 'qa'], ['qa']],
  [{ kind: 'audit' }, ['assistant', 'developer'], ['developer']],
  [{ kind: 'audit', who: ['qa', 'gone', 'developer'] }, ['developer', 'qa'], ['qa', 'developer']],
  [{ kind: 'tests', who: ['gone', 'assistant'] }, ['assistant', 'developer', 'qa'], ['qa']],
  [{ kind: 'tests' }, ['assistant'], []],
])('%o in a team of %j goes to %j', (duty, positions, takers) => {
  expect(dutyAssignees(duty, team(...positions)).map(({ id }) => id)).toEqual(takers);
});

test('a team is proposed the duties that its members can take', () => {
  const propose = (hasTests: boolean, ...positions: StaffPosition[]) =>
    proposeDuties(team(...positions), hasTests).map(
      ({ id, kind, when }) => `${id} ${kind} ${when}`,
    );

  expect(propose(true, 'assistant')).toEqual([]);
  expect(propose(false, 'developer')).toEqual(['duty-1 inspect change']);
  // Ids follow the position in the final list: without tests, research would become "duty-2". Here
  // the team lead brings in the research and the security agent the audit.
  expect(propose(true, 'team-lead', 'security')).toEqual([
    'duty-1 inspect change',
    'duty-2 tests change',
    'duty-3 research weekly',
    'duty-4 audit weekly',
  ]);
});
