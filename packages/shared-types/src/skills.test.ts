import { expect, test } from 'vitest';
import { getPrimarySkillId, normalizeSkillIds, normalizeTaskSkills } from './skills';

test('selected skills are trimmed, each once, and the older field counts only without them', () => {
  const selection = { skillIds: [' ui-ux ', 'bugfix', '', 'ui-ux'], skillId: 'testing' };
  expect(normalizeSkillIds(selection)).toEqual(['ui-ux', 'bugfix']);
  expect(getPrimarySkillId(selection)).toBe('ui-ux');
  expect(normalizeSkillIds({ skillIds: [' '], skillId: ' bugfix ' })).toEqual(['bugfix']);
  expect(normalizeSkillIds(undefined)).toBeUndefined();
});

test.each([
  [{ skillId: 'bugfix' }, { skillIds: ['bugfix'], skillId: 'bugfix' }],
  [
    { skillIds: ['a', 'a'], skillId: 'b' },
    { skillIds: ['a'], skillId: 'a' },
  ],
  [{ skillIds: [] }, {}],
  [{ skillId: '  ' }, {}],
])('a stored task with %j is migrated to %j', (stored, normal) => {
  const migrated = normalizeTaskSkills({ title: 'Mend it', ...stored });
  expect(migrated).toStrictEqual({ task: { title: 'Mend it', ...normal }, changed: true });
});

test.each([{}, { skillIds: null }, { skillIds: ['a', 'b'], skillId: 'a' }])(
  'a stored task with %j is answered as it is',
  (task) => {
    const answer = normalizeTaskSkills(task);
    expect(answer.task).toBe(task);
    expect(answer.changed).toBe(false);
  },
);
