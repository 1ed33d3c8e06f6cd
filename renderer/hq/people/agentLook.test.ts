import { expect, test } from 'vitest';
import { figureLook } from './agentLook';

test.each([
  [{ id: 'a' }, { character: 'f2', colors: {}, accessory: 'none' }],
  [
    { id: 'a', appearance: { character: 'male-b', colors: { hair: '#1f1c1b' }, accessory: 'cap' } },
    { character: 'm3', colors: { hair: '#1f1c1b' }, accessory: 'cap' },
  ],
  [
    { id: 'a', appearance: { character: 'robot' } },
    { character: 'f2', colors: {}, accessory: 'none' },
  ],
])('the look of %j is complete', (agent, look) => expect(figureLook(agent)).toEqual(look));
