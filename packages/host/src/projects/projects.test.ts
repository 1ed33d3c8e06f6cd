/*
 * Checks through a test host that projects keep their id and state while their folders move on a
 * real disk, and that clones land in folders of their own. The tests rename real temporary
 * folders, because a project is recognised by its folder and not by its path alone.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { saveChatSessions, saveProjectState } from '@brenvik/state';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test, vi } from 'vitest';
import { startTestHost } from '../test/testHost';

test('a project keeps its id, its state, its chats and their context when its folder is renamed', async () => {
  const { invoke, stateDir } = startTestHost();
  const parent = temporaryFolder();
  // The space, the quotes and the umlaut go through the queries that move the records, where a
  // path pasted into the SQL text would break.
  const [old, now] = [join(parent, 'old'), join(parent, 'new "näme"')];
  mkdirSync(old);
  const id = await invoke('projects:resolve', old);
  saveProjectState(old, { currentView: 'files' }, stateDir);
  // All three pins claim to be valid, so the end of the test shows that loading works this out
  // anew.
  const pins = ['here.md', 'gone.md', '../outside.md'].map((path) => ({ path, isValid: true }));
  await invoke('state:saveProjectContext', old, { instructions: 'Be brief.', pins });
  // The file outside exists on purpose: its pin must fail for where it lies, not for being
  // missing.
  for (const name of ['old/here.md', 'outside.md']) writeFileSync(join(parent, name), '');
  // These chats work in other folders, whose paths must survive the move unchanged. Only the chat
  // `own` has the project's path and must follow it.
  const chats = ['a', 'b'].map((name) => ({ id: name, messages: [], worktreePath: `/${name}` }));
  const own = { id: 'own', messages: [], worktreePath: old };
  saveChatSessions(old, { upsert: [own, ...chats] as never }, stateDir);

  renameSync(old, now);

  // Asked before anything opens the new path, so the host has to find the renamed folder by
  // itself.
  expect(await invoke('projects:pathFor', id)).toBe(now);
  expect(await invoke('projects:resolve', now)).toBe(id);
  expect(await invoke('state:loadProject', now)).toMatchObject({
    currentView: 'files',
    chats: [{ worktreePath: now }, { worktreePath: '/a' }, { worktreePath: '/b' }],
  });
  expect(await invoke('state:loadProject', old)).toBeNull();
  expect(await invoke('state:loadProjectContext', now)).toMatchObject({
    instructions: 'Be brief.',
    pins: [{ isValid: true }, { isValid: false }, { isValid: false }],
  });
});

test('a project that was moved elsewhere is known again as soon as it is opened there', async () => {
  const { invoke } = startTestHost();
  const folder = temporaryFolder();
  mkdirSync(join(folder, 'a/project'), { recursive: true });
  mkdirSync(join(folder, 'far/away'), { recursive: true });
  const id = await invoke('projects:resolve', join(folder, 'a/project'));
  renameSync(join(folder, 'a/project'), join(folder, 'far/away/project'));

  // The search covers only the folders that hold known projects. That is `a` here, and not
  // `far/away`.
  expect(await invoke('projects:pathFor', id)).toBeNull();
  expect(await invoke('projects:resolve', join(folder, 'far/away/project'))).toBe(id);
  expect(await invoke('projects:list')).toEqual([
    { id, name: 'project', path: join(folder, 'far/away/project') },
  ]);
  await expect(invoke('projects:resolve', join(folder, 'none'))).rejects.toThrow('no folder');
});

test('a clone gets a folder of its own, and nothing but an address is cloned', async () => {
  const { invoke } = startTestHost();
  const home = temporaryFolder();
  // Clones go to `Projects` under the home folder, so this keeps them within the temporary one.
  vi.stubEnv('HOME', home);
  const source = join(home, 'garden.git');
  const git = (...args: string[]) => execFileSync('git', ['-C', source, ...args]);
  mkdirSync(source);
  writeFileSync(join(source, 'a.txt'), 'a');
  git('init', '-q');
  git('add', '.');
  git('-c', 'user.name=a', '-c', 'user.email=a@b', 'commit', '-qm', 'First');

  // The spaces around the address must neither stop the clone nor end up in the folder's name.
  const first = await invoke('projects:clone', { url: ` ${source} ` });
  const second = await invoke('projects:clone', { url: source });

  expect(first).toMatchObject({ success: true, path: join(home, 'Projects/garden') });
  expect(second).toMatchObject({ success: true, path: join(home, 'Projects/garden-2') });
  // Git could take the first for a command to run and the second for an option; the third is a
  // plain path where nothing lies. Each must come back as a failure answer instead of a rejection.
  for (const url of ['ext::sh -c "touch /tmp/x"', '--upload-pack=touch /tmp/x', `${source}-gone`]) {
    expect(await invoke('projects:clone', { url })).toMatchObject({ success: false });
  }
  vi.unstubAllEnvs();
});
