import { existsSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { serviceEntry } from '@brenvik/agent-server/test/runningService';
import { startAccountService } from '@brenvik/local-services/account/accountService';
import { startGateway } from '@brenvik/local-services/gateway/gateway';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startDesktop } from '../test/testDesktop';

// The built app finds the service beside itself, and these sources are elsewhere.
vi.mock('../version', async (original) => {
  const { serviceEntry: entry } = await import('@brenvik/agent-server/test/runningService');
  return { ...(await original<object>()), serviceEntry: entry, serviceVersion: () => 'tested' };
});

const ada = ['ada@example.com', 'a long harbour', 'register', 'Ada'] as const;
const eve = ['eve@example.com', 'a long harbour', 'register', 'Eve'] as const;
const OFF_WHILE_STARTING = {
  success: false,
  error: 'Remote control was turned off while it was starting.',
};

/** A server of one's own, with a gateway that can be away. */
async function startServers(untilTunnelsStart?: Promise<unknown>) {
  const folder = temporaryFolder();
  const account = await startAccountService({
    folder,
    async intercept({ path }) {
      if (path === '/hosts/self/key') await untilTunnelsStart;
      return undefined;
    },
  });
  onTestFinished(account.stop);
  const openGateway = async (port?: number) => {
    const gateway = await startGateway({ folder, accountUrl: account.address, port });
    onTestFinished(() => gateway.stop().catch(() => undefined));
    return gateway;
  };
  const gateway = await openGateway();
  return {
    gateway,
    reopenGateway: () => openGateway(Number(new URL(gateway.address).port)),
    apiUrl: account.address,
    env: { BRENVIK_GATEWAY_URL: gateway.address.replace('http', 'ws'), HOME: folder },
  };
}
type Servers = Awaited<ReturnType<typeof startServers>>;

/** The app with its background service. Both are real; only the window and the desktop are not. */
async function startApp(servers: Servers, stateDir = temporaryFolder()) {
  const desktop = await startDesktop({ stateDir, apiUrl: servers.apiUrl, env: servers.env });
  const { currentShell } = await import('../currentShell');
  Object.assign(currentShell().system, { stayAwake: () => () => undefined });
  const { registerRemoteChannels } = await import('./registerRemoteChannels');
  const { cleanupRemote } = await import('./remoteAccess');
  const { daemonManager } = await import('../daemon/daemonManager');
  const { hostClient } = await import('../daemon/hostClient');
  expect(existsSync(serviceEntry), 'Build first: node scripts/build.mjs').toBe(true);
  registerRemoteChannels(Promise.resolve());
  await daemonManager.start();
  hostClient.start();
  await hostClient.waitForConnect();
  const quit = () => {
    cleanupRemote();
    hostClient.stop();
  };
  onTestFinished(async () => {
    quit();
    await daemonManager.stopIfRunning();
  });
  const status = () => desktop.ask('remote:getStatus');
  return {
    ...desktop,
    ...{ quit, daemonManager, hostClient, status },
    tunnel: () => hostClient.invoke('tunnel.status') as Promise<{ status: string; url: string }>,
    isOn: (isOn: boolean) =>
      vi.waitFor(async () => {
        const { enabled, tunnelUrl } = await status();
        expect([enabled, tunnelUrl !== null]).toEqual([isOn, isOn]);
      }),
    isWanted: () => existsSync(join(stateDir, 'remote-wanted')),
  };
}

test('starts run one after the other, and a switch-off voids all that were asked for before it', async () => {
  const app = await startApp(await startServers());
  await app.ask('auth:loginWithEmail', ...ada);
  const [first, second] = await Promise.all([
    app.ask('remote:enable', { visibility: 'private' }),
    app.ask('remote:enable', { visibility: 'public' }),
  ]);
  expect([first, second]).toMatchObject([{ success: true }, { success: true }]);
  expect(await app.status()).toMatchObject({ enabled: true, visibility: 'public', problem: null });
  expect(await app.ask('remote:enable')).toMatchObject({ alreadyEnabled: true });
  await app.ask('remote:disable');

  const starting = [app.ask('remote:enable'), app.ask('remote:enable')];
  expect(await app.ask('remote:disable')).toEqual({ success: true });
  expect(await Promise.all(starting)).toEqual([OFF_WHILE_STARTING, OFF_WHILE_STARTING]);
  expect([(await app.tunnel()).status, app.isWanted()]).toEqual(['stopped', false]);
  expect(await app.ask('remote:disable')).toEqual({ success: true, alreadyDisabled: true });
});

