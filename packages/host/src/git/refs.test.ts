import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { gitArguments } from '@brenvik/shared-types';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { repository, twoClones } from '../test/repository';
import { startTestHost } from '../test/testHost';
import { startGit } from './startGit';

const startHost = () => startTestHost({ services: [startGit] });

test('every request about git is answered', () => {
  const { router } = startHost();
  expect(Object.keys(gitArguments).filter((name) => !router.channels().includes(name))).toEqual([]);
});

test('branches come with what they follow, and are renamed, deleted and published', async () => {
  const { invoke } = startHost();
  const { mine, remote } = twoClones();
  const { path, git, commit } = mine;
  commit({ 'own.md': 'own' });
  await invoke('git:createBranch', path, 'topic');
  await invoke('git:renameBranch', path, 'topic', 'feature/ü');
  expect(await invoke('git:setUpstream', path)).toEqual({ success: true });
  await invoke('git:push', path);
  commit({ 'more.md': 'more' });

  const listed = await invoke('git:branchesEnhanced', path, { remotes: true });
  const short = listed.success ? listed.branches : [];
  expect(
    short.map(({ name, isCurrent, upstream, ahead }) => [name, isCurrent, upstream, ahead]).sort(),
  ).toEqual([
    ['feature/ü', true, 'origin/feature/ü', 1],
    ['main', false, 'origin/main', 1],
    ['remotes/origin/feature/ü', false, null, 0],
    ['remotes/origin/main', false, null, 0],
  ]);
  await invoke('git:checkout', path, 'main');
  expect(await invoke('git:deleteBranch', path, 'feature/ü')).toMatchObject({
    errorCode: 'BRANCH_NOT_FULLY_MERGED',
  });
  expect(await invoke('git:deleteBranch', path, 'feature/ü', true)).toEqual({ success: true });
  await invoke('git:deleteRemoteBranch', path, 'remotes/origin/feature/ü');
  expect(remote.git('branch', '--format=%(refname:short)')).toBe('main');
  expect(git('branch', '--format=%(refname:short)')).toBe('main');
});

test('tags are made, read, pushed and deleted', async () => {
  const { invoke } = startHost();
  const { mine, remote } = twoClones();
  const { path, git } = mine;
  await invoke('git:createTag', path, 'v1', 'First\n\n#1 is done');
  await invoke('git:createTag', path, 'light');
  expect(await invoke('git:pushTag', path, 'v1')).toEqual({ success: true });
  expect(remote.git('tag')).toBe('v1');
  expect(await invoke('git:getTagDetails', path, 'v1')).toMatchObject({
    tag: { hash: git('rev-parse', 'HEAD'), message: 'First\n\n#1 is done', isAnnotated: true },
  });
  await invoke('git:deleteTag', path, 'v1');
  expect(await invoke('git:listTags', path)).toMatchObject({
    tags: [{ name: 'light', isAnnotated: false }],
  });
});

test('a remote is shown without the token in its address', async () => {
  const { invoke } = startHost();
  const { path } = repository();
  await invoke('git:addRemote', path, 'a', 'https://robin:token@example.com/garden.git');
  await invoke('git:renameRemote', path, 'a', 'origin');
  const shown = 'https://robin@example.com/garden.git';
  expect(await invoke('git:remotes', path)).toEqual({
    success: true,
    remotes: [{ name: 'origin', fetchUrl: shown, pushUrl: shown }],
  });
  expect(await invoke('git:configGet', path, 'remote.origin.url')).toMatchObject({ value: shown });
  await invoke('git:setRemoteUrl', path, 'origin', 'git@example.com:garden');
  expect(await invoke('git:remotes', path)).toMatchObject({
    remotes: [{ fetchUrl: 'git@example.com:garden' }],
  });
  expect(await invoke('git:removeRemote', path, 'origin')).toEqual({ success: true });
});

test('stashes are told apart and come back, also onto other changes', async () => {
  const { invoke } = startHost();
  const { path, git, write, commit } = repository();
  commit({ 'a.txt': 'a\n', 'b.txt': 'b\n' });
  write({ 'a.txt': 'A\n' });
  await invoke('git:stash', path, '-m: first');
  write({ 'b.txt': 'B\n', 'new.txt': 'new\n' });
  git('stash', '--include-untracked', '--quiet');
  expect(await invoke('git:stash', path)).toMatchObject({ errorCode: 'NOTHING_TO_COMMIT' });

  expect(await invoke('git:stashListEnhanced', path)).toMatchObject({
    stashes: [
      { index: 0, branch: 'main', files: [{ path: 'b.txt' }, { path: 'new.txt', added: 1 }] },
      { index: 1, branch: 'main', message: '-m: first', files: [{ path: 'a.txt' }] },
    ],
  });
  const diff = await invoke('git:stashDiff', path, 0, 'new.txt');
  expect(diff.success && diff.diff).toContain('+new');
  expect(await invoke('git:stashPopIndex', path, 1)).toEqual({ success: true });
  expect(git('status', '--porcelain')).toBe(' M a.txt');
  commit({ 'b.txt': 'other\n' });
  expect(await invoke('git:stashPop', path)).toEqual({ success: true, hasConflicts: true });
  expect(git('stash', 'list')).not.toBe('');
  expect(await invoke('git:stashDrop', path, 0)).toEqual({ success: true });
  expect(await invoke('git:stashList', path)).toEqual({ success: true, stashes: [] });
});

