import { expect, test } from 'vitest';
import {
  type AgentRole,
  DEVELOPER_INSTRUCTIONS,
  DEVELOPER_TRACKS,
  defaultInstructionsFor,
  ROLE_INSTRUCTIONS,
  stackOf,
  trackOf,
} from './hq-roles';

const titleOf = (instructions: string | undefined) => instructions?.split('\n')[0]?.slice(2);

test.each<[AgentRole, string | undefined, string | undefined, string]>([
  [{ focus: 'backend-data' }, 'database', undefined, 'Database engineer'],
  [{ focus: 'database-admin' }, 'database', undefined, 'Database engineer'],
  [
    { focus: 'qa-automation', specialties: ['frontend'] },
    undefined,
    undefined,
    'Full-stack engineer',
  ],
  [{ focus: 'frontend-mobile', stack: 'ios' }, 'frontend-mobile', 'iOS engineer', 'iOS engineer'],
  [
    { focus: 'frontend-mobile', stack: 'react-native' },
    'frontend-mobile',
    'React Native engineer',
    'Mobile engineer',
  ],
  [{ focus: 'frontend-mobile', stack: 'tauri' }, 'frontend-mobile', undefined, 'Mobile engineer'],
  [
    { focus: 'fullstack-mobile', stack: 'android' },
    'fullstack-mobile',
    'Full-stack engineer (Android)',
    'Full-stack engineer (mobile)',
  ],
  [{ specialties: ['fullstack', 'backend'] }, 'fullstack-web', undefined, 'Full-stack engineer'],
  [{ specialties: ['frontend'] }, 'frontend-web', undefined, 'Frontend engineer'],
  [{ specialties: ['mobile'] }, 'frontend-mobile', undefined, 'Mobile engineer'],
  [{ specialties: ['devops'] }, 'devops-ci', undefined, 'Build & release engineer'],
  [{ specialties: ['qa'] }, undefined, undefined, 'Full-stack engineer'],
])(
  'a developer with %o has track %s, stack %s and the document "%s"',
  (role, track, stack, document) => {
    const agent = { position: 'developer', ...role };
    expect(trackOf(agent)?.id).toBe(track);
    expect(stackOf(agent)?.title).toBe(stack);
    expect(titleOf(defaultInstructionsFor(agent))).toBe(document);
  },
);

test.each([
  ['team-lead', 'team-lead', 'Lead'],
  ['specialist', 'video', 'Video editor'],
  ['specialist', 'custom', 'Specialist'],
  ['specialist', 'constructor', 'Specialist'],
  ['product-manager', undefined, undefined],
  ['assistant', undefined, undefined],
])('a %s made from the template %s starts from the document %s', (position, template, title) => {
  expect(titleOf(defaultInstructionsFor({ position, template }))).toBe(title);
});

test('every role document has the same sections, and each numbers its steps', () => {
  const documents = new Set([
    ...Object.values(ROLE_INSTRUCTIONS),
    ...Object.values(DEVELOPER_INSTRUCTIONS),
    ...DEVELOPER_TRACKS.flatMap((track) => [track, ...(track.stacks ?? [])]).map(
      ({ instructions }) => instructions,
    ),
  ]);
  const form =
    /^# .+\n\n## Role\n.+\n\n## Goal\n.+\n\n## How you work\n1\. .+\n2\. .+\n3\. .+\n(\d\. .+\n)*\n## Quality bar\n(- .+\n)+\n## When unsure\n.+\n\n## Never\n(- .+\n){2,}$/;
  expect([...documents].filter((text) => !form.test(text))).toEqual([]);
});
