import { chmodSync, existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { startSecrets } from '../state/startSecrets';
import { startGitServer } from '../test/gitServer';
import { repository, twoClones } from '../test/repository';
import { startTestHost } from '../test/testHost';
import { startGit } from './startGit';

const TOKEN = 'tok=en "ü$HOME';

/** A remote that wants to know who asks, and a host that has not been told. */
async function guardedRemote() {
  const { remote } = twoClones();
  const folder = dirname(remote.path);
  const server = await startGitServer({ folder, username: 'robin', password: TOKEN });
  const host = startTestHost({ services: [startGit, startSecrets] });
  const questions = () =>
    host.heard.flatMap(({ channel, args }) =>
      channel === 'git:credentialRequired' ? [args[0]] : [],
    );
  return { ...host, ...server, url: `http://${server.host}/remote.git`, remote, questions };
}

test('clone, push, pull and fetch sign in with the stored token, which nobody else gets to see', async () => {
  const { invoke, host, url, remote, heard, stateDir, questions } = await guardedRemote();
  const path = join(temporaryFolder(), 'garden');
  expect(await invoke('git:clone', url, path)).toMatchObject({ errorCode: 'AUTH_FAILED' });
  expect(questions()).toEqual([]); // the dialog that clones asks by itself

  expect(await invoke('git:storeCredential', host, 'robin', TOKEN)).toEqual({ success: true });
  expect(await invoke('git:clone', url, path)).toEqual({ success: true, path });

  const { git, commit } = repository(path);
  const ownStore = join(temporaryFolder(), 'store');
  git('config', 'credential.helper', `store --file=${ownStore}`);
  const seen = join(temporaryFolder(), 'seen');
  const hook = join(path, '.git/hooks/pre-push');
  writeFileSync(hook, `#!/bin/sh\n{ env; ps -eww -o args; } > "${seen}"\n`);
  chmodSync(hook, 0o755);
  const hash = commit({ 'seeds.md': 'beans' });

  expect(await invoke('git:push', path)).toEqual({ success: true });
  expect(remote.git('rev-parse', 'main')).toBe(hash);
  expect(await invoke('git:pull', path)).toEqual({ success: true });
  expect(await invoke('git:fetch', path)).toEqual({ success: true });

  expect(readFileSync(seen, 'utf8')).toContain('push');
  const texts = [
    readFileSync(seen, 'utf8'),
    readFileSync(join(path, '.git/config'), 'utf8'),
    JSON.stringify([heard, await invoke('git:listCredentialHosts'), await invoke('secrets:load')]),
  ];
  expect(texts.filter((text) => text.includes('tok=en'))).toEqual([]);
  expect(existsSync(ownStore)).toBe(false);
  expect(statSync(join(stateDir, 'secrets.json')).mode & 0o777).toBe(0o600);
});

test('a login that is missing or refused is asked for, with the host that wants it', async () => {
  const { invoke, host, url, questions, stateDir } = await guardedRemote();
  const { path, git, commit } = repository();
  commit({ a: '' });
  git('remote', 'add', 'origin', url);

  await invoke('git:fetch', path);
  await invoke('git:storeCredential', host, 'robin', 'an old token');
  expect(await invoke('git:push', path)).toMatchObject({ errorCode: 'AUTH_FAILED' });
  expect(questions()).toEqual([
    { projectPath: path, host, operation: 'fetch' },
    { projectPath: path, host, operation: 'push' },
  ]);

  expect(await invoke('git:listCredentialHosts')).toEqual([host]);
  expect(await invoke('git:deleteCredential', host)).toEqual({ success: true });
  expect(await invoke('git:listCredentialHosts')).toEqual([]);
  const files = ['secrets.json', 'secrets.json.bak'].map((name) =>
    readFileSync(join(stateDir, name), 'utf8'),
  );
  expect(files.join()).not.toContain('an old token');
});

test('a stored token never travels where others can read it', async () => {
  const { invoke, host, logins, questions } = await guardedRemote();
  const { path, git } = repository();
  git('remote', 'add', 'origin', 'http://git.example.com/remote.git');
  git('config', 'http.proxy', `http://${host}`); // there is no such host, so its requests come here
  await invoke('git:storeCredential', 'git.example.com', 'robin', TOKEN);

  expect(await invoke('git:fetch', path)).toMatchObject({
    error: '"git.example.com" asks for a password over a connection that others can read.',
  });
  expect(logins.length).toBeGreaterThan(0);
  expect(logins.filter(Boolean)).toEqual([]);
  expect(questions()).toEqual([]);
});

test.each([
  ['git.example.com', 'robin', 'one\npath=two'],
  ['git.example.com', ' ', 'token'],
  ['git.example.com/team', 'robin', 'token'],
  ['robin@git.example.com', 'robin', 'token'],
  ['', 'robin', 'token'],
])('a login at "%s" as "%s" with %j is not taken', async (host, username, token) => {
  const { invoke } = startTestHost({ services: [startGit] });
  expect(await invoke('git:storeCredential', host, username, token)).toMatchObject({
    success: false,
  });
  expect(await invoke('git:listCredentialHosts')).toEqual([]);
});
