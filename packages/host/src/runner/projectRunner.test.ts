/*
 * Runs the project runner in a test host with real shells and processes, and checks what clients
 * get through `invoke` and which events they hear. The first tests follow a command from its start
 * to its exit event, the later ones cover the stored command, the suggested script and the search
 * for a local address. The commands need a Unix shell.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test, vi } from 'vitest';
import { startTestHost } from '../test/testHost';
import { localAddressIn } from './localAddress';
import { readProjectScripts } from './projectScripts';
import { startProjectRunner } from './startProjectRunner';

/**
 * Makes the address hard to find: colour codes cut it in two, and the port follows 50 ms later in
 * a second piece. The `sleep` child shares the terminal and would outlive a server that is ended
 * alone.
 */
const SERVER = `
require('node:child_process').spawn('sleep', ['97'], { stdio: 'inherit' });
const server = require('node:http').createServer((_, answer) => answer.end('garden'));
server.listen(0, '127.0.0.1', () => {
  const { port } = server.address();
  process.stdout.write('ready at \\x1b[36mhttp://0.0.0.0:\\x1b[1m');
  setTimeout(() => process.stdout.write(port + '\\x1b[22m/\\x1b[39m\\r\\n'), 50);
});
`;

test('a dev server runs until it is ended with its children, and its address is known', async () => {
  const projectPath = temporaryFolder();
  writeFileSync(join(projectPath, 'server.cjs'), SERVER);
  const host = startTestHost({ services: [startProjectRunner] });
  // With a second command after it, the shell cannot replace itself with node. The server is then
  // a child of the shell, and ending must reach it there.
  const options = { projectPath, command: 'node server.cjs; echo over' };

  expect(await host.invoke('projectRunner:run', options)).toEqual({ success: true });
  // The same project cannot run twice at a time.
  expect(await host.invoke('projectRunner:run', options)).toMatchObject({ success: false });
  const url = await vi.waitFor(async () => {
    const status = await host.invoke('projectRunner:status', projectPath);
    expect(status).toEqual({
      running: true,
      startedAt: expect.any(Number),
      url: expect.any(String),
    });
    return String(status.url);
  }, 10_000);
  expect(url).toMatch(/^http:\/\/localhost:\d+\/$/);
  expect(await (await fetch(url.replace('localhost', '127.0.0.1'))).text()).toBe('garden');

  await host.invoke('projectRunner:kill', projectPath);
  const exits = () => host.heard.filter(({ channel }) => channel === 'projectRunner:exit');
  await vi.waitFor(() => expect(exits()).toHaveLength(1), 5000);
  // A command ended by a signal gets 128 plus the signal's number, here 128 + 1 for SIGHUP.
  expect(exits()[0]?.args).toEqual([{ projectPath, exitCode: 129 }]);
  // The feed event about the same exit is emitted right after it and is the last one heard.
  expect(host.heard.at(-2)?.channel).toBe('projectRunner:exit');
  expect(await host.invoke('projectRunner:status', projectPath)).toEqual({ running: false });
  await expect(fetch(url.replace('localhost', '127.0.0.1'))).rejects.toThrow();
});

test('all output of a command arrives, also when the command ends at once', async () => {
  const projectPath = temporaryFolder();
  const host = startTestHost({ services: [startProjectRunner] });
  // Prints 60000 times "x" and then the 4 characters of "over", hence the 60004 below. The exit
  // follows at once, so what still waits in the log has to be sent before the exit event.
  const command = "head -c 60000 /dev/zero | tr '\\0' x; printf over; exit 3";
  await host.invoke('projectRunner:run', { projectPath, command });
  const said = (channel: string) => host.heard.filter((event) => event.channel === channel);
  await vi.waitFor(() => expect(said('projectRunner:exit')).toHaveLength(1), 5000);

  const output = said('projectRunner:output').map(({ args }) => (args[0] as { data: string }).data);
  expect(output.join('').length).toBe(60_004);
  expect(said('projectRunner:exit')[0]?.args).toEqual([{ projectPath, exitCode: 3 }]);
});

test('a project that is stopped while it still starts does not go on running', async () => {
  const projectPath = temporaryFolder();
  const host = startTestHost({ services: [startProjectRunner] });
  // Not awaited, so that the kill arrives while the start is still under way. The start itself
  // still counts as a success.
  const started = host.invoke('projectRunner:run', { projectPath, command: 'sleep 96' });
  await host.invoke('projectRunner:kill', projectPath);
  expect(await started).toEqual({ success: true });
  await vi.waitFor(async () =>
    expect(await host.invoke('projectRunner:status', projectPath)).toEqual({ running: false }),
  );
});

test('the chosen command stays for its project, blanks are none', async () => {
  const host = startTestHost({ services: [startProjectRunner] });
  const set = (command: string | null) =>
    host.invoke('projectRunner:setConfig', { projectPath: '/garden', command });

  expect(await set(' make serve ')).toEqual({ command: 'make serve' });
  // The slash at the end makes no difference: both spellings mean the same project.
  expect(await host.invoke('projectRunner:getConfig', '/garden/')).toEqual({
    command: 'make serve',
  });
  expect(await host.invoke('projectRunner:getConfig', '/other')).toEqual({ command: null });
  expect(await set('  ')).toEqual({ command: null });
  expect(await host.invoke('projectRunner:getConfig', '/garden')).toEqual({ command: null });
});

// The script `dev` goes before `start`. The package manager comes from the lock file or the
// manifest's own field, and npm is suggested without either. The file "x" says nothing, and a
// broken manifest suggests no command.
test.each([
  ['{"scripts":{"build":"tsc","start":"node ."}}', 'pnpm-lock.yaml', 'pnpm run start', 'pnpm'],
  [
    '{"scripts":{"start":"x","dev":"vite"},"packageManager":"yarn@4.1.0"}',
    'x',
    'yarn run dev',
    'yarn',
  ],
  ['{"scripts":{"dev":"vite"}}', 'x', 'npm run dev', undefined],
  ['{"scripts":', 'x', null, undefined],
])('%s beside %s suggests "%s"', async (manifest, lockFile, command, packageManager) => {
  const project = temporaryFolder();
  writeFileSync(join(project, 'package.json'), manifest);
  writeFileSync(join(project, lockFile), '');
  expect(await readProjectScripts(project)).toMatchObject({
    command,
    ...(packageManager && { packageManager }),
  });
});

// The third text has a user name and a longer host name that only look local. In the last one
// nothing follows the address, so its port may be incomplete and it is not taken.
test.each([
  ['see http://example.com/ and http://localhost:5173/a?b ', 'http://localhost:5173/a?b'],
  ['"https://127.0.0.1:8443"', 'https://127.0.0.1:8443/'],
  ['http://localhost@evil.example/ http://localhost.evil.example/ ', undefined],
  ['http://localhost:51', undefined],
])('in %j the local address is %s', (text, address) => expect(localAddressIn(text)).toBe(address));
