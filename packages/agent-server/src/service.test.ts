/*
 * Runs the service as a process of its own on a temporary home and talks to it over its sockets as
 * a window, a control client, a device or a guest. Each test starts its own service and can start
 * a successor on the same home, to see what survives a stop or a kill. The checks use answers,
 * events and what the terminals printed. They wait for a condition wherever timing is uncertain.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import {
  endService,
  type RunningService,
  removeHome,
  runService,
  temporaryHome,
} from './test/runningService';
import { WireClient } from './test/wireClient';

/** A service that ends with its test, and a function that starts the next one. */
async function ownService() {
  const home = temporaryHome();
  const started: RunningService[] = [];
  // Services from later calls of start are ended as well. The home is removed last because the
  // services keep their state in it.
  onTestFinished(async () => {
    for (const service of started) await endService(service);
    removeHome(home);
  });
  const start = async () => {
    // The same home is used each time, so the next service finds what the previous one has left.
    const service = await runService(home);
    started.push(service);
    return service;
  };
  return { home, start, service: await start() };
}

/** Runs a command and waits for output that only its run can print. */
async function run(window: WireClient, terminal: string, command: string, expected: string) {
  // The first output shows that the shell is there before anything is typed. The carriage return
  // acts as the Enter key.
  await window.until(() => window.printed(terminal).length > 0);
  expect(await window.ask('terminal:write', terminal, `${command}\r`)).toMatchObject({
    result: true,
  });
  // The terminal also echoes the typed command, so the expected text must not occur in it. With
  // "echo $((6*7))", 42 appears only after the shell has calculated it.
  await window.until(() => window.printed(terminal).includes(expected));
}

test('a terminal goes on without its window, and the next window sees what it showed', async () => {
  const { home, service } = await ownService();
  const first = await WireClient.window(service);
  const created = await first.ask('terminal:create', 'tab', home, 90, 30);
  expect(created).toEqual({
    id: 'w1',
    type: 'response',
    result: { success: true, cols: 90, rows: 30 },
  });
  // COUNT exists only in the memory of this shell, with the value 43.
  await run(first, 'tab', 'echo $((6*7)); COUNT=$((40+3))', '42');
  first.close();

  const second = await WireClient.window(service);
  // The second window asks for 10 by 10 but gets 90 by 30, which shows that it joined the running
  // terminal instead of creating one.
  expect(await second.ask('terminal:create', 'tab', home, 10, 10)).toMatchObject({
    result: { cols: 90, rows: 30 },
  });
  await second.until(() => second.printed('tab').includes('42'));
  // A new shell would have no COUNT and would print "again" without a number.
  await run(second, 'tab', 'echo "again $COUNT"', 'again 43');
});

test('after a kill -9 the next service brings the terminals back, with new shells', async () => {
  const { home, start, service } = await ownService();
  const window = await WireClient.window(service);
  await window.ask('terminal:create', 'tab', home, 80, 24);
  await run(window, 'tab', 'echo $((6*7))', '42');
  const folder = join(service.stateDir, 'terminals');
  const files = () => readdirSync(folder).filter((name) => name.endsWith('.json'));
  const saved = () => files().map((name) => readFileSync(join(folder, name), 'utf8'));
  // A SIGKILL leaves no time to save, so the test waits until the output is on disk. The file is
  // JSON, so the line end appears in it as the escaped characters, not as real control characters.
  await expect.poll(saved, { timeout: 20_000 }).toEqual([expect.stringContaining('42\\r\\n')]);
  await endService(service, 'SIGKILL');

  const next = await start();
  // A token is valid for one run of the service only.
  expect(next.token).not.toBe(service.token);
  const later = await WireClient.window(next);
  // The terminal is listed before any window has asked for it, so it was restored from the stored
  // files.
  expect(await later.ask('terminal:list')).toMatchObject({ result: [{ id: 'tab', cwd: home }] });
  await later.ask('terminal:create', 'tab', home, 80, 24);
  // The old output has to come before the notice about the new shell. The pattern between them
  // also matches line breaks.
  await later.until(() =>
    /42[\s\S]*this is a new shell, in the same folder/.test(later.printed('tab')),
  );
  // 49 was not printed before the kill, so it proves that the new shell accepts input.
  await run(later, 'tab', 'echo $((7*7))', '49');
});