test('a chat gets a folder for its branch, and the project keeps its own', async () => {
  const { invoke, stateDir } = startHost();
  const { path, git, commit } = repository();
  commit({ 'app/a.txt': 'a' });
  git('branch', 'topic');
  git('branch', 'taken');
  const elsewhere = join(temporaryFolder(), 'a tree\nof two lines');
  await invoke('git:worktreeAdd', path, elsewhere, 'taken');

  const folder = async (branch: string) => {
    const answer = await invoke('git:chatBranch', join(path, 'app'), branch);
    return answer.success ? answer.target.path : answer.error;
  };
  expect(await folder('main')).toBe(join(path, 'app'));
  const made = await folder('topic');
  expect(made.startsWith(join(stateDir, 'worktrees/'))).toBe(true);
  expect(readFileSync(join(made, 'a.txt'), 'utf8')).toBe('a');
  expect(await folder('topic')).toBe(made);
  rmSync(join(made, '..'), { recursive: true });
  expect(existsSync(await folder('topic'))).toBe(true);
  expect(await folder('taken')).toContain(elsewhere);
  expect(await folder('nowhere')).toContain('There is no branch');
  expect(git('branch', '--show-current')).toBe('main');

  await invoke('git:worktreeLock', path, elsewhere, 'on a stick');
  expect(await invoke('git:worktreeList', path)).toMatchObject({
    worktrees: expect.arrayContaining([
      expect.objectContaining({ path, branch: 'main', isMain: true, isLocked: false }),
      expect.objectContaining({ path: elsewhere, isMain: false, lockReason: 'on a stick' }),
    ]),
  });
  await invoke('git:worktreeUnlock', path, elsewhere);
  expect(await invoke('git:worktreeRemove', path, elsewhere)).toEqual({ success: true });
  expect(existsSync(elsewhere)).toBe(false);
});

test('settings, ignored files, attributes and hooks are read and written', async () => {
  const { invoke } = startHost();
  const { path, git, write } = repository();
  await invoke('git:configSet', path, 'pull.rebase', '-true');
  expect(await invoke('git:configGet', path, 'Pull.Rebase')).toMatchObject({ value: '-true' });
  expect(await invoke('git:configGet', path, 'no.such')).toMatchObject({ value: null });
  expect(await invoke('git:configList', path, 'local')).toMatchObject({
    entries: expect.arrayContaining([{ key: 'pull.rebase', value: '-true', scope: 'local' }]),
  });

  write({ '.gitignore': '# notes\r\n*.log' });
  await invoke('git:ignoreAdd', path, 'dist/');
  await invoke('git:ignoreRemove', path, '*.log');
  expect(readFileSync(join(path, '.gitignore'), 'utf8')).toBe('# notes\r\ndist/\r\n');
  expect(await invoke('git:ignoreList', path)).toEqual({ success: true, patterns: ['dist/'] });
  await invoke('git:attributesSet', path, 'a name.txt', 'text');
  await invoke('git:attributesSet', path, 'a name.txt', 'binary');
  expect(git('check-attr', 'binary', 'a name.txt')).toBe('a name.txt: binary: set');
  expect(await invoke('git:attributesList', path)).toEqual({
    success: true,
    rules: [{ pattern: '"a name.txt"', attributes: 'binary' }],
  });

  await invoke('git:hooksSet', path, 'pre-commit', '#!/bin/sh\necho "$1"; exit 3\n');
  expect(await invoke('git:hooksRun', path, 'pre-commit', ['--hello'])).toEqual({
    ...{ success: true, output: '--hello\n', exitCode: 3 },
  });
  await invoke('git:hooksSetEnabled', path, 'pre-commit', false);
  expect(await invoke('git:hooksList', path)).toEqual({
    success: true,
    hooks: [{ name: 'pre-commit', isEnabled: false }],
  });
  expect(await invoke('git:hooksGet', path, '../config')).toMatchObject({ success: false });
  expect(await invoke('git:hooksDelete', path, 'pre-commit')).toEqual({ success: true });
});