test('another account never gets the remote access of the one before', async () => {
  let goOn: (value?: unknown) => void = () => undefined;
  const servers = await startServers(new Promise((resolve) => (goOn = resolve)));
  const app = await startApp(servers);
  await app.ask('auth:loginWithEmail', ...ada);
  const starting = app.ask('remote:enable');
  await vi.waitFor(async () => expect((await app.tunnel()).status).toBe('starting'));
  await app.ask('auth:loginWithEmail', ...eve);
  goOn();
  expect(await starting).toEqual(OFF_WHILE_STARTING);
  await vi.waitFor(async () => expect((await app.tunnel()).status).toBe('stopped'));

  await vi.waitFor(async () =>
    expect(await app.ask('remote:enable')).toMatchObject({ success: true }),
  );
  const { url } = await app.tunnel();
  await app.ask('auth:logout');
  await app.isOn(false);
  await vi.waitFor(async () => expect((await app.tunnel()).status).toBe('stopped'));
  expect([url.length > 0, app.isWanted()]).toEqual([true, false]);
});

test('the tunnel outlives the app, and the choice outlives the service; what was shared does not', async () => {
  const servers = await startServers();
  const before = await startApp(servers);
  await before.ask('auth:loginWithEmail', ...ada);
  await before.ask('remote:enable');
  await before.ask('remote:setVisibility', 'public');
  await before.ask('remote:setPortAccess', { mode: 'whitelist', allowedPorts: [5173] });
  const { url } = await before.tunnel();
  before.quit();

  const app = await startApp(servers, before.stateDir);
  await app.isOn(true);
  expect((await app.tunnel()).url).toBe(url);
  await vi.waitFor(async () =>
    expect(await app.status()).toMatchObject({
      visibility: 'private',
      portAccess: { allowedPorts: [] },
    }),
  );

  await app.daemonManager.stopIfRunning();
  await app.daemonManager.start();
  await app.isOn(true);
  await vi.waitFor(async () =>
    expect(await app.tunnel()).toMatchObject({ status: 'running', url }),
  );
});

test('remote access that was turned on for a preview is no choice to keep it', async () => {
  const servers = await startServers();
  const before = await startApp(servers);
  await before.ask('auth:loginWithEmail', ...ada);
  const portAccess = { mode: 'whitelist', allowedPorts: [5173] } as const;
  await before.ask('remote:enable', { visibility: 'public', portAccess });
  expect([(await before.status()).isForPreviews, before.isWanted()]).toEqual([true, false]);
  before.quit();
  const app = await startApp(servers, before.stateDir);
  await vi.waitFor(async () => expect((await app.tunnel()).status).toBe('stopped'));
});

test('a service that was away at the switch-off hears of it when it is back', async () => {
  const app = await startApp(await startServers());
  await app.ask('auth:loginWithEmail', ...ada);
  await app.ask('remote:enable');
  app.hostClient.stop();
  expect(await app.ask('remote:disable')).toEqual({ success: true });
  app.hostClient.start();
  await app.hostClient.waitForConnect();
  await vi.waitFor(async () => expect((await app.tunnel()).status).toBe('stopped'));
  expect(await app.status()).toMatchObject({ enabled: false });
});

test('a session that cannot be read stops remote access until it can', async () => {
  const servers = await startServers();
  const before = await startApp(servers);
  await before.ask('auth:loginWithEmail', ...ada);
  await before.ask('remote:enable');
  before.quit();
  const key = join(before.stateDir, 'account.key');
  renameSync(key, `${key}.away`);

  const app = await startApp(servers, before.stateDir);
  await vi.waitFor(async () => expect((await app.tunnel()).status).toBe('stopped'));
  expect([(await app.status()).enabled, app.isWanted()]).toEqual([false, true]);
  renameSync(`${key}.away`, key);
  const { forgetUnopenable } = await import('../account/authToken');
  forgetUnopenable();
  await app.ask('auth:refresh');
  await app.isOn(true);
});

test('a gateway that is away at first is tried again, and the reason is told until then', async () => {
  const servers = await startServers();
  const app = await startApp(servers);
  await app.ask('auth:loginWithEmail', ...ada);
  await servers.gateway.stop();
  expect(await app.ask('remote:enable')).toMatchObject({ success: true, tunnelUrl: null });
  expect(await app.status()).toMatchObject({
    enabled: true,
    problem: expect.stringContaining('cannot be reached'),
  });
  await servers.reopenGateway();
  await app.isOn(true);
  expect((await app.status()).problem).toBeNull();
});
