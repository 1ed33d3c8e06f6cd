import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { execPath } from 'node:process';
import { fileURLToPath } from 'node:url';
import type { ChatSessionRecord } from '@brenvik/shared-types';
import { expect, onTestFinished, test } from 'vitest';
import { loadChatSessions, saveChatSessions } from './chatSessions';
import { loadFullState, saveFullState } from './fullState';
import { loadGlobalState, updateGlobalState } from './globalState';
import { loadProjectState, saveProjectState } from './projectState';
import { loadSecrets, saveSecrets, updateSecrets } from './secrets';
import { DEFAULT_SETTINGS, loadSettings, updateSettings } from './settings';
import { onStateNotice } from './stateNotices';
import { temporaryFolder } from './test/temporaryFolder';

const WRITER = fileURLToPath(new URL('./test/stateWriter.ts', import.meta.url));

function writer(stateDir: string, name: string, rounds: number): ChildProcess {
  const args = ['--import', 'tsx', WRITER, stateDir, name, String(rounds)];
  const process = spawn(execPath, args, { stdio: 'inherit' });
  onTestFinished(() => void process.kill('SIGKILL'));
  return process;
}
const chat = (id: string, title = id): ChatSessionRecord => ({
  id,
  title,
  providerId: '',
  modelId: '',
  worktreePath: '/project',
  permissionMode: 'ask-before-change',
  messages: [],
  createdAt: 1,
  updatedAt: 1,
});

test('processes that write at the same time lose nothing, from the first start on', async () => {
  const stateDir = join(temporaryFolder(), 'new', 'state');
  const writers = ['one', 'two', 'three'].map((name) => writer(stateDir, name, 40));
  const codes = await Promise.all(writers.map(async (process) => (await once(process, 'exit'))[0]));

  expect(codes).toEqual([0, 0, 0]);
  expect(loadSettings(stateDir).zoomLevel).toBe(120);
  expect(loadGlobalState(stateDir)?.savedProjects).toHaveLength(120);
  expect(loadChatSessions('/project', stateDir)).toHaveLength(120);
});

test('a process killed in the middle of a write leaves whole records and no lock', async () => {
  const stateDir = temporaryFolder();
  for (let round = 0; round < 5; round += 1) {
    const process = writer(stateDir, `round-${round}`, 1_000_000);
    const chats = () => loadChatSessions('/project', stateDir).length;
    await expect.poll(chats, { timeout: 15_000 }).toBeGreaterThan(round);
    await new Promise((resolve) => setTimeout(resolve, Math.random() * 40));
    process.kill('SIGKILL');
    await once(process, 'exit');

    const before = loadSettings(stateDir).zoomLevel ?? 0;
    updateSettings((settings) => ({ ...settings, zoomLevel: before + 1 }), stateDir);
    expect(loadSettings(stateDir).zoomLevel).toBe(before + 1);
    expect(saveChatSessions('/project', { upsert: [chat('after')] }, stateDir).success).toBe(true);
  }
});

test('a settings file that cannot be read counts as its last copy, and is kept when it is replaced', () => {
  const stateDir = temporaryFolder();
  const file = join(stateDir, 'settings.json');
  updateSettings((settings) => ({ ...settings, colorTheme: 'plum' }), stateDir);
  updateSettings((settings) => ({ ...settings, zoomLevel: 2 }), stateDir);
  writeFileSync(file, '{ "colorTheme": "moss", ');
  const notices: string[] = [];
  onStateNotice((notice) => notices.push(notice));

  expect(loadSettings(stateDir).colorTheme).toBe('plum');
  expect(readFileSync(file, 'utf8')).toContain('moss');
  updateSettings((settings) => ({ ...settings, zoomLevel: 3 }), stateDir);

  expect(loadSettings(stateDir)).toMatchObject({ colorTheme: 'plum', zoomLevel: 3 });
  const kept = readdirSync(stateDir).find((name) => name.includes('unreadable')) ?? '';
  expect(readFileSync(join(stateDir, kept), 'utf8')).toContain('moss');
  expect(notices).toContainEqual(expect.stringContaining('"settings.json" cannot be read'));
});

test('a damaged database is set aside with a notice, and a new one takes its place', () => {
  const stateDir = temporaryFolder();
  writeFileSync(join(stateDir, 'state.db'), 'no database at all '.repeat(500));
  const notices: string[] = [];
  onStateNotice((notice) => notices.push(notice));

  expect(loadGlobalState(stateDir)).toBeNull();
  updateGlobalState((state) => ({ ...state, sidebarWidth: 300 }), stateDir);

  expect(loadGlobalState(stateDir)?.sidebarWidth).toBe(300);
  expect(readdirSync(stateDir)).toContainEqual(
    expect.stringMatching(/^state\.db\.unreadable-\d+$/),
  );
  expect(notices).toContainEqual(expect.stringContaining('starts with an empty one'));
});

