/*
 * Drives merges, rebases, cherry-picks and reverts through the host's channels on real
 * repositories, and checks the reported state, the answers to conflicts and the history that
 * results. Helpers build two branches that part from one commit; a test then starts an operation
 * from one of them and settles, skips or aborts what stops it. The last test runs the service as a
 * process of its own, to kill it during a merge.
 */
import { spawn } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { ConflictedFile } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { repository } from '../test/repository';
import { startTestHost } from '../test/testHost';
import { startGit } from './startGit';

const startHost = () => startTestHost({ services: [startGit] });

/** Two branches from one commit; "main" is checked out. */
function diverged(act: {
  readonly base: Readonly<Record<string, string>>;
  readonly main: (project: ReturnType<typeof repository>) => void;
  readonly topic: (project: ReturnType<typeof repository>) => void;
}) {
  const project = repository();
  project.commit(act.base);
  project.git('checkout', '--quiet', '-b', 'topic');
  // Topic commits first and main last, so each callback works on its own branch and starts from
  // the same base.
  act.topic(project);
  project.git('checkout', '--quiet', 'main');
  act.main(project);
  return project;
}

/** All seven kinds at once, a picture and a file that git may not merge. */
const allKinds = () =>
  diverged({
    base: {
      ...{ 'both.txt': 'base\n', 'gone here.txt': 'base\n', 'gone there.txt': 'base\n' },
      ...{ 'renamed.txt': 'one\ntwo\nthree\nfour\nfive\n', 'picture.png': 'base' },
      ...{ 'a.lock': 'base\n', '.gitattributes': '*.lock -merge\n' },
    },
    // Topic's half of each conflict. The NUL byte makes its picture binary, and "renamed.txt" gets
    // another name here than on main.
    topic({ git, commit }) {
      git('rm', '--quiet', 'gone there.txt');
      git('mv', 'renamed.txt', 'theirs.txt');
      commit({
        ...{ 'both.txt': 'topic\n', 'gone here.txt': 'topic\n', 'new.txt': 'topic\n' },
        ...{ 'picture.png': '\0topic', 'a.lock': 'topic\n' },
      });
    },
    // Main deletes the file that topic edits and edits the one that topic deletes. The two renames
    // of one file conflict as three paths: the old name is deleted by both (DD), "ours.txt" is
    // added by main (AU) and "theirs.txt" by topic (UA).
    main({ git, commit }) {
      git('rm', '--quiet', 'gone here.txt');
      git('mv', 'renamed.txt', 'ours.txt');
      commit({
        ...{ 'both.txt': 'main\n', 'gone there.txt': 'main\n', 'new.txt': 'main\n' },
        ...{ 'picture.png': 'main', 'a.lock': 'main\n' },
      });
    },
  });

