import { execFile } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { afterAll, expect, test } from 'vitest';
import { startRegistryProxy } from './registries';
import { type SandboxRights, sandboxedCommand } from './sandbox';

const home = await mkdtemp('/var/tmp/brenvik-home-');
Object.assign(process.env, { HOME: home, SHELL: '/bin/false' });
afterAll(() => rm(home, { recursive: true }));
const put = (path: string, text = 'made-up\n') => {
  mkdirSync(join(home, path, '..'), { recursive: true });
  writeFileSync(join(home, path), text);
};

async function run(command: string, rights: Partial<SandboxRights> = {}): Promise<string> {
  const folder = join(home, 'tree');
  mkdirSync(folder, { recursive: true });
  const [program = '', ...args] = await sandboxedCommand(command, {
    ...{ folder, edit: true, network: false },
    ...rights,
  });
  const { stdout } = await promisify(execFile)(program, args);
  return stdout.trim();
}

test('commands of the company see the project, its packages and programs, and no other file of the user', async () => {
  for (const path of ['letters/bank.txt', 'garden/.env', 'garden/package.json']) put(path);
  put('garden/.git/config', '[remote "origin"]\n  url = https://me:made-up@example.com/garden\n');
  put('.nvm/node');
  const command = `cd ${home}; find . -type f -size +0 | sort`;

  expect(await run(command, { sees: [join(home, 'garden')] })).toBe(
    './.nvm/node\n./garden/package.json',
  );
});

test.each([
  ['edit', { edit: true }, 'changed'],
  ['nothing', { edit: false }, 'kept'],
  ['scratch', { edit: false, isScratch: true }, 'changed'],
] as const)('with the right to %s, a folder is %s', async (_, rights, outcome) => {
  expect(await run('touch file 2>/dev/null && echo changed || echo kept', rights)).toBe(outcome);
});

test('commands reach package registries and nothing else', async () => {
  const code = `require('node:http').request({ host: '127.0.0.1', port: 8118, method: 'CONNECT', path: process.argv[1] })
    .on('connect', (answer, socket) => { console.log(answer.statusCode); socket.destroy(); }).end()`;
  const ask = (host: string) => run(`node -e "${code}" ${host}`, { registries: true });
  const refused = [
    'example.com:443',
    'registry.npmjs.org:22',
    '127.0.0.1:443',
    'evil.pypi.org:443',
  ];
  expect(await Promise.all(refused.map(ask))).toEqual(refused.map(() => '403'));

  const page = createServer((_, response) => response.end('packages')).listen(0, '127.0.0.1');
  await new Promise((resolve) => page.once('listening', resolve));
  const { port } = page.address() as AddressInfo;
  const socket = join(home, 'socket');
  const proxy = startRegistryProxy(socket, (host) => host === 'localhost');
  const through = { socketPath: socket, method: 'CONNECT', path: `localhost:${port}` };
  const fetched = await new Promise<string>((resolve) => {
    request(through)
      .on('connect', (_, connection) => {
        connection.write('GET / HTTP/1.0\r\n\r\n');
        void text(connection).then(resolve);
      })
      .end();
  });
  expect(fetched).toMatch(/packages$/);
  proxy.close();
  page.close();
});
