/*
 * Checks the stored state on real folders, files and databases, and starts real processes where
 * writing at once or being killed matters. Each test takes a temporary folder of its own, so that
 * nothing passes from one to the next on disk. Most of them save through the functions of the
 * package, then damage, lock or remove something, and load again to see what has survived. Notices
 * are collected through `onStateNotice`, which also replays earlier ones, so the checks look for a
 * notice among others and not for an exact list.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  closeSync,
  cpSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { join } from 'node:path';
import { execPath } from 'node:process';
import { fileURLToPath } from 'node:url';
import type { ChatSessionRecord } from '@brenvik/shared-types';
import { expect, onTestFinished, test } from 'vitest';
import { readChatTexts, saveChatSessions } from './chatSessions';
import { loadFullState, saveFullState } from './fullState';
import { loadGlobalState, updateGlobalState } from './globalState';
import { encodeProjectState, saveProjectState } from './projectState';
import { loadSecrets, saveSecrets, updateSecrets } from './secrets';
import { DEFAULT_SETTINGS, loadSettings, updateSettings } from './settings';
import { onStateNotice } from './stateNotices';
import { temporaryFolder } from './test/temporaryFolder';

/**
 * Resolved from the address of this module, so the tests can be started from any working folder.
 */
const WRITER = fileURLToPath(new URL('./test/stateWriter.ts', import.meta.url));

/**
 * Starts `stateWriter.ts` as a process of its own. Its output is drained from the start, because
 * the writer prints synchronously and would stand still once the pipe is full. A test that wants
 * the text must add its listener before it first waits, or the early lines are lost. The process
 * is killed when the test ends, also when it fails.
 */
function writer(stateDir: string, name: string, rounds: number): ChildProcess {
  const args = ['--import', 'tsx', WRITER, stateDir, name, String(rounds)];
  const process = spawn(execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
  process.stdout.resume();
  onTestFinished(() => void process.kill('SIGKILL'));
  return process;
}
/**
 * Replaces bytes in place: "r+" keeps the rest of the file, where "w" would empty it first.
 */
function overwrite(file: string, position: number, length: number): void {
  const handle = openSync(file, 'r+');
  writeSync(handle, Buffer.alloc(length, 'x'), 0, length, position);
  closeSync(handle);
}
/**
 * The times are fixed, so that a loaded chat can be compared as a whole with a newly made one.
 */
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

/**
 * The parts are JSON only when joined: the fields, each chat and the commas are separate buffers.
 */
const loadProjectState = (path: string, stateDir: string) =>
  JSON.parse(Buffer.concat(encodeProjectState(path, stateDir).parts).toString());
const loadChatSessions = (path: string, stateDir: string): readonly ChatSessionRecord[] =>
  readChatTexts(path, stateDir).map((text) => JSON.parse(String(text)));

test('processes that write at the same time lose nothing, from the first start on', async () => {
  const stateDir = join(temporaryFolder(), 'new', 'state');
  const writers = ['one', 'two', 'three'].map((name) => writer(stateDir, name, 40));
  // "exit" passes the code and the signal. The code is null for a process that was killed by a
  // signal, so only a regular end gives 0.
  const codes = await Promise.all(writers.map(async (process) => (await once(process, 'exit'))[0]));

  expect(codes).toEqual([0, 0, 0]);
  // Closing the database removes these files.
  expect(readdirSync(stateDir)).not.toContainEqual(expect.stringContaining('-wal'));
  // Three writers with 40 rounds each make 120 changes. Each round adds one to the number it has
  // read, so a single lost update would leave less than 120.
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
    // The random wait moves the kill to a different point of the writer's round each time.
    await new Promise((resolve) => setTimeout(resolve, Math.random() * 40));
    process.kill('SIGKILL');
    await once(process, 'exit');

    // The first read fails if a half-written record was left behind, and the writes after it fail
    // if the killed process still counted as the holder of a lock.
    const before = loadSettings(stateDir).zoomLevel ?? 0;
    updateSettings((settings) => ({ ...settings, zoomLevel: before + 1 }), stateDir);
    expect(loadSettings(stateDir).zoomLevel).toBe(before + 1);
    expect(saveChatSessions('/project', { upsert: [chat('after')] }, stateDir).success).toBe(true);
  }
});

