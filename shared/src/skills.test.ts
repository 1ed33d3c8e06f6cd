/*
 * Checks how selected skills become an ordered list and how their guidance is merged into one
 * context. `custom` makes a bare skill that a case fills with just the fields it needs, so what
 * shows up in a result can be traced to the case. Some cases also rest on the built-in `bugfix`,
 * `frontend` and `ui-ux`, so a change to those skills can fail them.
 */
import { expect, test } from 'vitest';
import { type BuiltInSkill, buildDerivedSkillContext, findSkill, findSkills } from './skills';

const custom = (id: string, given: Partial<BuiltInSkill> = {}): BuiltInSkill => ({
  id,
  version: 1,
  name: id,
  description: '',
  icon: '*',
  builtIn: false,
  category: 'domain',
  tags: [],
  prompts: {},
  ...given,
});

// In the second case `a` is entered first and leads to `b`, whose way back to `a` is cut, so `b`
// is finished before `a`.
test.each([
  ['a parent built in', ['mine'], { mine: ['bugfix'] }, ['bugfix', 'mine']],
  ['two that extend each other', ['a', 'b'], { a: ['b'], b: ['a'] }, ['b', 'a']],
  [
    'a shared grandparent',
    ['c'],
    { c: ['a', 'b'], a: ['x'], b: ['x'], x: [] },
    ['x', 'a', 'b', 'c'],
  ],
  ['unknown ids', ['gone', 'a'], { a: ['gone'] }, ['a']],
])('%s: each skill stands once, after its parents', (_case, skillIds, parents, order) => {
  const skills = Object.entries(parents).map(([id, extended]) => custom(id, { extends: extended }));
  expect(findSkills({ skillIds }, skills).map(({ id }) => id)).toEqual(order);
});

test('a custom skill with the id of a built-in one is used for a task, but not looked up', () => {
  const mine = custom('bugfix');
  expect(findSkill('bugfix', [mine])?.builtIn).toBe(true);
  expect(findSkills({ skillId: 'bugfix' }, [mine])).toEqual([mine]);
});

test('the guidance of several skills is merged in their order', () => {
  const merged = buildDerivedSkillContext({ skillIds: ['frontend', 'ui-ux'] });
  const [frontend, uiUx] = [findSkill('frontend'), findSkill('ui-ux')];

  expect(merged?.tags).toEqual([
    ...['ui', 'components', 'responsive', 'legacy'],
    ...['ux', 'design-system', 'a11y'],
  ]);
  expect(merged?.prompts?.qa).toBe(`${frontend?.prompts.qa}\n\n${uiUx?.prompts.qa}`);
  expect(merged?.prompts?.planner).toBe(merged?.prompts?.pm);
  expect(buildDerivedSkillContext({ skillIds: ['gone'] })).toBeUndefined();
});

test('an override replaces what it fills, in its own skill only', () => {
  const skills = [
    custom('a', {
      prompts: { pm: 'Plan a', qa: 'Try it' },
      qualityGates: ['a works'],
      references: [{ type: 'command', value: 'make', description: 'Builds' }],
    }),
    custom('b', {
      prompts: { qa: ' Try it ' },
      qualityGates: ['b works'],
      references: [
        { type: 'command', value: 'make' },
        { type: 'command', value: 'make', description: 'Builds' },
      ],
    }),
  ];
  const overrides = {
    a: { plannerPrompt: 'Plan a well', qualityGates: [] },
    b: { qualityGates: [' b is fast ', 'a works'] },
  };

  // The empty gate list leaves the own gate of `a` standing, and the 'a works' that `b` brings is
  // dropped as a repeat. `toEqual` passes over undefined keys, so `prefill` and `tags` need no
  // mention.
  expect(buildDerivedSkillContext({ skillIds: ['a', 'b'] }, skills, overrides)).toEqual({
    skills,
    prompts: { pm: 'Plan a', planner: 'Plan a well', qa: 'Try it' },
    qualityGates: ['a works', 'b is fast'],
    references: [
      { type: 'command', value: 'make', description: 'Builds' },
      { type: 'command', value: 'make' },
    ],
  });
});
