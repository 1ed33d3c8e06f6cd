import { expect, test } from 'vitest';
import { describeAssistantAction, puckSphereRadius } from './assistant';

test.each([
  [
    { tool: 'type_in_terminal', task: 'ls' },
    {
      ask: 'Type into a terminal',
      did: 'Sent to a terminal',
      proposing: 'Proposing: type `ls` into the terminal',
      started: '_Sent to the terminal: `ls`_',
    },
  ],
  [
    { tool: 'run_command', task: 'echo ready', title: 'Build' },
    {
      did: 'Ran a command — Build',
      proposing: 'Proposing: run `echo ready` in a new terminal (“Build”)',
    },
  ],
  [
    { tool: 'run_command', task: 'echo ready' },
    { did: 'Ran a command', proposing: 'Proposing: run `echo ready` in a new terminal' },
  ],
  [
    { tool: 'tool_call', task: 'x', summary: 'Open the settings' },
    {
      ask: 'Open the settings',
      button: 'Do it',
      did: 'Open the settings',
      proposing: 'Proposing: open the settings',
      started: '_Did it: open the settings._',
      undone: '_Not done: open the settings._',
    },
  ],
  [
    { tool: 'start_agent', task: 'Fix the tests' },
    {
      ask: 'Start an agent',
      did: 'Started an agent',
      proposing: 'Proposing: start `an agent` — Fix the tests',
    },
  ],
])('the user reads of %j what it does', (action, words) => {
  expect(describeAssistantAction(action)).toMatchObject(words);
});

test('the sphere fills its part of the puck window', () => {
  expect(puckSphereRadius(147)).toBeCloseTo(35.28, 10);
});
