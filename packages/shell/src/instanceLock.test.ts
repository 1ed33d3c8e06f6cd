/*
 * Runs the instance lock on real sockets below a temporary folder: with many starts at once, while
 * the owner quits, and after it was killed. Every test uses its own data folder, so the locks
 * don't meet. The type of the answer tells the outcome: an object is the lock itself, a text is
 * what the owner's `onLaunch` listener returned.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, expect, test, vi } from 'vitest';
import { takeInstanceLock } from './instanceLock';

const root = mkdtempSync(join(tmpdir(), 'lock-'));
// A data folder with a long path gets its sockets below this variable, so they too land in `root`
// and are removed with it.
vi.stubEnv('XDG_RUNTIME_DIR', root);
afterAll(() => rmSync(root, { recursive: true }));

const launch = (cwd: string) => ({ argv: ['node', 'app', cwd], cwd });

test.each([
  ['a short folder', join(root, 'short')],
  ['a folder too deep for a socket', join(root, 'deep'.repeat(40))],
])('in %s, one of many starts runs and hears of all others', async (_kind, dataDir) => {
  const starts = Array.from({ length: 12 }, (_, index) => launch(`/start/${index}`));
  const answers = await Promise.all(
    starts.map(async (start) => {
      const lock = await takeInstanceLock(dataDir, start);
      // Without this listener the other starts would get empty answers and keep asking, and
      // `Promise.all` would not resolve.
      if (typeof lock !== 'string') lock.onLaunch(({ cwd }) => `I have ${cwd}.`);
      return lock;
    }),
  );
  const owners = answers.filter((answer) => typeof answer !== 'string');
  expect(owners).toHaveLength(1);
  const others = starts.filter((_, index) => answers[index] !== owners[0]);
  expect(answers.filter((answer) => answer !== owners[0])).toEqual(
    others.map(({ cwd }) => `I have ${cwd}.`),
  );
  await owners[0]?.release();
});

test('a start while the app quits waits for its end, and then runs itself', async () => {
  const dataDir = join(root, 'quitting');
  const quitting = await takeInstanceLock(dataDir, launch('/first'));
  if (typeof quitting === 'string') throw new Error(quitting);
  quitting.onLaunch(() => 'I have it.');
  // From here the second start gets empty answers and asks again every 50 ms, so 300 ms cover
  // several rounds.
  quitting.holdLaunches();
  const next = takeInstanceLock(dataDir, launch('/second'));
  expect(await Promise.race([next, pause(300, 'it waits')])).toBe('it waits');
  await quitting.release();
  expect(await next).toHaveProperty('onLaunch');
});

test('the socket of a killed process is taken over', async () => {
  const dataDir = join(root, 'killed');
  const script = join(root, 'hold.mts');
  writeFileSync(
    script,
    `import { takeInstanceLock } from ${JSON.stringify(join(import.meta.dirname, 'instanceLock.ts'))};
     const lock = await takeInstanceLock(${JSON.stringify(dataDir)}, { argv: [], cwd: '/' });
     lock.onLaunch(() => 'I have it.');
     console.log('ready');
     setInterval(() => {}, 1000);`,
  );
  const holder = spawn(process.execPath, ['--import', import.meta.resolve('tsx'), script]);
  // The child prints this after it has the lock; an earlier start here could become the owner
  // itself.
  expect(String(await once(holder.stdout, 'data'))).toBe('ready\n');
  expect(await takeInstanceLock(dataDir, launch('/second'))).toBe('I have it.');

  // SIGKILL leaves the file `instance-1.sock` behind with nobody listening; the next start is
  // refused there and creates `instance-2.sock`.
  holder.kill('SIGKILL');
  await once(holder, 'exit');
  const next = await takeInstanceLock(dataDir, launch('/next'));
  expect(next).toHaveProperty('onLaunch');
});
