/*
 * Checks the default skills that agents receive and that skill ids agree across the tables that
 * use them. The first two tests run defaultSkills on the starter team and on hand-made roles,
 * comparing order as well as content. The last one compares the ids in tracks, stacks, catalogue
 * and guides, which are plain strings that the compiler cannot match up.
 */
import { expect, test } from 'vitest';
import { type AgentRole, DEVELOPER_TRACKS } from './hq-roles';
import { defaultSkills, SKILL_CATALOG, SKILL_GUIDES } from './hq-skills';
import { STARTER_TEAM } from './hq-starter';

const INTERFACE = [
  'frontend-design',
  'web-interface-guidelines',
  'react-best-practices',
  'react-native',
];

test('the starter team gets the skills of its areas', () => {
  const skills = Object.fromEntries(STARTER_TEAM.map((agent) => [agent.id, defaultSkills(agent)]));
  expect(skills).toEqual({
    maya: [],
    deniz: [],
    arda: ['postgres-best-practices'],
    lena: INTERFACE,
    kai: [...INTERFACE, 'postgres-best-practices'],
    noor: ['react-native', 'frontend-design'],
    taro: ['postgres-best-practices'],
    ines: ['web-interface-guidelines'],
  });
});

// The role with focus 'gone' gets nothing although it lists 'frontend', because specialties count
// only when there is no focus.
test.each<[AgentRole, string[]]>([
  [{ position: 'developer', focus: 'devops-ci' }, []],
  [{ position: 'developer', focus: 'frontend-mobile', stack: 'ios' }, []],
  [{ position: 'developer', focus: 'fullstack-mobile', stack: 'ios' }, ['postgres-best-practices']],
  [{ position: 'developer', focus: 'gone', specialties: ['frontend'] }, []],
  [{ position: 'developer', specialties: ['mobile', 'frontend'] }, INTERFACE],
  [{ position: 'specialist', template: 'reviewer' }, ['ffmpeg']],
  [{ position: 'specialist', template: 'writer' }, []],
])('%o gets %j', (agent, skills) => expect(defaultSkills(agent)).toEqual(skills));

test('every skill that a track or stack gives is in the catalogue, and every entry has a guide', () => {
  const catalogue = SKILL_CATALOG.map(({ id }) => id);
  const given = DEVELOPER_TRACKS.flatMap((track) => [track, ...(track.stacks ?? [])]).flatMap(
    ({ skills }) => skills,
  );
  expect(given.filter((id) => !catalogue.includes(id))).toEqual([]);
  // Compares order too, so a new skill needs the same position in both tables.
  expect(Object.keys(SKILL_GUIDES)).toEqual(catalogue);
});
