/*
 * Checks which agents and projects `findMentions` finds in a message: letter case, longer names
 * before shorter ones, repeated mentions and e-mail addresses.
 */
import { expect, test } from 'vitest';
import type { ProjectGrant } from './hq-company';
import { findMentions } from './hq-mentions';
import { STARTER_SECURITY } from './hq-starter';

const agents = [
  ['maya', 'Maya'],
  ['maya-2', 'Maya Chen'],
  ['lena', 'Lena'],
  ['web', 'Web'],
].map(([id = '', name = '']) => ({ ...STARTER_SECURITY, id, name }));
/**
 * The project "Lena" has the same key as an agent. The agent is found, because agents are listed
 * first and the sort keeps equal lengths in order.
 */
const grants = ['web-app', 'Lena'].map((name) => ({ projectId: name, name }) as ProjectGrant);

test.each([
  ['hello', []],
  ['@lena, look', ['lena']],
  ['ask @LENA', ['lena']],
  ['@lenas @lena-x', []],
  ['post@lena.example, a.@lena and 1@lena', []],
  ['@Maya Chen knows', ['maya-2']],
  ['@maya chenille', ['maya']],
  ['(@lena) and @maya and @Lena again', ['lena', 'maya']],
  ['@web-app', ['project web-app']],
  ['@web: see @web-app', ['web', 'project web-app']],
])('"%s" mentions %j', (body, mentioned) => {
  const found = findMentions(body, agents, grants);
  expect([
    ...found.agents.map(({ id }) => id),
    ...found.projects.map(({ name }) => `project ${name}`),
  ]).toEqual(mentioned);
});