test('a merge with every kind of conflict is told, settled file by file and finished', async () => {
  const { invoke } = startHost();
  const { path, git } = allKinds();
  expect(await invoke('git:merge', path, 'topic')).toEqual({ success: true, hasConflicts: true });
  // The first letter is for the branch checked out, the second for the one coming in: "DU" means
  // deleted on main and changed on topic.
  const file = (name: string, letters: string, isBinary = false): ConflictedFile => ({
    ...{ path: name, isBinary },
    ...{ index: letters.charAt(0), working: letters.charAt(1) },
  });

  // The subject "both.txt" is the first file name that topic's commit was given. "a.lock" counts
  // as binary because of its `-merge` attribute, though its content is text.
  expect(await invoke('git:getMergeState', path)).toEqual({
    ...{ success: true, state: 'merging', currentBranch: 'main', mergingBranch: 'topic' },
    sourceCommit: { hash: git('rev-parse', '--short', 'topic'), message: 'both.txt' },
    conflictedFiles: [
      file('a.lock', 'UU', true),
      file('both.txt', 'UU'),
      file('gone here.txt', 'DU'),
      file('gone there.txt', 'UD'),
      file('new.txt', 'AA'),
      file('ours.txt', 'AU'),
      file('picture.png', 'UU', true), // only the incoming side is no text
      file('renamed.txt', 'DD'),
      file('theirs.txt', 'UA'),
    ],
  });
  expect(await invoke('git:getConflictContent', path, 'both.txt')).toEqual({
    success: true,
    content: {
      mergedContent: '<<<<<<< HEAD\nmain\n=======\ntopic\n>>>>>>> topic\n',
      isBinary: false,
    },
  });
  // Stage 2 is main's side, and main has deleted this file, so there is no content to show.
  expect(await invoke('git:getConflictBlobDataUrl', path, 'gone here.txt', 2)).toMatchObject({
    error: expect.stringContaining('does not exist'),
  });
  // Nothing is settled yet, so the merge must not be concluded.
  expect(await invoke('git:continueMerge', path)).toMatchObject({
    error: 'Resolve the conflicted files first.',
  });

  // All nine calls are awaited in turn while the array is built, before the first answer is
  // checked. The flag for a delete conflict says whether the file is kept.
  for (const answer of [
    await invoke('git:markResolved', path, 'both.txt', 'both\r\n'),
    await invoke('git:markResolved', path, 'new.txt', 'new\n'),
    await invoke('git:resolveBinaryConflict', path, 'picture.png', 'theirs'),
    await invoke('git:resolveBinaryConflict', path, 'a.lock', 'ours'),
    await invoke('git:resolveDeleteConflict', path, 'gone here.txt', true),
    await invoke('git:resolveDeleteConflict', path, 'gone there.txt', false),
    await invoke('git:resolveDeleteConflict', path, 'renamed.txt', false),
    await invoke('git:resolveDeleteConflict', path, 'ours.txt', true),
    await invoke('git:resolveDeleteConflict', path, 'theirs.txt', false),
  ]) {
    expect(answer).toEqual({ success: true });
  }
  // Another window still shows the conflict.
  expect(await invoke('git:markResolved', path, 'both.txt', 'late')).toMatchObject({
    success: false,
  });
  expect(await invoke('git:continueMerge', path)).toEqual({ success: true });
  expect(await invoke('git:getMergeState', path)).toMatchObject({ state: 'none' });
  expect(git('status', '--porcelain')).toBe('');
  expect(git('log', '-1', '--format=%B')).toBe("Merge branch 'topic'");
  // Files answered with false are gone: "gone there.txt", "renamed.txt" and "theirs.txt".
  expect(git('ls-files').split('\n')).toEqual([
    ...['.gitattributes', 'a.lock', 'both.txt', 'gone here.txt'],
    ...['new.txt', 'ours.txt', 'picture.png'],
  ]);
  // The Windows line ending given as the answer must reach the disk unchanged.
  expect(readFileSync(join(path, 'both.txt'), 'utf8')).toBe('both\r\n');
  expect(readFileSync(join(path, 'picture.png'), 'utf8')).toBe('\0topic');
});

/**
 * Every commit of topic changes the line that main changes too, so each one can stop a rebase.
 */
const threeSteps = () =>
  diverged({
    base: { 'a.txt': 'base\n' },
    main: ({ commit }) => commit({ 'a.txt': 'main\n' }),
    topic({ commit }) {
      commit({ 'a.txt': 'one\n' });
      commit({ 'a.txt': 'two\n', 'b.txt': '' });
      commit({ 'a.txt': 'three\n', 'c.txt': '' });
    },
  });

test('a rebase of several steps goes from conflict to conflict, and drops what has become empty', async () => {
  const { invoke } = startHost();
  const { path, git, commit } = threeSteps();
  // This moves main one commit ahead, so `main~` below is a commit without a branch of its own.
  commit({ 'd.txt': '' });
  git('checkout', '--quiet', 'topic');

  expect(await invoke('git:rebase', path, 'main~')).toEqual({ success: true, hasConflicts: true });
  expect(await invoke('git:getMergeState', path)).toMatchObject({
    ...{ state: 'rebasing', mergingBranch: 'topic', rebaseStep: 1, rebaseTotalSteps: 3 },
    ontoBranch: null, // no branch points there any more
    sourceCommit: { hash: git('rev-parse', '--short', 'topic~2'), message: 'a.txt' },
  });
  // This is what the new base already has, so the first commit becomes empty and is dropped.
  // Continuing then stops at the second.
  await invoke('git:markResolved', path, 'a.txt', 'main\n');
  expect(await invoke('git:continueMerge', path)).toEqual({ success: true, hasConflicts: true });
  // Skipping leaves out the second commit and stops at the third.
  expect(await invoke('git:rebaseSkip', path)).toEqual({ success: true, hasConflicts: true });
  expect(await invoke('git:getMergeState', path)).toMatchObject({ rebaseStep: 3 });
  await invoke('git:markResolved', path, 'a.txt', 'three\n');
  expect(await invoke('git:continueMerge', path)).toEqual({ success: true });
  // Of three commits one remains: the first became empty and the second was skipped.
  expect(git('log', '--format=%s', 'main~..')).toBe('a.txt');
});

