import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test, vi } from 'vitest';
import { isAlive } from '../../terminal/processes';
import { startTestHost } from '../../test/testHost';
import { listAgentRuns, startAgentRuns } from './startAgentRuns';

function start() {
  const host = startTestHost({ services: [startAgentRuns] });
  const cwd = temporaryFolder();
  const run = (script: string, prompt?: string, id = 'one') =>
    host.invoke('agent:start', { id, command: 'sh', args: ['-c', script], cwd, prompt });
  const heard = (channel: string) =>
    host.heard.filter((event) => event.channel === channel).map(({ args }) => args);
  const ended = () => vi.waitFor(() => expect(heard('agent:exit')).toHaveLength(1));
  return { ...host, cwd, run, heard, ended };
}

test('a program gets its task, is followed by its id, and its end comes last', async () => {
  const { run, heard, ended } = start();
  const result = '{"type":"result","result":"Watered."}';
  expect(await run(`cat; printf '\\n%s\\nbye' '${result}'; exit 3`, 'beans')).toEqual({
    success: true,
    id: 'one',
  });
  expect(listAgentRuns()).toMatchObject([{ id: 'one', name: 'sh' }]);
  await ended();
  expect(
    heard('agent:output')
      .map(([, text]) => text)
      .join(''),
  ).toBe(`beans\n${result}\nbye`);
  expect(heard('agent:log')).toEqual([['one', { type: 'result', result: 'Watered.' }]]);
  expect(heard('agent:exit')).toEqual([['one', 3]]);
  expect(heard('assistant:feedEvent')).toMatchObject([
    [{ kind: 'agent-replied', command: 'sh', preview: 'Watered.' }],
    [{ kind: 'agent-finished', command: 'sh' }],
  ]);
  expect(listAgentRuns()).toEqual([]);
});

test('a stop ends a stubborn program with all that it has started', async () => {
  const { run, invoke, cwd } = start();
  await run(`trap '' TERM; (setsid sleep 300 & echo $! > pid); sleep 300`);
  expect(await run('true')).toMatchObject({ error: 'This agent is running already.' });
  const pid = join(cwd, 'pid');
  await vi.waitFor(() => expect(existsSync(pid) && readFileSync(pid, 'utf8')).toMatch(/\d\n/));
  expect(await invoke('agent:stop', 'one')).toEqual({ success: true });
  // The system clears away a process that has ended a moment later.
  await vi.waitFor(() => expect(isAlive(Number(readFileSync(pid, 'utf8')))).toBe(false));
  expect(await invoke('agent:stop', 'one')).toMatchObject({ success: false });
});

test('a flood arrives whole', async () => {
  const { run, heard, ended } = start();
  await run('head -c 20000000 /dev/zero | tr "\\0" a');
  await ended();
  const length = heard('agent:output').reduce((sum, [, text]) => sum + String(text).length, 0);
  expect(length).toBe(20_000_000);
});

test.each([
  [{ command: 'no-such-agent' }, '"no-such-agent" is not installed on this computer.'],
  [{ cwd: '/no/such/folder' }, 'The folder "/no/such/folder" does not exist.'],
  [{ command: ' ' }, 'An agent needs an id, a program and a folder.'],
])('%j is not started, and the user reads why', async (wrong, error) => {
  const { invoke, cwd } = start();
  const order = { id: 'one', command: 'sh', cwd, ...wrong };
  expect(await invoke('agent:start', order)).toEqual({ success: false, error });
  expect(listAgentRuns()).toEqual([]);
});

test('only programs of the search path count as installed', async () => {
  const { invoke, cwd } = start();
  writeFileSync(join(cwd, 'own'), '', { mode: 0o755 });
  const asked = ['sh', 'no-such-agent', join(cwd, 'own'), '', '..'];
  expect(await invoke('agent:checkCommands', asked)).toEqual(
    Object.fromEntries(asked.map((name) => [name, name === 'sh'])),
  );
});
