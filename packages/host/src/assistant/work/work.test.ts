/*
 * Drives tracked work through a test host: work begins by way of the follower, feed events report
 * what its terminal did, and `assistant:work` shows the state that results. Checks go on after
 * their event has been recorded, so those tests poll for the state. Command checks run real
 * programs in a temporary folder, while a stub answers the browser check. Two hosts with the same
 * `stateDir` play a restart of the service.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { AssistantAction, VerificationCheck } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { recordFeedEvent } from '../../recordFeedEvent';
import { startTestHost } from '../../test/testHost';
import { checksIn } from './checks';
import { createWork } from './createWork';

/**
 * Returns what a test needs to drive one host. `seen` answers browser checks, and the `stateDir`
 * of an earlier host lets this one load what that one has saved.
 */
function startWork({ stateDir = temporaryFolder(), seen = async () => 'Found it' } = {}) {
  const folder = temporaryFolder();
  const said: string[] = [];
  let made: ReturnType<typeof createWork> | undefined;
  const host = startTestHost({
    stateDir,
    desktop: { verifyBrowserCheck: seen },
    services: [
      (core) => {
        // The core exists once the host starts its services, so the work is caught here for
        // `begin` to use later.
        made = createWork(core, (text) => said.push(text));
        return made.stop;
      },
    ],
  });
  // The defaults describe an approved agent task `one` in the terminal `shell`. `action` is spread
  // last, so it overrides them.
  const begin = (action: Partial<AssistantAction>, consent: 'approved' | 'auto' = 'approved') =>
    made?.follower.began(
      {
        ...{ id: 'one', tool: 'start_agent', task: 'Water the beans', cwd: folder },
        ...{ terminalId: 'shell', ...action },
      },
      consent,
    );
  // The terminal is the default one of `begin`, which ties this reply to that work.
  const replied = () =>
    recordFeedEvent(host, {
      ...{ kind: 'agent-replied', terminalId: 'shell', command: 'claude', preview: 'Watered.' },
    });
  const work = () => host.invoke('assistant:work');
  return { ...host, folder, said, begin, replied, work };
}
/**
 * Uses the Node that runs the tests, so the check needs no other program. A snippet that throws
 * ends with a nonzero code and fails.
 */
const node = (title: string, code: string): VerificationCheck => ({
  ...{ kind: 'command', title, executable: process.execPath, args: ['-e', code] },
});
const page: VerificationCheck = {
  ...{ kind: 'browser', title: 'Page', url: 'http://localhost:1' },
  steps: [{ kind: 'expect', text: 'Beans' }],
};

test('work is done when all its checks pass, and is checked again when the agent goes on', async () => {
  const { folder, said, begin, replied, work, stop, stateDir } = startWork();
  // The path is relative, so this passes only if the command runs in the folder of the work.
  const made = `require('fs').accessSync('made')`;
  begin({ checks: [node('It is made', made), page] });
  replied();
  await expect.poll(work).toMatchObject([
    {
      ...{ title: 'Water the beans', state: 'needs_review', projectPath: folder },
      evidence: '1 of 2 checks have failed: It is made.',
      verification: { status: 'failed', results: [{ passed: false }, { detail: 'Found it' }] },
    },
  ]);
  // Now the same two checks pass, and the second reply moves the work from `needs_review` to
  // `completed`.
  writeFileSync(join(folder, 'made'), '');
  replied();
  await expect
    .poll(work)
    .toMatchObject([{ state: 'completed', verification: { status: 'passed' } }]);
  expect(said).toEqual([
    '_Ended: Water the beans. 1 of 2 checks have failed: It is made._',
    '_Done: Water the beans. All 2 checks have passed._',
  ]);

  // The next service knows it still.
  stop();
  const next = startWork({ stateDir });
  expect(await next.work()).toMatchObject([
    { state: 'completed', verification: { status: 'passed' } },
  ]);
});

test('checks that the user has not seen do not run, and no shell reads those that do', async () => {
  const { folder, begin, replied, work } = startWork();
  const touch = (file: string): VerificationCheck => ({
    ...{ kind: 'command', title: 'Touch', executable: 'touch', args: [file] },
  });
  // With `auto` consent nobody has looked at the checks. The reply then leaves the work in review,
  // and `unseen` is not made.
  begin({ checks: [touch('unseen')] }, 'auto');
  replied();
  await expect.poll(work).toMatchObject([{ state: 'needs_review' }]);
  begin({ id: 'two', checks: [touch('$(touch shell)')] });
  replied();
  await expect.poll(work).toMatchObject([{ state: 'completed' }, { id: 'one' }]);
  const found = ['unseen', 'shell', '$(touch shell)'].map((name) => existsSync(join(folder, name)));
  // A shell would have run the part inside `$(...)` and made `shell`. Without one, the whole text
  // is simply the name of the file.
  expect(found).toEqual([false, false, true]);
});

test('a command is judged by its exit code, also when it ended before we heard of its start', async () => {
  const { begin, work, ...host } = startWork();
  const finished = (exitCode: number) =>
    recordFeedEvent(host, {
      ...{ kind: 'command-finished', terminalId: 'shell', exitCode, durationMs: 1200 },
    });
  // Recorded before the work begins, yet this is the end that counts: 2 makes it `blocked`, and
  // the 0 that follows changes nothing.
  finished(2);
  begin({ tool: 'run_command', task: 'npm test' });
  finished(0);
  for (let id = 0; id < 40; id += 1) {
    begin({ id: `${id}`, tool: 'run_command', task: 'ls', terminalId: `shell ${id}` });
    recordFeedEvent(host, {
      ...{ kind: 'command-finished', terminalId: `shell ${id}`, exitCode: 0, durationMs: 900 },
    });
  }
  const all = await work();
  // Of the 41 pieces begun, 31 are left: 30 completed ones and the blocked one, although it is the
  // oldest.
  expect(all).toHaveLength(31);
  // The 900 ms are rounded to whole seconds, hence 1 s.
  expect(all[0]).toMatchObject({ state: 'completed', evidence: 'It took 1 s.' });
  expect(all.filter(({ state }) => state !== 'completed')).toMatchObject([
    { title: 'npm test', state: 'blocked', evidence: 'It failed with exit code 2.' },
  ]);
});

test('work that was under way when the service ended is no longer known', async () => {
  const first = startWork();
  first.begin({});
  first.stop();
  // The agent had not ended when the first host stopped, so no outcome was recorded. A later
  // update can still settle the work.
  const next = startWork({ stateDir: first.stateDir });
  expect(await next.work()).toMatchObject([{ state: 'unknown' }]);
  await next.invoke('assistant:workUpdate', 'one', 'completed', 'marked done in settings');
  expect(await next.work()).toMatchObject([
    { state: 'completed', evidence: 'marked done in settings' },
  ]);
});

// The first row holds U+202E, which reverses the reading direction, so a command could look
// different from what would run.
test.each([
  [[{ title: 'A', executable: 'npm', args: ['test\u202e'] }], /plain text/],
  [
    [{ title: 'A', url: 'http://localhost', steps: [{ kind: 'click', text: 'x' }] }],
    /expect a text/,
  ],
  [[{ title: 'A', executable: ' ' }], /empty/],
  ['npm test', /must be a list/],
])('a model that writes %j as checks reads what is wrong', (checks, reason) => {
  expect(() => checksIn(checks)).toThrow(reason);
});
