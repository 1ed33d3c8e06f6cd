/*
 * Checks how a hire form reacts to each choice and which agent record comes out of it. START is a
 * fresh developer form and MOBILE the same form moved to the mobile area. The functions that
 * change a form return a new one, so the tests can share both. Roles and tracks come from the
 * shared lists, so new wording there shows up in the titles expected here.
 */
import { DEVELOPER_TRACKS, HIRE_ROLES, type HireRole } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import {
  agentOfHire,
  defaultSkillsOf,
  detailsProblem,
  type HireForm,
  newHireForm,
  withProjectStacks,
  withRole,
  withTrack,
} from './hireForm';

const role = (id: string) => HIRE_ROLES.find((other) => other.id === id) as HireRole;
/**
 * An unknown id gives undefined, and withTrack then returns the form unchanged, so a misspelt
 * track shows as a title that did not move.
 */
const track = (id: string) => DEVELOPER_TRACKS.find((other) => other.id === id);
const START = newHireForm(['Leo'], '/code/tides');
const MOBILE = withTrack(START, track('frontend-mobile'));

// A title follows the area only while it is empty or one from the track list; 'Wizard' is neither,
// so it stays. withRole resets the title but keeps the track, so going back to developer gives the
// iOS title again.
test.each<[string, HireForm, string]>([
  ['a new developer', START, 'Frontend engineer (web)'],
  ['another area', withTrack(START, track('devops-ci')), 'Build & release engineer'],
  ['the first stack of the area', MOBILE, 'iOS engineer'],
  ['the stack of the project', withProjectStacks(MOBILE, ['flutter']), 'Flutter engineer'],
  ['a title of their own', withTrack({ ...START, title: 'Wizard' }, track('database')), 'Wizard'],
  ['an emptied title', withTrack({ ...START, title: '' }, track('database')), 'Database engineer'],
  ['another role', withRole(MOBILE, role('qa')), 'QA engineer'],
  [
    'back to developer, in the same area',
    withRole(withRole(MOBILE, role('qa')), role('developer')),
    'iOS engineer',
  ],
  ['a custom role', withRole(START, role('custom')), ''],
])('the title follows the choices: %s', (_case, form, title) => expect(form.title).toBe(title));

test('instructions that the user has written stay when the area changes', () => {
  const written = withTrack({ ...START, instructions: 'Be brief.' }, track('database'));
  expect(written.instructions).toBe('Be brief.');
  // Untouched default instructions, in contrast, do change with the area.
  expect(MOBILE.instructions).not.toBe(START.instructions);
});

test('a choice of skills holds until the role or the area changes', () => {
  const chosen = { ...START, skills: ['ffmpeg'] };
  // Undefined stands for the defaults, so the skills of the new area apply again.
  expect(withTrack(chosen, track('database')).skills).toBeUndefined();
  expect(defaultSkillsOf(withTrack(chosen, track('database')))).toEqual([
    'postgres-best-practices',
  ]);
});

// 'LÉO Tide' clashes with 'Leo': capitals, accents and a second name do not make a name free.
test.each<[Partial<HireForm>, string | undefined]>([
  [{ name: '  ' }, 'Give them a name.'],
  [{ name: 'LÉO Tide' }, 'That name is taken.'],
  [withRole(START, role('custom')), 'Say their line of work.'],
  [{ name: 'Åse' }, undefined],
])('with %o the details say: %s', (facts, problem) =>
  expect(detailsProblem({ ...START, ...facts }, ['Leo'])).toBe(problem),
);

test('a hired person has what was chosen, and nothing empty', () => {
  const form: HireForm = {
    ...withProjectStacks(MOBILE, ['flutter']),
    name: ' Åse Tide ',
    knowledge: '  ',
    shell: false,
    budget: '0',
  };
  const main = { provider: 'north', model: 'fjord' };
  // The time 36 is 10 in base 36, which ends the id. The budget '0' parses to 0 and becomes
  // undefined, so no limit is set. Without the shell, Bash is missing from the tools.
  expect(agentOfHire(form, [main], 36)).toEqual({
    id: '-se-tide-10',
    name: 'Åse Tide',
    role: 'Flutter engineer',
    description: role('developer').line,
    hue: 190,
    appearance: { character: 'f1', colors: {}, accessory: 'none' },
    position: 'developer',
    department: 'engineering',
    specialties: ['mobile'],
    focus: 'frontend-mobile',
    stack: 'flutter',
    template: 'developer',
    model: main,
    fallbacks: [],
    prompt: form.instructions,
    tools: ['Read', 'Glob', 'Grep', 'Edit', 'Write'],
    mode: 'edit',
    memory: 'project',
    requires: { tools: true, write: true, bash: false, minContext: 64_000 },
    budget: {},
    triggers: [{ kind: 'manual' }],
    homeProject: '/code/tides',
  });
});