test('an upgrade hands the terminals over: prepare, stop in order, start', async () => {
  const { home, start, service } = await ownService();
  const window = await WireClient.window(service);
  await window.ask('terminal:create', 'tab', home, 80, 24);
  await run(window, 'tab', 'echo $((6*7))', '42');
  const control = await WireClient.control(service);
  // This has to come before the stop, as it tells the host that its terminals will be handed over.
  expect(await control.ask('desktopHost.prepareRestart')).toMatchObject({ ok: true });
  await endService(service);

  expect(service.process.exitCode).toBe(0);
  // The window must not hear of an exit, because its terminals go on in the next service.
  expect(window.events.filter(({ channel }) => channel.startsWith('terminal:exit'))).toEqual([]);
  const later = await WireClient.window(await start());
  await later.ask('terminal:create', 'tab', home, 80, 24);
  await later.until(() => later.printed('tab').includes('42'));
});

test('a client that stops reading slows nobody for long and costs little memory', async () => {
  const { home, service } = await ownService();
  const window = await WireClient.window(service);
  await window.ask('terminal:create', 'flood', home, 80, 24);
  await window.ask('terminal:create', 'calm', home, 80, 24);
  const stuck = await WireClient.window(service);
  // The answer proves that the connection works before its reading is paused.
  await stuck.ask('terminal:list');
  stuck.socket.pause();
  // Fourteen times seven letters and a line break make 99 bytes a line, so 100 million bytes are
  // about a million lines. The 42 marks the end of the flood.
  const flood = `yes ${'brenvik'.repeat(14)} | head -c 100000000; echo $((6*7))`;
  // In the echoed command a pipe follows the word, so only real output has it right before a line
  // end.
  await run(window, 'flood', flood, 'brenvik\r\n');
  // VmRSS is given in kB, so the limit of 300,000 below is about 300 MB. The proc folder ties this
  // test to Linux.
  const memory = () =>
    Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${service.pid}/status`, 'utf8'))?.[1]);
  let [most, slowest] = [0, 0];
  // Only the last 400 characters are searched, which keeps each round cheap although the output
  // keeps growing.
  while (!window.printed('flood').slice(-400).includes('42')) {
    // Each round types one character into the calm terminal and measures how long its echo takes
    // while the flood runs.
    const [before, asked] = [window.printedLength('calm'), performance.now()];
    await window.ask('terminal:write', 'calm', 'x');
    await window.until(() => window.printedLength('calm') > before);
    slowest = Math.max(slowest, performance.now() - asked);
    most = Math.max(most, memory());
    await wait(20);
  }
  expect(slowest).toBeLessThan(1_500);
  expect(most).toBeLessThan(300_000);
}, 60_000);

test('the host asks a window for what only the desktop can do, and does without it when none is open', async () => {
  const { home, service } = await ownService();
  const window = await WireClient.window(service);
  // The empty list leaves this client without capabilities, so the host never picks it for a
  // desktop request.
  const companion = await WireClient.window(service, []);
  const files = ['one', 'two'].map((name) => join(home, name));
  for (const file of files) writeFileSync(file, 'text');
  // Not awaited here, because the deletion cannot finish before the window has answered the
  // request below.
  const deleted = window.ask('fs:delete', files[0]);
  const request = await window.until(() =>
    window.events.find(({ channel }) => channel === 'desktopHost:service'),
  );
  const { id, name, args } = request.args[0] as Record<string, unknown>;
  expect([name, args]).toEqual(['trashItem', [files[0]]]);
  // An answer from another client is ignored.
  await companion.ask('desktopHost:serviceResult', id, { value: false });
  await window.ask('desktopHost:serviceResult', id, { value: true });
  expect(await deleted).toMatchObject({ result: { success: true } });
  // The window reports that it has moved the file to the trash, so the host must not delete it.
  expect(existsSync(String(files[0]))).toBe(true);

  window.close();
  // With no suitable window the request for the trash fails at once, and the host deletes the file
  // itself.
  expect(await companion.ask('fs:delete', files[1])).toMatchObject({ result: { success: true } });
  expect(existsSync(String(files[1]))).toBe(false);
  expect(companion.events.map(({ channel }) => channel)).not.toContain('desktopHost:service');
});

test('a paired device can use the channels for its owner, and a guest neither asks nor hears anything', async () => {
  const { home, service } = await ownService();
  const window = await WireClient.window(service);
  // Both clients claim the same capabilities, so any difference in what they may do comes from
  // their paths.
  const claimed = ['ui', 'desktop'];
  const device = await WireClient.greeted(service, '/device?session=phone', claimed);
  const guest = await WireClient.greeted(service, '/guest?session=phone', claimed);
  const asked: [channel: string, ...args: unknown[]][] = [
    ['place:get'],
    ['state:load'],
    ['state:save', { sidebarWidth: 300 }],
    ['fs:createFile', join(home, 'new.md'), 'text'],
    ['secrets:load'],
    ['desktopHost:channels'],
  ];
  // Gives the channels that were answered without an error, in the order of the list above.
  const allowed = async (client: WireClient) => {
    const answers = await Promise.all(asked.map((request) => client.ask(...request)));
    return asked.flatMap(([channel], index) => (answers[index]?.error ? [] : [channel]));
  };

  expect(await allowed(window)).toEqual(asked.map(([channel]) => channel));
  // The secrets and the desktop channels stay with the window, even for the owner's device.
  expect(await allowed(device)).toEqual(['place:get', 'state:load', 'state:save', 'fs:createFile']);
  expect(await allowed(guest)).toEqual([]);

  await window.ask('terminal:create', 'tab', home, 80, 24);
  for (const client of [device, guest]) await client.ask('terminal:create', 'tab', home);
  await run(window, 'tab', 'echo $((6*7))', '42');
  await window.ask('settings:updatePreferences', { zoomLevel: 1 });
  await window.ask('place:set', { openProjectPaths: [], activeProjectPath: null, by: 'desktop' });
  await device.until(() => device.events.some(({ channel }) => channel === 'place:changed'));
  // Events come before the answer to a later request.
  await guest.ask('place:get');
  const heard = (client: WireClient) => [
    client.printed('tab').includes('42'),
    client.events.some(({ channel }) => channel === 'settings:changed'),
  ];
  // The device heard the terminal and the settings. The guest heard neither, and received no other
  // event.
  expect([heard(device), heard(guest), guest.events]).toEqual([[true, true], [false, false], []]);
  // A device that claims to have a trash is not asked for it.
  window.close();
  await device.until(() => device.events.some(({ channel }) => channel === 'clients:changed'));
  expect(await device.ask('fs:delete', join(home, 'new.md'))).toMatchObject({
    result: { success: true },
  });
});

test('when the app has quit, idle terminals and watches are dropped, and what is pinned stays', async () => {
  const { home, service } = await ownService();
  const window = await WireClient.window(service);
  for (const id of ['idle', 'pinned', 'busy']) {
    await window.ask('terminal:create', id, home, 80, 24);
    await run(window, id, 'echo $((6*7))', '42');
  }
  // The sleep goes on in the background after the prompt returns, so this terminal has a running
  // child. Seeing 49 means that the sleep was started.
  await run(window, 'busy', 'sleep 60 & echo $((7*7))', '49');
  const control = await WireClient.control(service);
  await control.ask('term.pin', 'pinned', true);
  await control.ask('watcher.start', { projectPath: home, ignoredPatterns: [] });
  expect(await control.ask('watcher.list')).toMatchObject({ result: [{ projectPath: home }] });
  // The event proves that the watch really works before it is dropped.
  writeFileSync(join(home, 'new file'), '');
  await control.until(() =>
    control.events.find((event) => JSON.stringify(event).includes('new file')),
  );
  // Asked twice on purpose: the summary at the end must still count one terminal and one watcher.
  await control.ask('cleanup.onQuit');
  await control.ask('cleanup.onQuit');
  window.close();
  control.close();

  const headers = { Authorization: `Bearer ${service.token}` };
  const info = async () =>
    (await fetch(`http://127.0.0.1:${service.port}/info`, { headers })).json();
  // The cleanup follows the closing of the connections at its own pace, hence the polling. Three
  // terminals less the idle one make two.
  await expect.poll(info).toMatchObject({ terminals: 2 });
  const next = await WireClient.control(service);
  const { result } = await next.ask('term.list');
  expect((result as { sessionId: string }[]).map(({ sessionId }) => sessionId)).toEqual([
    'pinned',
    'busy',
  ]);
  expect(await next.ask('cleanup.lastSummary')).toMatchObject({
    result: { terminals: 1, agents: 0, watchers: 1 },
  });
});