test('secrets, their copy and the chats can be read by their owner alone', () => {
  const stateDir = temporaryFolder();
  saveSecrets({ geminiApiKey: 'first' }, stateDir);
  updateSecrets((secrets) => ({ ...secrets, authToken: 'token' }), stateDir);
  saveChatSessions('/project', { upsert: [chat('a')] }, stateDir);

  expect(loadSecrets(stateDir)).toMatchObject({ geminiApiKey: 'first', authToken: 'token' });
  expect(loadSecrets(stateDir).jiraSite).toBe('');
  for (const name of ['secrets.json', 'secrets.json.bak', 'state.db', 'state.db-wal']) {
    expect([name, statSync(join(stateDir, name)).mode & 0o777]).toEqual([name, 0o600]);
  }
});

test('a folder that takes no files gives an error that names it', () => {
  const stateDir = temporaryFolder();
  writeFileSync(join(stateDir, 'file'), '');
  // Also holds for root, whom no folder's mode keeps out.
  mkdirSync(join(stateDir, 'settings.json.lock'));

  expect(() => updateSettings((settings) => settings, stateDir)).toThrow(
    `Brenvik has no access to "${join(stateDir, 'settings.json')}".`,
  );
});

test('a project keeps what a writer left out, and its chats whatever the whole record says', () => {
  const stateDir = temporaryFolder();
  saveChatSessions('/project', { upsert: [chat('new'), chat('old')] }, stateDir);
  saveProjectState('/project', { currentView: 'files', openTabs: ['/project/a'] }, stateDir);
  saveProjectState('/project/', { activeChatId: 'old', chats: [], lastAccessed: 5 }, stateDir);

  expect(loadProjectState('/project', stateDir)).toMatchObject({
    currentView: 'files',
    activeTab: '/project/a',
    activeChatId: 'old',
    lastAccessed: 5,
    chats: [{ id: 'new' }, { id: 'old' }],
  });
  expect(loadProjectState('/other', stateDir)).toBeNull();
});

test('a deleted chat does not come back with a late save, and a malformed one is refused alone', () => {
  const stateDir = temporaryFolder();
  saveChatSessions('/project', { upsert: [chat('a'), chat('b')] }, stateDir);
  saveChatSessions('/project', { remove: ['a'] }, stateDir);
  const late = { upsert: [chat('a'), { id: 'c' } as ChatSessionRecord, chat('b', 'Renamed')] };

  expect(saveChatSessions('/project', late, stateDir)).toEqual({
    success: true,
    rejected: [
      { id: 'c', reason: 'malformed' },
      { id: 'a', reason: 'deleted' },
    ],
  });
  expect(loadChatSessions('/project', stateDir)).toEqual([chat('b', 'Renamed')]);
});

test('a window restores every open tab in order, also one without a stored state', () => {
  const stateDir = temporaryFolder();
  saveProjectState('/b', { currentView: 'files' }, stateDir);
  updateGlobalState(
    (state) => ({
      ...state,
      openProjectPaths: ['/b', '/work/änderung'],
      activeProjectPath: '/b',
      savedProjects: [{ path: '/b', name: 'Bee' }],
    }),
    stateDir,
  );

  expect(loadFullState(stateDir)).toMatchObject({
    openProjects: [
      { projectPath: '/b', projectName: 'Bee', currentView: 'files' },
      { projectPath: '/work/änderung', projectName: 'änderung' },
    ],
    activeProjectPath: '/b',
    settings: DEFAULT_SETTINGS,
    sidebarWidth: 260,
  });
});

test('a page that saves one field leaves the tabs and measures of others as they are', () => {
  const stateDir = temporaryFolder();
  const openProjectPaths = ['/a'];
  const openProjects = [{ projectPath: '/a' }];
  saveFullState({ openProjects, sidebarWidth: 300 }, stateDir, { openProjectPaths });

  expect(saveFullState({ activeProjectPath: '/b' }, stateDir)).toBe(true);

  expect(loadFullState(stateDir)).toMatchObject({
    openProjects,
    sidebarWidth: 300,
    activeProjectPath: '/b',
    lastAccessed: { '/a': expect.any(Number) },
  });
});
