/*
 * Sends page requests from fake windows through the forwarding code to a real service. The tests
 * share that service and run in order: the terminal opened in the first is looked for after the
 * restart and pinned in the last, which then stops the service. A request is answered here if this
 * process has a handler for its channel, and otherwise travels over the link of its window.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  endService,
  removeHome,
  runService,
  serviceEnv,
  temporaryHome,
} from '@brenvik/agent-server/test/runningService';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { fakeWindow } from './test/fakeWindow';

// The modules of the app find the state directory when they are loaded.
const home = temporaryHome();
Object.assign(process.env, serviceEnv(home));
/**
 * Replaced by the restart test, so the cleanup ends whichever service runs last.
 */
let service = await runService(home);
const { hostClient } = await import('./hostClient');
const { connectToBackgroundHost } = await import('./hostLink');
const { registerDaemonAdminHandlers } = await import('./daemonAdmin');
const { hostHandle, installHostBridge } = await import('../host');
const { pageCalls } = await import('../pageChannels');
const { trackCompanionWindow, trackWindow } = await import('../windowManager');

const editor = fakeWindow();
const orb = fakeWindow();
const startInApp = vi.fn();
const ask = (channel: string, ...args: unknown[]) =>
  pageCalls.request(editor.window, channel, args);

// The handlers of this process come before the connecting call, which forwards every known channel
// that has none yet. One window is tracked before that call and one after it.
beforeAll(() => {
  installHostBridge();
  hostHandle('app:getVersion', () => 'here');
  registerDaemonAdminHandlers();
  hostClient.start();
  trackWindow(editor.window);
  connectToBackgroundHost(async () => startInApp);
  trackCompanionWindow(orb.window);
});
afterAll(async () => {
  hostClient.stop();
  // Closing a window closes its link, so none is left to look for the service once it ends.
  for (const { happen } of [editor, orb]) happen('closed');
  await endService(service);
  removeHome(home);
});

test('what the app does not answer itself goes to the host in the service, over the own link of each window', async () => {
  expect(await ask('app:getVersion')).toBe('here');
  expect(await ask('terminal:create', 'tab', home, 80, 24)).toMatchObject({ success: true });
  await vi.waitFor(() => expect(editor.heard.flat().join('')).toContain('terminal:data:tab'));
  await expect(ask('terminal:create', 7)).rejects.toThrow('argument 1 must be a text');
  // The orb only listens: the host knows of one client.
  expect(await ask('clients:list')).toMatchObject([{ kind: 'window', you: true }]);
  const orbHears = () => expect(orb.heard.flat()).toContain('terminal:activity');
  await vi.waitFor(orbHears, { timeout: 5_000 });
});

test('a channel that the app answers later is no longer passed on', async () => {
  // Registering also takes the channel off the forwarded set; otherwise a later fallback would
  // remove this handler.
  hostHandle('place:get', () => ({
    openProjectPaths: ['/here'],
    activeProjectPath: null,
    by: 'desktop' as const,
  }));
  expect(await ask('place:get')).toMatchObject({ openProjectPaths: ['/here'] });
});

test('while the service restarts, a new request waits, and what a page watches is watched again', async () => {
  await ask('watcher:start', home);
  await endService(service);
  // Empties the shared array in place, so that only what the page hears from now on counts.
  editor.heard.length = 0;
  await vi.waitFor(() => expect(hostClient.isConnected()).toBe(false));
  // Asked while nothing is connected and awaited only after the new service runs, so the link has
  // to hold it.
  const early = ask('terminal:list');
  service = await runService(home);
  expect(await early).toMatchObject([{ id: 'tab' }]);
  // Each retry writes the file again, because a write made before the watch is back may go unseen.
  // A count of 0 asks for one message, a count of 1 for two.
  const change = (count: number) => {
    writeFileSync(join(home, 'new.txt'), String(count));
    const told = editor.heard.filter(([channel]) => channel === 'watcher:files-changed');
    expect(told.length).toBeGreaterThan(count);
  };
  // The first word stands for all that happened meanwhile.
  await vi.waitFor(() => change(0));
  await vi.waitFor(() => change(1), { timeout: 5_000, interval: 300 });
  // A fallback would have called this function, so the restart was bridged by waiting alone.
  expect(startInApp).not.toHaveBeenCalled();
});

test('a page sees what runs in the service, and stops it', async () => {
  const terminals = [{ sessionId: 'tab', pinned: true }];
  expect(await ask('daemon:pinTerminal', 'tab', true)).toEqual({ success: true });
  expect(await ask('daemon:pinTerminal', 'nobody', true)).toEqual({ success: false });
  expect(await ask('daemon:inventory')).toMatchObject({ ok: true, terminals, watchers: [] });
  const { port } = service;
  expect(await ask('daemon:status')).toMatchObject({ ok: true, port, terminals: 1, stale: null });
  // The status goes to a page, which must not learn the token that opens the service.
  expect(JSON.stringify(await ask('daemon:status'))).not.toContain(service.token);
  expect(await ask('daemon:stop')).toEqual({ success: true });
  // Read without waiting: the stop answers only after the process has exited. The code would be
  // null if a signal had ended it.
  expect(service.process.exitCode).toBe(0);
  expect(await ask('daemon:status')).toMatchObject({ ok: false });
  // With the service gone, the inventory still resolves, with empty lists instead of an error.
  expect(await ask('daemon:inventory')).toMatchObject({
    ok: false,
    status: { ok: false },
    agents: [],
  });
});
