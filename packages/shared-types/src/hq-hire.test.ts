/*
 * Runs `hiredAgent` on the real templates: first the title, mode and tools of seven roles, then
 * what a developer's track adds and what is left out. Nothing is mocked, so the expected rights of
 * the engineering roles also depend on the starter team they are copied from.
 */
import { expect, test } from 'vitest';
import { HIRE_ROLES, hiredAgent } from './hq-hire';
import { DEVELOPER_TRACKS } from './hq-roles';

const READ = ['Read', 'Glob', 'Grep'];
const WRITE = [...READ, 'Edit', 'Write'];
const WEB = ['WebSearch', 'WebFetch'];

test.each([
  ['team-lead', 'Team lead', 'plan', READ],
  ['developer', 'Frontend engineer (web)', 'edit', [...WRITE, 'Bash']],
  ['qa', 'QA engineer', 'plan', [...READ, 'Bash']],
  ['security', 'Security engineer', 'plan', READ],
  ['writer', 'Content writer', 'edit', [...WRITE, ...WEB]],
  ['reviewer', 'Reviewer', 'edit', [...WRITE, 'Bash', ...WEB]],
  ['custom', 'Custom agent', 'edit', [...WRITE, ...WEB]],
])('someone hired as %s is "%s", in mode %s with these tools', (id, title, mode, tools) => {
  const role = HIRE_ROLES.find((known) => known.id === id);
  const models = [{ provider: 'p', model: 'm' }] as const;
  // "ë" and the space after it form one run outside a-z and 0-9 and become one hyphen. 36 in base
  // 36 is "10", hence `zo-b-10`.
  const agent = role && hiredAgent(role, { name: 'Zoë B', models }, 36);
  expect(agent).toMatchObject({ id: 'zo-b-10', role: title, template: id, mode, tools });
});

test('a developer is hired for one track, and what is known of a project needs the project', () => {
  const role = HIRE_ROLES.find(({ id }) => id === 'developer');
  const track = DEVELOPER_TRACKS.find(({ id }) => id === 'frontend-mobile');
  const models = [
    { provider: 'p', model: 'a' },
    { provider: 'p', model: 'b' },
  ] as const;
  const agent = role && hiredAgent(role, { name: 'Ann', models, track, knowledge: 'x' }, 1);
  expect(agent).toMatchObject({ specialties: ['mobile'], focus: 'frontend-mobile' });
  expect(agent).toMatchObject({ model: models[0], fallbacks: [models[1]] });
  // The "x" is dropped because the hire names no `homeProject`.
  expect(agent).not.toHaveProperty('knowledge');
});
