/*
 * Restarts a real service through the upgrade code, then checks the rule for a busy terminal by
 * itself. Two managers with different app versions share one state directory, so the second finds
 * the service of the first and sees it as stale. The terminal opened early in the long test must
 * still be listed after the restart.
 */
import {
  removeHome,
  serviceEntry,
  serviceEnv,
  temporaryHome,
} from '@brenvik/agent-server/test/runningService';
import { WireClient } from '@brenvik/agent-server/test/wireClient';
import { expect, onTestFinished, test } from 'vitest';

// The modules of the app find the state directory when they are loaded.
const home = temporaryHome();
// Must run before the app modules load. Their imports are dynamic because static ones would be
// evaluated before this line.
Object.assign(process.env, serviceEnv(home));
const { createDaemonManager } = await import('./daemonManager');
const { createDaemonUpgrade, isTerminalBusy } = await import('./daemonUpgrade');
const { HostClient } = await import('./hostClient');

test('a restart moves the service to the new version and keeps its terminals', async () => {
  const managerOf = (appVersion: string) =>
    createDaemonManager({
      platform: process.platform,
      env: serviceEnv(home),
      home,
      stateDir: `${home}/state`,
      execPath: process.execPath,
      entry: serviceEntry,
      appVersion,
      run: async () => '',
    });
  await managerOf('1.0.0').start();
  const manager = managerOf('2.0.0');
  const client = new HostClient(manager);
  onTestFinished(async () => {
    client.stop();
    await manager.stopIfRunning();
    removeHome(home);
  });
  const upgrade = createDaemonUpgrade({ client, manager, hostRunsInBackground: () => true });
  const address = () => ({ port: manager.getPort(), token: manager.getToken() });
  const window = await WireClient.window(address());
  await window.ask('terminal:create', 'tab', home, 80, 24);
  await manager.start();
  expect(manager.staleDaemon()).toEqual({ running: '1.0.0', app: '2.0.0' });
  // The client has not started, so the call that prepares the restart throws before the service is
  // touched. The flag is cleared again, which lets the later restart through.
  expect(await upgrade.restartKeepingTerminals()).toMatchObject({ success: false });
  client.start();
  await client.waitForConnect();
  expect(await upgrade.daemonWork()).toEqual({ terminals: [{ id: 'tab' }], agents: 0, company: 0 });

  // The first call sets its flag before it awaits anything, so the second one is refused at once.
  const [first, second] = await Promise.all([
    upgrade.restartKeepingTerminals(),
    upgrade.restartKeepingTerminals(),
  ]);
  expect(first).toEqual({ success: true });
  expect(second).toMatchObject({ error: 'The background service is already restarting.' });
  expect(await manager.health()).toMatchObject({ version: '2.0.0' });
  expect(manager.staleDaemon()).toBeNull();
  const later = await WireClient.window(address());
  expect(await later.ask('terminal:list')).toMatchObject({ result: [{ id: 'tab' }] });

  await manager.stopIfRunning();
  // With no service running, the preparing call is skipped; the client only has to connect again.
  expect(await upgrade.restartKeepingTerminals()).toEqual({ success: true });
});

const minute = 60_000;
// At minute ten, the two quiet minutes begin at minute eight: output at 7 is old enough, output at
// 9 is not. A missing fact counts as busy.
test.each([
  [{ hasShellChildren: false, lastActivityAt: 7 * minute }, false],
  [{ hasShellChildren: false, lastActivityAt: 9 * minute }, true],
  [{ hasShellChildren: true, lastActivityAt: 1 * minute }, true],
  [{ lastActivityAt: 1 * minute }, true],
  [{ hasShellChildren: false }, true],
])(
  'ten minutes on, a terminal that says %o keeps the service from restarting: %s',
  (told, isBusy) => expect(isTerminalBusy({ sessionId: 'tab', ...told }, 10 * minute)).toBe(isBusy),
);
