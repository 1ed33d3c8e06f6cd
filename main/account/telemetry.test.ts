import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { AccountRequest } from '@brenvik/local-services/account/accountRoutes';
import type { AccountAnswer } from '@brenvik/local-services/account/accountService';
import { expect, test } from 'vitest';
import { remoteService, startDesktop } from '../test/testDesktop';
import { redactText } from './redactText';
import { programOf } from './telemetry';

/** A desktop with a signed-in user, and everything that it reports. */
async function reportingDesktop() {
  const received: AccountRequest[] = [];
  // Read anew for each request, so a test can change the answer between two flushes. Undefined
  // leaves the answer to `remoteService`.
  let batchAnswer: AccountAnswer | undefined;
  const apiUrl = await remoteService((request) => {
    if (!request.path.startsWith('/telemetry')) return undefined;
    received.push(request);
    return batchAnswer;
  });
  const desktop = await startDesktop({ apiUrl });
  // The token is passed as a function, because the sign-in follows only in the next step.
  desktop.startTelemetry(desktop.getAuthToken);
  await desktop.ask('auth:loginWithEmail', 'anna@example.com', 'a long harbour', 'register');
  const events = () =>
    received.flatMap(({ body }) => (body.events ?? []) as { name: string; props?: object }[]);
  return {
    ...desktop,
    received,
    events,
    answerBatches: (answer: AccountAnswer | undefined) => {
      batchAnswer = answer;
    },
  };
}

// The first two expected events come from the start and the sign-in. The chat turn and the made-up
// 'app.fake' leave no trace, and the panel event keeps its number and boolean but loses its text.
test('usage goes out without anything that tells who works on what', async () => {
  const desktop = await reportingDesktop();
  const project = { kind: 'runner-exit', projectPath: '/home/anna/secret plan', exitCode: 0 };
  // Only 'make' may remain of this: the assignment, sudo, the folder and the arguments all have to
  // go.
  const command = 'KEY=abc sudo /opt/tools/make --password hunter2';
  desktop.trackFeedEvent({ kind: 'command-finished', command, exitCode: 2, durationMs: 3.456789 });
  desktop.trackFeedEvent(project);
  desktop.trackFeedEvent({ kind: 'chat-turn-started', prompt: 'my secret' });
  await desktop.ask('telemetry:track', 'ui.panel', { width: 200, isOpen: true, title: 'secret' });
  await desktop.ask('telemetry:track', 'app.fake', {});
  await desktop.flush();

  expect(desktop.events().map(({ name, props }) => [name, props])).toEqual([
    ['app.start', { packaged: false }],
    ['auth.signin', undefined],
    ['terminal.command', { program: 'make', exitCode: 2, durationMs: 3.46 }],
    ['runner.exit', { exitCode: 0, project: desktop.projectRef(project.projectPath) }],
    ['ui.panel', { width: 200, isOpen: true }],
  ]);
  // The project is sent as twelve hex digits in place of its path.
  expect(desktop.projectRef(project.projectPath)).toMatch(/^[\da-f]{12}$/);
});

test('events wait while the service is in trouble and go when it refuses them', async () => {
  const desktop = await reportingDesktop();
  desktop.answerBatches({ status: 500 });
  // Two flushes at the same time must share one request, or the events would arrive twice.
  await Promise.all([desktop.flush(), desktop.flush()]);
  expect(desktop.received).toHaveLength(1);
  desktop.answerBatches({ status: 400 });
  await desktop.flush();
  desktop.answerBatches({ body: { enabled: false } });
  await desktop.flush();
  const counts = desktop.received.map(({ body }) => (body.events as unknown[]).length);
  // The two events are those of the start and the sign-in. After status 500 they are kept and sent
  // again; after 400 they are dropped, so the third request has none.
  expect(counts).toEqual([2, 2, 0]);

  // The last answer switched telemetry off, so this event causes no fourth request.
  desktop.track('app.late');
  await desktop.flush();
  expect(desktop.received).toHaveLength(3);
});

test('who does not want to share usage shares nothing', async () => {
  const desktop = await reportingDesktop();
  // Written while the desktop runs, so the setting must work without a restart. It also holds back
  // the two events that were already waiting.
  writeFileSync(join(desktop.stateDir, 'settings.json'), '{"shareUsageData": false}');
  desktop.reportError(new Error('lost'), 'main');
  await desktop.flush();
  await desktop.stopTelemetry();
  expect(desktop.received).toEqual([]);
});

// The page's repeated report is dropped, but the same error from another source counts as new.
// These two and 28 of the 40 faults make thirty.
test('an error is reported once from each source, and thirty in all', async () => {
  const desktop = await reportingDesktop();
  const report = { message: 'It broke', stack: 'at /home/anna/plan/a.ts:3:4', name: 'TypeError' };
  await desktop.ask('telemetry:reportError', report);
  await desktop.ask('telemetry:reportError', report);
  await desktop.ask('telemetry:reportError', { ...report, source: 'renderer-rejection' });
  for (let count = 0; count < 40; count += 1) desktop.reportError(`fault ${count}`, 'main');
  // The reports are sent in the background, so the test polls until they have arrived.
  await expect.poll(() => desktop.received).toHaveLength(30);
  expect(desktop.received.map(({ body }) => body)).toContainEqual(
    expect.objectContaining({
      source: 'renderer',
      message: 'TypeError: It broke',
      stack: 'at …/a.ts:3:4',
      deviceId: readFileSync(join(desktop.stateDir, 'device-id'), 'utf8'),
    }),
  );
});

// Assignments, sudo and folders are skipped to find the program. There is none in a lone 'env' or
// a missing command, and a first word of 36 letters is not reported.
test.each([
  ['A=1 sudo /usr/bin/make all -j4', 'make'],
  ['env', undefined],
  ['  npm run build', 'npm'],
  [`${'long'.repeat(9)} x`, undefined],
  [undefined, undefined],
])('the program of %j is %s', (command, program) => expect(programOf(command)).toBe(program));

// For the first row, the home folder becomes '~', then '~/plan/src/a.ts' shrinks to '…/a.ts', and
// the colon ends the path so that ':12:5' stays. In the second, the host starts after the last
// '@', so a password that contains one is removed whole.
test.each([
  ['at run (/home/anna/plan/src/a.ts:12:5)', 'at run (…/a.ts:12:5)'],
  [
    'GET https://anna:pa@ss@api.example:8443/v1/x?key=1#top failed',
    'GET https://api.example:8443 failed',
  ],
  ['open file:///home/anna/notes.md', 'open file://…'],
  ['no mail for anna.berg@example.com', 'no mail for <email>'],
  ['anna has no access', '<user> has no access'],
  [String.raw`C:\Users\ben\notes.txt is locked`, '…/notes.txt is locked'],
  ['token=abcd1234efgh was refused', 'token=<secret> was refused'],
])('%j is reported as %j', (text, told) => expect(redactText(text, '/home/anna')).toBe(told));
