import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import type { Launch } from './contract';
import { takeInstanceLock } from './instanceLock';

const root = mkdtempSync(join(tmpdir(), 'lock-'));
vi.stubEnv('XDG_RUNTIME_DIR', root);
afterAll(() => rmSync(root, { recursive: true }));

const launch = (cwd: string) => ({ argv: ['node', 'app', cwd], cwd });

test.each([
  ['a short folder', join(root, 'short')],
  ['a folder too deep for a socket', join(root, 'deep'.repeat(40))],
])('in %s, one of many starts runs and hears of all others', async (_kind, dataDir) => {
  const starts = Array.from({ length: 12 }, (_, index) => launch(`/start/${index}`));
  const locks = await Promise.all(starts.map((start) => takeInstanceLock(dataDir, start)));
  const owners = locks.flatMap((lock, index) => (lock ? [{ lock, start: starts[index] }] : []));
  expect(owners).toHaveLength(1);

  const heard = new Map<string, Launch>();
  owners[0]?.lock.onLaunch((other) => heard.set(other.cwd, other));
  const others = starts.filter((start) => start !== owners[0]?.start);
  expect(others.map(({ cwd }) => heard.get(cwd))).toEqual(others);
  await owners[0]?.lock.release();
});

test('the socket of a killed process is taken over, by one of those who find it', async () => {
  const dataDir = join(root, 'killed');
  const script = join(root, 'hold.mts');
  writeFileSync(
    script,
    `import { takeInstanceLock } from ${JSON.stringify(join(import.meta.dirname, 'instanceLock.ts'))};
     console.log(Boolean(await takeInstanceLock(${JSON.stringify(dataDir)}, { argv: [], cwd: '/' })));
     setInterval(() => {}, 1000);`,
  );
  const holder = spawn(process.execPath, ['--import', import.meta.resolve('tsx'), script]);
  expect(String(await once(holder.stdout, 'data'))).toBe('true\n');
  expect(await takeInstanceLock(dataDir, launch('/second'))).toBeUndefined();

  holder.kill('SIGKILL');
  await once(holder, 'exit');
  const locks = await Promise.all([1, 2, 3].map(() => takeInstanceLock(dataDir, launch('/next'))));
  expect(locks.filter(Boolean)).toHaveLength(1);
});
