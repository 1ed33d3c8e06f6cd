/*
 * Lets the wait for the background service run out under fake time and checks that the host then
 * answers from this process. The host client is never started, so no connection can come.
 */
import { removeHome, serviceEnv, temporaryHome } from '@brenvik/agent-server/test/runningService';
import { afterAll, expect, test, vi } from 'vitest';
import { fakeWindow } from './test/fakeWindow';

const home = temporaryHome();
Object.assign(process.env, serviceEnv(home));
const { connectToBackgroundHost } = await import('./hostLink');
const { hostRunsInBackground, installHostBridge } = await import('../host');
const { inAppHost } = await import('../inAppHost');
const { loadInAppHost } = await import('../loadInAppHost');
const { pageCalls } = await import('../pageChannels');
const { trackWindow } = await import('../windowManager');

afterAll(() => {
  vi.useRealTimers();
  inAppHost()?.stopHost();
  removeHome(home);
});

test('when the service never comes, the host starts in the app and answers what has waited for it', async () => {
  // Has to precede the connecting call, whose deadlines would otherwise run in real time.
  vi.useFakeTimers();
  const { window } = fakeWindow();
  const saved = { openProjectPaths: ['/garden'], activeProjectPath: '/garden', by: 'desktop' };
  installHostBridge();
  trackWindow(window);
  connectToBackgroundHost(loadInAppHost);
  const waiting = pageCalls.request(window, 'place:set', [saved]);
  // The fallback comes after 30 seconds of waiting for a connection and 5 for a port. At 34 it is
  // still pending, at 36 it is done.
  await vi.advanceTimersByTimeAsync(34_000);
  expect(hostRunsInBackground()).toBe(true);
  await vi.advanceTimersByTimeAsync(2_000);

  await waiting;
  expect(hostRunsInBackground()).toBe(false);
  expect(await pageCalls.request(window, 'place:get', [])).toEqual(saved);
  // The fallback removes the handlers that only forwarded, so a channel without a handler here is
  // refused.
  await expect(pageCalls.request(window, 'browser:status', [])).rejects.toThrow('Nothing answers');
});
