/*
 * Follows the working copies that chats get for their branches, with real repositories and a host
 * that runs the git service. The tests ask for a folder, change what is in it or who uses it, and
 * compare the reasons in the storage report with what a sweep or a release really removes. Time
 * matters as well: a folder just given out is kept, so a test has to move the clock before other
 * reasons show.
 */
import { existsSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { ChatSessionRecord } from '@brenvik/shared-types';
import { saveChatSessions } from '@brenvik/state';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startGit } from '../git/startGit';
import { repository, twoClones } from '../test/repository';
import { startTestHost } from '../test/testHost';

const HOUR_MS = 60 * 60 * 1000;

async function startHost() {
  const { invoke, stateDir } = startTestHost({ services: [startGit] });
  async function folderFor(project: string, branch: string) {
    const answer = await invoke('git:chatBranch', project, branch);
    if (!answer.success) throw new Error(answer.error);
    return answer.target.path;
  }
  async function reasons() {
    const copies = await invoke('chat:storageReport');
    return copies.map(({ reason, removable }) => (removable ? 'removable' : reason));
  }
  /** A folder that has just been given to a chat stays in any case. */
  function later() {
    // Only `Date` is replaced; timers run on in real time, as waiting for git may need them. This
    // has to be called after the folder was given out, or that time would move along with the
    // clock.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * HOUR_MS });
    onTestFinished(() => void vi.useRealTimers());
  }
  return { invoke, stateDir, folderFor, reasons, later };
}

const chatIn = (worktreePath: string) =>
  ({
    id: 'chat',
    title: 'Chat',
    worktreePath,
    messages: [],
    updatedAt: 1,
  }) as never as ChatSessionRecord;

test('a working copy goes only when no chat uses it and nothing in it would be lost', async () => {
  const { invoke, stateDir, folderFor, reasons, later } = await startHost();
  const { mine } = twoClones();
  mine.git('branch', 'topic');
  const folder = await folderFor(mine.path, 'topic');
  const copy = repository(folder);
  const save = (changes: object) => saveChatSessions(mine.path, changes, stateDir);

  // From here on each step takes away the reason reported before it, so the next one comes to
  // light. Another order of steps would leave some reasons hidden behind others.
  expect(await reasons()).toEqual(['A chat has just been given it.']);
  later();
  save({ upsert: [chatIn(folder)] });
  expect(await reasons()).toEqual(['A chat works here.']);
  save({ remove: ['chat'] });
  copy.write({ 'new.txt': 'new' });
  expect(await reasons()).toEqual(['It holds changes that are not committed.']);
  copy.commit({ 'new.txt': 'new' });
  expect(await reasons()).toEqual(['It holds commits that are not pushed.']);
  // Releasing a folder is no order to delete it: the commit exists only here, so both the release
  // and the sweep have to leave it alone.
  await invoke('chat:releaseWorktree', folder);
  expect(await invoke('chat:sweepStorage')).toEqual({ removed: [] });
  expect(existsSync(join(folder, 'new.txt'))).toBe(true);

  // With the commit in `origin` too, nothing would be lost any more, and the same sweep that
  // removed nothing before now takes the folder.
  copy.git('push', '--quiet', 'origin', 'topic');
  expect(await invoke('chat:storageReport')).toMatchObject([
    { path: folder, branch: 'topic', projectPath: mine.path, removable: true, sizeComplete: true },
  ]);
  expect(await invoke('chat:sweepStorage')).toEqual({ removed: [folder] });
  expect(existsSync(folder)).toBe(false);
  // Only the folder goes. The branch with its commits stays in the project's repository.
  expect(mine.git('branch', '--list', 'topic')).toContain('topic');
  expect(await reasons()).toEqual([]);
});

test('only working copies that were made for chats are ever removed', async () => {
  const { invoke, folderFor, later } = await startHost();
  const { path, git, commit } = repository();
  commit({ 'app/a.txt': 'a' });
  for (const branch of ['topic', 'own']) git('branch', branch);
  const own = join(path, '../own-tree');
  git('worktree', 'add', '--quiet', own, 'own');
  // This working tree lies beside the repository and not inside it, so it needs a removal of its
  // own.
  onTestFinished(() => rmSync(own, { recursive: true }));
  const folder = await folderFor(join(path, 'app'), 'topic');
  later();

  // Four kinds of folder are released: the repository itself, a working tree added by hand, a
  // plain subfolder, and the one made for a chat. Only the last may disappear.
  for (const released of [path, own, join(path, 'app'), folder]) {
    await invoke('chat:releaseWorktree', released);
  }
  expect([path, own, folder].map(existsSync)).toEqual([true, true, false]);
});

test('a chat goes on in its working copy after the project was moved', async () => {
  const { folderFor } = await startHost();
  const home = temporaryFolder();
  const { path, git, commit } = repository(join(home, 'old'));
  commit({ 'a.txt': 'a' });
  git('branch', 'topic');
  const folder = await folderFor(path, 'topic');
  // A working tree refers to its repository by absolute path, so this renaming cuts the link
  // between them. Asking for the folder again has to mend it.
  renameSync(path, join(home, 'new'));

  expect(await folderFor(join(home, 'new'), 'topic')).toBe(folder);
  expect(repository(folder).git('status', '--porcelain')).toBe('');
});
