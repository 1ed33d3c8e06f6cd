/*
 * Runs the manager against real service processes, each test in a temporary home of its own. Two
 * managers with different versions on the same home play an app before and after an update. The
 * tests follow a service through start, replacement, being kept because of its work, and failure
 * to start, and check that strangers get neither token nor signal. The table at the end checks on
 * command lines alone which processes count as our service.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingHttpHeaders } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, relative } from 'node:path';
import {
  removeHome,
  serviceEntry,
  serviceEnv,
  temporaryHome,
} from '@brenvik/agent-server/test/runningService';
import { WireClient } from '@brenvik/agent-server/test/wireClient';
import { expect, onTestFinished, test } from 'vitest';
import { createDaemonManager } from './daemonManager';
import { runsOurService } from './serviceProcess';

/** A manager as the app of that version has it, with the system's own means to start and look at processes. */
function managerFor(home: string, appVersion: string, entry = serviceEntry) {
  // As a developer may type it; the service starts in another folder.
  const env = { ...serviceEnv(home), BRENVIK_STATE_DIR: relative('', join(home, 'state')) };
  const manager = createDaemonManager({
    platform: process.platform,
    env,
    home,
    stateDir: join(home, 'state'),
    execPath: process.execPath,
    entry,
    appVersion,
    run: async () => '',
  });
  // Vitest runs these callbacks in reverse order. A home is made before its managers, so the
  // services are stopped before their folder is removed.
  onTestFinished(async () => void (await manager.stopIfRunning()));
  return manager;
}
function ownHome(): string {
  const home = temporaryHome();
  onTestFinished(() => removeHome(home));
  return home;
}
/**
 * Both are null while a process runs. One that was ended by a signal has no exit code, so checking
 * that alone would take it for alive.
 */
const isAlive = ({ exitCode, signalCode }: ChildProcess) =>
  exitCode === null && signalCode === null;

test('the app starts the service once, and an idle one of another version gives way', async () => {
  const home = ownHome();
  const [older, newer] = [managerFor(home, '1.0.0'), managerFor(home, '1.1.0')];
  // Two calls at the same time share one start, so they do not race to spawn two services.
  await Promise.all([older.start(), older.start()]);
  const first = await older.health();
  await newer.start();
  const second = await newer.health();

  expect([first?.version, second?.version]).toEqual(['1.0.0', '1.1.0']);
  // The service has no work, so idle() is true and the newer manager replaces the process instead
  // of keeping it as stale.
  expect(second?.pid).not.toBe(first?.pid);
  expect(newer.staleDaemon()).toBeNull();
  await newer.stopIfRunning();
  expect(await newer.isRunning()).toBe(false);
});

test('a service with a terminal in it is left running, and the app knows that it is an older one', async () => {
  const home = ownHome();
  const [older, newer] = [managerFor(home, '1.0.0'), managerFor(home, '1.1.0')];
  await older.start();
  const service = { port: older.getPort(), token: older.getToken() };
  const window = await WireClient.window(service);
  // The open terminal makes the sum in idle() greater than zero, which is what keeps the newer
  // manager from stopping the service.
  await window.ask('terminal:create', 'tab', home, 80, 24);
  const running = await older.health();
  await newer.start();

  // The same pid and version show that the service was neither replaced nor restarted.
  expect(await newer.health()).toEqual(running);
  expect(newer.staleDaemon()).toEqual({ running: '1.0.0', app: '1.1.0' });
  window.close();
});

test('the app knows at once that a service cannot start, and not to wait for it', async () => {
  const home = ownHome();
  const broken = join(home, 'broken.js');
  // Exit code 1 counts as a bad end, so the wait for each attempt stops early. The missing script
  // is not even spawned, because start checks that the entry exists.
  writeFileSync(broken, 'process.exit(1)');
  const asked = performance.now();
  for (const entry of [broken, join(home, 'missing.js')]) {
    expect(await managerFor(home, '1.0.0', entry).start()).toBe(false);
  }
  // Waiting out the 5 seconds of all three attempts would take about 15 seconds, so this limit
  // shows that the manager gave up early.
  expect(performance.now() - asked).toBeLessThan(5_000);
});

test('a stranger on the port gets no token, and a stranger with the old process id no signal', async () => {
  const home = ownHome();
  const stranger = spawn('sleep', ['60']);
  onTestFinished(() => void stranger.kill());
  const heard: IncomingHttpHeaders[] = [];
  const server = createServer((request, response) => {
    heard.push(request.headers);
    // The server claims the pid that is also in the pid file, so comparing the numbers is not
    // enough. Only the look at the process itself reveals that it is not our service.
    response.end(JSON.stringify({ pid: stranger.pid, version: '1.0.0' }));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  mkdirSync(join(home, 'state'));
  const left = { token: 'secret', port: (server.address() as AddressInfo).port, pid: stranger.pid };
  // The keys become the file names `daemon.token`, `daemon.port` and `daemon.pid`, as a service
  // that ended earlier would have left them.
  for (const [name, text] of Object.entries(left)) {
    writeFileSync(join(home, 'state', `daemon.${name}`), String(text));
  }
  const manager = managerFor(home, '1.0.0');

  await expect(manager.fetch('/info')).rejects.toThrow('not running');
  await manager.restart();
  expect(isAlive(stranger)).toBe(true);
  // The stranger was asked for its health, which needs no token. Without this check, the next one
  // would also pass if no request had arrived at all.
  expect(heard.length).toBeGreaterThan(1);
  expect(heard.filter(({ authorization }) => authorization)).toEqual([]);
  // Our own service has come up beside it.
  expect((await manager.health())?.pid).toBe(
    Number(readFileSync(join(home, 'state/daemon.pid'), 'utf8')),
  );
});

const node = '/usr/bin/node';
const entry = '/app/agent-server/dist/index.js';
const exe = 'C:\\Apps\\Brenvik\\Brenvik.exe';
// With the app's own runtime, the script may lie in any folder as long as its path ends in
// `agent-server/dist/index.js`. With another Node, it must be exactly the app's own entry. On
// Windows, upper and lower case make no difference, and an empty command line is not ours.
test.each([
  ['linux', node, `${node} /opt/x/agent-server/dist/index.js`, true],
  ['linux', node, `${node} /opt/x/agent-server/dist/index.js --flag`, true],
  ['linux', node, `${node} /opt/x/agent-server/dist/index.jsx`, false],
  ['linux', node, `${node} /opt/x/other/dist/index.js`, false],
  ['linux', node, `/opt/node-22/bin/node ${entry}`, true],
  ['linux', node, '/opt/node-22/bin/node /opt/x/agent-server/dist/index.js', false],
  ['linux', node, `/usr/bin/vim ${entry}`, false],
  [
    'darwin',
    node,
    '/Applications/Brenvik.app/Contents/MacOS/x /p/agent-server/dist/index.js',
    true,
  ],
  ['win32', exe, `"${exe}" "c:\\apps\\Agent-Server\\dist\\index.js"`, true],
  ['win32', exe, `"C:\\Other\\Brenvik\\x.exe" "c:\\apps\\agent-server\\dist\\index.js"`, false],
  ['win32', exe, '', false],
] as const)(
  'on %s the app of %s takes "%s" for its service: %s',
  (platform, execPath, line, isOurs) =>
    expect(runsOurService(line, { platform, execPath, entry })).toBe(isOurs),
);