test.each([
  ['git:merge', 'merging'],
  ['git:rebase', 'rebasing'],
  ['git:cherryPick', 'cherry-picking'],
  ['git:revertCommit', 'cherry-picking'],
] as const)('"%s" that stops is aborted, and everything is as before', async (channel, state) => {
  const { invoke } = startHost();
  const { path, git } = threeSteps();
  const before = git('rev-parse', 'HEAD');

  // `main~` is the base commit. Main has changed its "a.txt" since, so taking that commit back
  // conflicts.
  const name = channel === 'git:revertCommit' ? 'main~' : 'topic';
  expect(await invoke(channel, path, name)).toEqual({ success: true, hasConflicts: true });
  expect(await invoke('git:getMergeState', path)).toMatchObject({ state });
  expect(await invoke('git:abortMerge', path)).toEqual({ success: true });

  expect([git('rev-parse', 'HEAD'), git('status', '--porcelain')]).toEqual([before, '']);
  // With nothing under way any more, a second abort has to fail.
  expect(await invoke('git:abortMerge', path)).toMatchObject({ success: false });
});

test('a commit that is here already leaves no picking under way; one of a merge brings what it merged', async () => {
  const { invoke } = startHost();
  const { path, git, commit } = repository();
  commit({ 'a.txt': 'a' });
  git('checkout', '--quiet', '-b', 'topic');
  const picked = commit({ 'b.txt': 'b' });
  git('checkout', '--quiet', 'main');
  // Main needs a commit of its own, or the merge below would only move the branch forward and
  // leave no merge commit to revert.
  commit({ 'c.txt': 'c' });

  expect(await invoke('git:cherryPick', path, picked)).toEqual({ success: true });
  // The same change is in main already, so this pick comes out empty. Git would normally stay in
  // the middle of it; the state below must be "none".
  expect(await invoke('git:cherryPick', path, picked)).toMatchObject({
    errorCode: 'NOTHING_TO_COMMIT',
  });
  expect(await invoke('git:getMergeState', path)).toMatchObject({ state: 'none' });
  // The pick is taken back so that "b.txt" comes in through the merge alone.
  git('reset', '--quiet', '--hard', 'HEAD~');
  await invoke('git:merge', path, 'topic');
  // Git reverts a merge only when told which parent to keep. That "b.txt" disappears shows that
  // main's side was kept.
  expect(await invoke('git:revertCommit', path, 'HEAD')).toEqual({ success: true });
  expect(existsSync(join(path, 'b.txt'))).toBe(false);
});

test('a merge goes on to its end when the service is killed in the middle of it', async () => {
  // The branches touch different files, so there is no conflict, but a merge commit is needed and
  // the hook runs.
  const { path, git } = diverged({
    base: { 'a.txt': '' },
    main: ({ commit }) => commit({ 'b.txt': '' }),
    topic: ({ commit }) => commit({ 'c.txt': '' }),
  });
  // Git runs this hook after merging and before committing. The marker file tells the test that
  // git is there, and the sleep leaves time for the kill.
  const hook = join(path, '.git/hooks/pre-merge-commit');
  // What it prints would have no reader any more.
  writeFileSync(hook, '#!/bin/sh\ntouch .git/begun; sleep 1; echo checked\n', { mode: 0o755 });
  const service = fileURLToPath(new URL('../test/gitService.ts', import.meta.url));
  const args = ['--import', 'tsx', service, temporaryFolder(), 'git:merge', path, 'topic'];
  const killed = spawn(process.execPath, args, { stdio: 'inherit' });

  await expect.poll(() => existsSync(join(path, '.git/begun'))).toBe(true);
  // SIGKILL cannot be caught, so the service gets no chance to clean up or to wait for git.
  killed.kill('SIGKILL');

  // The commit is made after the hook has ended, so its subject shows that git outlived the
  // service.
  await expect.poll(() => git('log', '-1', '--format=%s')).toBe("Merge branch 'topic'");
  expect(git('status', '--porcelain')).toBe('');
});
