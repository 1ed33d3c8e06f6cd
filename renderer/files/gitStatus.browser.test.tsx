/*
 * Checks when calls for a git status share one read and when they start another. A fake bridge
 * answers each read after one second with its running number, and a fake clock places the calls in
 * time. `answersAt` plays a list of calls and reports which read served each.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type FakeBridge, installFakeBridge } from '../app/testing/fakeBridge';
import { getGitStatusCached } from './gitStatus';

let host: FakeBridge;
let count = 0;
// The age of an answer is measured with `performance.now()`, so that clock has to be faked along
// with the timers.
beforeEach(() => {
  // Terminals of earlier tests still have idle work to do, with clocks of their own.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance', 'Date'] });
  host = installFakeBridge({
    'git.status': async (repository: string) => {
      await new Promise((resolve) => setTimeout(resolve, 1000));
      // Counted when a read ends, and before the throw, so failed reads count too.
      count += 1;
      if (repository === '/broken') throw new Error('gone');
      return { success: true, read: count };
    },
  });
});
afterEach(() => void vi.useRealTimers());

/** Which read answers each call, counted from 1; the calls are made at these times. */
async function answersAt(
  calls: readonly (readonly [atMs: number, options?: { fresh: boolean }])[],
) {
  count = 0;
  // The cached reads live in the module and outlast a test; a new name keeps one case from seeing
  // another's.
  const repository = `/garden-${Math.random()}`;
  const answers: ReturnType<typeof getGitStatusCached>[] = [];
  let now = 0;
  for (const [atMs, options] of calls) {
    await vi.advanceTimersByTimeAsync(atMs - now);
    now = atMs;
    answers.push(getGitStatusCached(repository, options));
  }
  // Long enough for a running read and the one queued behind it, one second each.
  await vi.advanceTimersByTimeAsync(5000);
  return (await Promise.all(answers)).map((answer) => (answer as unknown as { read: number }).read);
}

// In the last case read 1 runs from 0 to 1000. The fresh calls at 500 and 600 queue read 2, the
// plain one at 700 still joins read 1, and the one at 1500 joins read 2, which runs until 2000.
test.each([
  ['calls at the same moment share one read', [[0], [0], [900]], [1, 1, 1]],
  ['an ended read is shared for 4.5 s', [[0], [5400], [5500]], [1, 1, 2]],
  ['a fresh one is read anew', [[0], [1100, { fresh: true }]], [1, 2]],
  [
    'fresh ones that are asked for during a read wait for it, and share the next',
    [[0], [500, { fresh: true }], [600, { fresh: true }], [700], [1500]],
    [1, 2, 2, 1, 2],
  ],
] as const)('%s', async (_, calls, expected) => {
  expect(await answersAt(calls)).toEqual(expected);
});

test('a change of its files ends the sharing for that repository alone, and a failure is shared like an answer', async () => {
  for (const repository of ['/a', '/b', '/broken']) void getGitStatusCached(repository);
  await vi.advanceTimersByTimeAsync(1100);
  host.emit('watcher.onFilesChanged', '/a');
  for (const repository of ['/a', '/b']) void getGitStatusCached(repository);
  expect(host.callsOf('git.status')).toEqual([['/a'], ['/b'], ['/broken'], ['/a']]);
  // The clock stands still here, so a new read would never end: the null can only come from the
  // first one.
  expect(await getGitStatusCached('/broken')).toBeNull();
});