test('the backup replaces an unreadable settings file, which is kept under another name', () => {
  const stateDir = temporaryFolder();
  const file = join(stateDir, 'settings.json');
  updateSettings((settings) => ({ ...settings, colorTheme: 'plum' }), stateDir);
  // The second save is needed for a backup: it copies the text of the first one, with "plum" and
  // without a zoom level, to "settings.json.bak".
  updateSettings((settings) => ({ ...settings, zoomLevel: 2 }), stateDir);
  writeFileSync(file, '{ "colorTheme": "moss", ');
  const notices: string[] = [];
  onStateNotice((notice) => notices.push(notice));

  expect(loadSettings(stateDir).colorTheme).toBe('plum');
  expect(readFileSync(file, 'utf8')).toContain('moss');
  // Only a save moves the broken file away. It starts from the backup, so "plum" stays and "moss"
  // is found only in the file that was set aside.
  updateSettings((settings) => ({ ...settings, zoomLevel: 3 }), stateDir);

  expect(loadSettings(stateDir)).toMatchObject({ colorTheme: 'plum', zoomLevel: 3 });
  const kept = readdirSync(stateDir).find((name) => name.includes('unreadable')) ?? '';
  expect(readFileSync(join(stateDir, kept), 'utf8')).toContain('moss');
  expect(notices).toContainEqual(expect.stringContaining('"settings.json" cannot be read'));
});

test('when the service is killed during a write and the database is damaged as well, everything that was saved is restored', async () => {
  const killed = temporaryFolder();
  const process = writer(killed, 'chat', 1_000_000);
  let said = '';
  process.stdout?.on('data', (text) => {
    said += text;
  });
  // An id with its line break takes 7 to 9 characters here, so this waits for about 235 saved
  // chats.
  await expect.poll(() => said.length, { timeout: 30_000 }).toBeGreaterThan(2_000);
  process.kill('SIGKILL');
  // "close" comes after the output has ended, unlike "exit", so `said` then holds all ids that
  // were printed.
  await once(process, 'close');
  const saved = said.trim().split('\n');
  const notices: string[] = [];
  onStateNotice((notice) => notices.push(notice));

  // Damages a stretch in every step of the file. With 3000, 1000 and the usual step, these are the
  // bytes 3000 to 3999, 7096 to 8095 and so on.
  const everyPage = (file: string, from: number, length: number, step = 4096) => {
    for (let at = from; at < statSync(file).size; at += step) overwrite(file, at, length);
  };
  const damages: Readonly<Record<string, (file: string) => void>> = {
    'the first page is lost': (file) => overwrite(file, 0, 4096),
    'part of the header is lost': (file) => overwrite(file, 30, 40),
    'every second page is lost': (file) => everyPage(file, 4096, 4096, 8192),
    'the text in the rows is broken': (file) => everyPage(file, 3000, 1000),
    'the file is cut off': (file) => truncateSync(file, statSync(file).size / 2),
    'it is another file': (file) => writeFileSync(file, 'no database at all '.repeat(500)),
    'it is gone': (file) => rmSync(file),
    'only the last changes are lost': () => {},
  };
  for (const [damage, act] of Object.entries(damages)) {
    const stateDir = temporaryFolder();
    cpSync(killed, stateDir, { recursive: true });
    act(join(stateDir, 'state.db'));
    // Changes that SQLite has not yet moved from its log into the main file are lost with this,
    // also in the case that does no other damage.
    rmSync(join(stateDir, 'state.db-wal'));

    const chats = loadChatSessions('/project', stateDir).map(({ id }) => id);
    // The writer prints an id only after its chat is saved, so the kill can leave a chat that is
    // stored but not printed. The slice leaves it out.
    expect(chats.reverse().slice(0, saved.length), damage).toEqual(saved);
    const projects = loadGlobalState(stateDir)?.savedProjects ?? [];
    // A round adds its project before its chat, so there are at least as many projects as printed
    // chats.
    expect(projects.length, damage).toBeGreaterThanOrEqual(saved.length);
  }
  expect(notices).toContainEqual(expect.stringContaining('has been restored from its copy'));
});

