/*
 * Runs the state services in a test host and calls them as clients would, by channel name. The
 * tests compare the answers, the files in the state folder and the events collected in `heard`,
 * where `target` names the client an event was sent to. A `stateDir` passed in lets a test prepare
 * a broken file, or start a second host on what the first has stored.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { WorkspacePlace } from '@brenvik/shared-types';
import { loadSecrets, updateSecrets, updateSettings } from '@brenvik/state';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test, vi } from 'vitest';
import { startTestHost } from '../test/testHost';

test('every client hears of a settings change, whoever made it', async () => {
  const { invoke, heard, stateDir } = startTestHost();
  const told = () => heard.filter(({ channel }) => channel === 'settings:changed');

  // Only `usageDisplay` is a key of PREFERENCES, so the other two are dropped before anything is
  // stored.
  const patch = { usageDisplay: 'remaining', colorTheme: 'plum', made: 'up' } as const;
  const answer = await invoke('settings:updatePreferences', patch);
  expect(answer).toMatchObject({ success: true, settings: { usageDisplay: 'remaining' } });
  // The theme goes another way, and nobody knows the third key.
  expect(await invoke('settings:getSettings')).toMatchObject({ colorTheme: 'midnight' });
  expect(await invoke('settings:getSettings')).not.toHaveProperty('made');
  // The change is announced before the call returns, so this needs no polling. The file watcher
  // fires later, finds the same text and stays silent, which is why the next count is 2.
  expect(told()).toHaveLength(1);

  // This goes past the router, so only the watcher can notice it, after its settling time.
  updateSettings((settings) => ({ ...settings, colorTheme: 'ember' }), stateDir); // another process
  await expect.poll(told).toHaveLength(2);

  const file = await invoke('settings:getPath');
  writeFileSync(file, readFileSync(file, 'utf8').replace('ember', 'moss')); // a person
  // Only the last event counts here, however many a write by hand may cause.
  await expect.poll(() => told().at(-1)?.args).toMatchObject([{ colorTheme: 'moss' }]);
});

test('pages change single keys of the user and never see or lose those of the account', async () => {
  const { invoke, stateDir } = startTestHost();
  updateSecrets((secrets) => ({ ...secrets, authToken: 'token', jiraSite: 'site' }), stateDir);

  await invoke('secrets:save', {
    geminiApiKey: 'key',
    jiraSite: '',
    authToken: 'stolen',
  } as object);

  // A key that was never stored loads as an empty string, just like one that was cleared.
  expect(await invoke('secrets:load')).toEqual({
    geminiApiKey: 'key',
    jiraSite: '',
    jiraEmail: '',
    jiraApiToken: '',
  });
  expect(loadSecrets(stateDir).authToken).toBe('token');
  // Saving an empty string takes the key out of the file instead of storing it empty.
  expect(readFileSync(join(stateDir, 'secrets.json'), 'utf8')).not.toContain('jiraSite');
});

test('the shared place is told to the other clients, and the next start still knows it', async () => {
  const first = startTestHost();
  first.clients.attach('window:1', 'window', ['ui']);
  first.clients.attach('phone', 'phone', ['ui']);
  const place: WorkspacePlace = { openProjectPaths: ['/a'], activeProjectPath: '/a', by: 'web' };

  await first.as('phone')('place:set', place);
  // The first host is gone before the second starts, so the place can only come from the folder.
  first.stop();

  expect(first.heard.filter(({ channel }) => channel === 'place:changed')).toEqual([
    { channel: 'place:changed', args: [place], target: 'window:1' },
  ]);
  const second = startTestHost({ stateDir: first.stateDir });
  expect(await second.invoke('place:get')).toEqual(place);
});

test('two windows that change the project list at the same time both keep what they changed', async () => {
  const host = startTestHost();
  host.clients.attach('window:1', 'window', ['ui']);
  host.clients.attach('window:2', 'window', ['ui']);
  const [garden, pond] = ['garden', 'pond'].map((name) => ({ path: `/${name}`, name }));

  await host.as('window:1')('state:changeProjects', { add: [garden!], activePath: '/garden' });
  // This window sends only its own addition and no active path; the garden and the active path
  // must come from what is stored.
  const answer = await host.as('window:2')('state:changeProjects', { add: [pond!] });

  expect(answer).toEqual({ projects: [garden, pond], activePath: '/garden' });
  // The second window has the list as its answer, so the event goes to the first one alone.
  expect(host.heard.at(-1)).toEqual({
    channel: 'state:projectsChanged',
    args: [answer],
    target: 'window:1',
  });
});

test('chats saved by one window are announced to the others, without the refused ones', async () => {
  const { invoke, clients, heard } = startTestHost();
  clients.attach('window:1', 'window', ['ui']);
  clients.attach('window:2', 'window', ['ui']);
  const good = { id: 'a', messages: [] } as never;

  // The chat "b" has no messages and is refused. It must be missing from the event, while "a" and
  // the removed "c" are told.
  await invoke('chat:saveSessions', '/p', { upsert: [good, { id: 'b' } as never], remove: ['c'] });

  const change = { projectPath: '/p', upserted: ['a'], removed: ['c'] };
  expect(heard.filter(({ channel }) => channel === 'chat:sessionsChanged')).toEqual([
    { channel: 'chat:sessionsChanged', args: [change], target: 'window:2' },
  ]);
});

test('what could not be read is told once a window is there to show it', async () => {
  const notify = vi.fn(async () => {});
  const stateDir = temporaryFolder();
  // A lone brace is not valid JSON, so loading the secrets gives a notice.
  writeFileSync(join(stateDir, 'secrets.json'), '{');
  const { invoke, clients } = startTestHost({ stateDir, desktop: { notify } });
  await invoke('secrets:load');
  // No desktop client is attached yet, so the notice has to wait.
  expect(notify).not.toHaveBeenCalled();

  clients.attach('window:1', 'window', ['ui', 'desktop']);

  const body = expect.stringContaining('"secrets.json" cannot be read');
  expect(notify).toHaveBeenCalledExactlyOnceWith({ title: 'Brenvik', body });
});
