/*
 * Tests two listeners to workspace events: the feed, which keeps the latest and hands them to the
 * next host, and the news, which become notices depending on window focus and focus mode. Both get
 * their events through `recordFeedEvent`.
 */
import { updateSettings } from '@brenvik/state';
import { expect, test } from 'vitest';
import type { Notice } from '../desktopServices';
import { type FeedNews, recordFeedEvent } from '../recordFeedEvent';
import { startTestHost } from '../test/testHost';
import { startTellingNews } from './tellNews';
import { openWorkspaceFeed } from './workspaceFeed';

const finished = (exitCode: number, durationMs: number, command = 'npm test') =>
  ({
    kind: 'command-finished',
    terminalId: 'a',
    cwd: '/garden',
    command,
    exitCode,
    durationMs,
  }) as const;

test('a flood of events leaves the latest, and they outlive the service', async () => {
  const services = [
    (core: Parameters<typeof openWorkspaceFeed>[0]) => openWorkspaceFeed(core).stop,
  ];
  const host = startTestHost({ services });
  // The duration equals the index, so it tells which events are left: the last one has 19 999.
  for (let at = 0; at < 20_000; at += 1) recordFeedEvent(host, finished(0, at));
  // Nothing has been awaited since the first event, so the save timer could not fire yet. Stopping
  // is what writes the feed.
  host.stop();
  const next = startTestHost({ services, stateDir: host.stateDir });
  expect(await next.invoke('assistant:feed')).toHaveLength(500);
  expect(await next.invoke('assistant:feed', 1)).toMatchObject([{ durationMs: 19_999 }]);
});

test.each<[string, FeedNews, string | undefined, string | undefined]>([
  ['a long command', finished(0, 60_000), 'garden: a command has finished', undefined],
  [
    'a long failure',
    finished(1, 60_000),
    'garden: a command has failed',
    'garden: a command has failed',
  ],
  ['a short failure', finished(1, 1000), undefined, undefined],
  [
    'a dead dev server',
    { kind: 'runner-exit', projectPath: '/garden', exitCode: 1 },
    ...(['garden: the dev server has ended', 'garden: the dev server has ended'] as const),
  ],
])('%s is told while the app is in the background', async (_, news, always, inFocusMode) => {
  const told: (string | undefined)[] = [];
  for (const assistantFocusMode of [false, true]) {
    const notices: Notice[] = [];
    const notify = async (notice: Notice) => void notices.push(notice);
    const host = startTestHost({ services: [startTellingNews], desktop: { notify } });
    updateSettings((stored) => ({ ...stored, assistantFocusMode }), host.stateDir);
    recordFeedEvent(host, news);
    host.clients.attach('window:1', 'window', ['ui']);
    host.clients.focus('window:1');
    // Now a window has the focus, and the same news must not add a second notice. A command comes
    // from another folder this time, so it is not a mere repeat.
    recordFeedEvent(host, { ...news, ...('command' in news && { cwd: '/pond' }) });
    told.push(notices[0]?.title);
    expect(notices.length).toBeLessThan(2);
  }
  // The order follows the loop: first without focus mode, then with it.
  expect(told).toEqual([always, inFocusMode]);
});