test('a damaged copy is created again, and the state starts empty only when both databases are damaged', () => {
  const stateDir = temporaryFolder();
  const notices: string[] = [];
  onStateNotice((notice) => notices.push(notice));
  const width = () => loadGlobalState(stateDir)?.sidebarWidth;
  function destroy(name: string): void {
    // A log that stayed behind could be applied to the new file. Either part may be absent, hence
    // "force".
    for (const part of ['-wal', '-shm']) rmSync(join(stateDir, name + part), { force: true });
    rmSync(join(stateDir, name));
    writeFileSync(join(stateDir, name), 'no database at all '.repeat(500));
  }
  updateGlobalState((state) => ({ ...state, sidebarWidth: 300 }), stateDir);

  destroy('state-copy.db');
  expect(width()).toBe(300);
  destroy('state.db');
  // Both files have been destroyed once by now, so the width can only come from a copy that was
  // made anew after the first damage.
  expect(width()).toBe(300);
  destroy('state-copy.db');
  destroy('state.db');
  expect(width()).toBeUndefined();
  expect(notices).toContainEqual(expect.stringContaining('was damaged and starts empty'));
});

test('secrets, their copy and the chats can be read by their owner alone', () => {
  const stateDir = temporaryFolder();
  saveSecrets({ geminiApiKey: 'first' }, stateDir);
  updateSecrets((secrets) => ({ ...secrets, authToken: 'token' }), stateDir);
  saveChatSessions('/project', { upsert: [chat('a')] }, stateDir);

  expect(loadSecrets(stateDir)).toMatchObject({ geminiApiKey: 'first', authToken: 'token' });
  // Empty fields are not written to the file. Loading fills them in again from the defaults.
  expect(loadSecrets(stateDir).jiraSite).toBe('');
  for (const name of ['secrets.json', 'secrets.json.bak', 'state.db', 'state.db-wal']) {
    // The mask removes the file type from the mode. The name is compared as well, so that a
    // failure shows which file it is about.
    expect([name, statSync(join(stateDir, name)).mode & 0o777]).toEqual([name, 0o600]);
  }
});

test('a folder that takes no files gives an error that names it', () => {
  const stateDir = temporaryFolder();
  writeFileSync(join(stateDir, 'file'), '');
  // This works for root as well, who can write to any folder.
  mkdirSync(join(stateDir, 'settings.json.lock'));

  // The lock cannot be taken while a folder has its name, yet the message names the settings file,
  // which is what the user knows.
  expect(() => updateSettings((settings) => settings, stateDir)).toThrow(
    `Brenvik has no access to "${join(stateDir, 'settings.json')}".`,
  );
});

test('a project keeps the fields that a save leaves out, and its chats in any case', () => {
  const stateDir = temporaryFolder();
  saveChatSessions('/project', { upsert: [chat('new'), chat('old')] }, stateDir);
  saveProjectState('/project', { currentView: 'files', openTabs: ['/project/a'] }, stateDir);
  // The slash at the end leads to the same project, because the path is resolved before it becomes
  // the key. The empty list of chats is dropped before the fields are merged.
  saveProjectState('/project/', { activeChatId: 'old', chats: [], lastAccessed: 5 }, stateDir);

  // No save has set `activeTab`: it is derived from the open tabs on loading.
  expect(loadProjectState('/project', stateDir)).toMatchObject({
    currentView: 'files',
    activeTab: '/project/a',
    activeChatId: 'old',
    lastAccessed: 5,
    chats: [{ id: 'new' }, { id: 'old' }],
  });
  expect(loadProjectState('/other', stateDir)).toBeNull();
});

test('a late save does not restore a deleted chat, and a malformed chat is refused without the others', () => {
  const stateDir = temporaryFolder();
  saveChatSessions('/project', { upsert: [chat('a'), chat('b')] }, stateDir);
  saveChatSessions('/project', { remove: ['a'] }, stateDir);
  // One save with three outcomes: "a" was deleted before, "c" lacks nearly all fields, and "b" is
  // valid and must still be renamed.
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

test('a window restores all open tabs in order, even one without a stored state', () => {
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

  // "Bee" comes from the saved projects. The other folder has no entry there and is named after
  // the last part of its path.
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
