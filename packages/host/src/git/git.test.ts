import { chmodSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test, vi } from 'vitest';
import { repository, twoClones } from '../test/repository';
import { startTestHost } from '../test/testHost';
import { startGit } from './startGit';

const startHost = () => startTestHost({ services: [startGit] });

test('the status tells of every kind of change, under any name, from the folder that was asked', async () => {
  const { invoke } = startHost();
  const { path, git, commit, write } = repository();
  commit({ 'app/old name.ts': 'some text to know it by\n', 'app/gone.ts': 'b', 'top.ts': 'c' });
  git('mv', 'app/old name.ts', 'app/new "näme"\n2.ts');
  rmSync(join(path, 'app/gone.ts'));
  write({ 'top.ts': 'changed', 'app/deep/日本.ts': '' });
  git('add', 'top.ts');
  write({ 'top.ts': 'changed again' });

  expect(await invoke('git:status', join(path, 'app'))).toEqual({
    success: true,
    status: {
      current: 'main',
      tracking: null,
      ahead: 0,
      behind: 0,
      detached: false,
      files: [
        { path: 'gone.ts', index: ' ', working_dir: 'D' },
        { path: 'new "näme"\n2.ts', index: 'R', working_dir: ' ', from: 'old name.ts' },
        { path: '../top.ts', index: 'M', working_dir: 'M' },
        { path: 'deep/日本.ts', index: '?', working_dir: '?' },
      ],
    },
  });
});

test('a folder outside, an empty repository and one with history are told apart', async () => {
  const { invoke } = startHost();
  const outside = temporaryFolder();
  const empty = temporaryFolder();

  expect(await invoke('git:isRepo', outside)).toBe(false);
  expect(await invoke('git:status', join(outside, 'none'))).toMatchObject({
    error: `There is no folder "${join(outside, 'none')}".`,
  });
  expect(await invoke('git:log', outside, 5)).toMatchObject({ success: false });

  await invoke('git:init', empty);
  expect(await invoke('git:isRepo', empty)).toBe(true);
  expect(await invoke('git:log', empty, 5)).toEqual({ success: true, log: { all: [] } });
  expect((await invoke('git:branchAtPath', empty)).branch).toBeTruthy();

  const { path, git, commit } = repository();
  commit({ first: '' });
  const hash = commit({ 'second: "ü"': '' });
  git('checkout', '--quiet', '--detach');
  expect(await invoke('git:log', path, 1)).toMatchObject({
    log: { all: [{ hash, message: 'second: "ü"', author_name: 'Ada' }] },
  });
  expect(await invoke('git:branchAtPath', path)).toEqual({ branch: null });
});

test('changes are staged and committed, with the message as it was written', async () => {
  const { invoke, heard } = startHost();
  const { path, git, write } = repository();
  write({ 'a.txt': 'a' });
  await invoke('git:stageAll', path);
  await invoke('git:unstageAll', path);
  expect(await invoke('git:commit', path, 'Nothing')).toMatchObject({ success: false });
  await invoke('git:stageAll', path);

  const message = '--amend is no option here\n\n# nor is this a comment';
  const made = await invoke('git:commit', path, message, 'Grace', 'grace@example.com');

  expect(made).toEqual({ success: true, commit: { hash: git('rev-parse', 'HEAD') } });
  expect(git('log', '-1', '--format=%B%an <%ae>')).toBe(`${message}\nGrace <grace@example.com>`);
  expect(heard.filter(({ channel }) => channel === 'git:opCompleted').at(-1)?.args).toMatchObject([
    { projectPath: path, label: 'commit', success: true },
  ]);
  expect(
    heard.filter(({ channel }) => channel === 'assistant:feedEvent').at(-1)?.args,
  ).toMatchObject([{ kind: 'git-op', projectPath: path, label: 'commit', success: true }]);
});

test('a hook asks git as in a terminal, and when it refuses a commit, its own words are told', async () => {
  const { invoke } = startHost();
  const { path, write } = repository();
  write({ 'a.txt': 'a' });
  await invoke('git:stageAll', path);
  writeFileSync(
    join(path, '.git/hooks/pre-commit'),
    `#!/bin/sh\nprintf '\\033[31m%s: not found\\n' "$(git diff --cached --name-only -- '*.txt')"\nexit 1\n`,
  );
  chmodSync(join(path, '.git/hooks/pre-commit'), 0o755);

  expect(await invoke('git:commit', path, 'Try')).toMatchObject({
    errorCode: 'HOOK_FAILED',
    error: 'A git hook prevented the operation.\na.txt: not found',
  });
  expect(
    await invoke('git:commit', path, 'Try', undefined, undefined, { noVerify: true }),
  ).toMatchObject({
    success: true,
  });
});

test('a branch of the remote is checked out as a local one, and a new branch follows nobody', async () => {
  const { invoke } = startHost();
  const { mine, theirs } = twoClones();
  theirs.git('push', '--quiet', 'origin', 'main:feature/x');
  await invoke('git:fetch', mine.path);

  expect(await invoke('git:branches', mine.path)).toMatchObject({
    branches: { all: ['main', 'remotes/origin/feature/x', 'remotes/origin/main'], current: 'main' },
  });
  await invoke('git:checkout', mine.path, 'remotes/origin/feature/x');
  expect(await invoke('git:status', mine.path)).toMatchObject({
    status: { current: 'feature/x', tracking: 'origin/feature/x' },
  });
  await invoke('git:checkout', mine.path, 'main');
  expect(await invoke('git:checkout', mine.path, 'remotes/origin/feature/x')).toEqual({
    success: true,
  });
  await invoke('git:createBranch', mine.path, 'new', 'remotes/origin/main');
  expect(await invoke('git:status', mine.path)).toMatchObject({
    status: { current: 'new', tracking: null },
  });
});

test('push, pull and fetch need no more than the folder', async () => {
  const { invoke, heard } = startHost();
  const { mine, theirs } = twoClones();
  theirs.commit({ 'notes.md': 'theirs' });
  theirs.git('push', '--quiet');
  mine.commit({ 'own.md': 'mine' });

  expect(await invoke('git:push', mine.path)).toMatchObject({
    success: false,
    errorCode: 'REJECTED_NON_FAST_FORWARD',
  });
  expect(await invoke('git:pull', mine.path)).toEqual({ success: true });
  expect(await invoke('git:push', mine.path)).toEqual({ success: true });

  await invoke('git:createBranch', mine.path, 'topic');
  expect(await invoke('git:push', mine.path)).toEqual({ success: true });
  expect(mine.git('rev-parse', '--abbrev-ref', '@{upstream}')).toBe('origin/topic');
  expect(heard.some(({ channel }) => channel === 'git:progress')).toBe(true);
  expect(await invoke('git:push', repository().path)).toMatchObject({ errorCode: 'NO_REMOTE' });
});

test('a pull that meets other changes leaves the conflict to the user', async () => {
  const { invoke } = startHost();
  const { mine, theirs } = twoClones();
  theirs.commit({ 'plan.md': 'theirs\n' });
  theirs.git('push', '--quiet');
  mine.commit({ 'plan.md': 'mine\n' });

  expect(await invoke('git:pull', mine.path)).toEqual({ success: true, hasConflicts: true });
  expect(await invoke('git:getMergeState', mine.path)).toMatchObject({
    state: 'merging',
    currentBranch: 'main',
    mergingBranch: 'main',
    conflictedFiles: [{ path: 'plan.md', isBinary: false, index: 'U', working: 'U' }],
  });
  mine.git('merge', '--abort');

  await invoke('git:pull', mine.path, undefined, undefined, true);
  expect(await invoke('git:getMergeState', mine.path)).toMatchObject({
    state: 'rebasing',
    mergingBranch: 'main',
    ontoBranch: 'origin/main',
    sourceCommit: { message: 'plan.md' },
    rebaseStep: 1,
    rebaseTotalSteps: 1,
  });
});

test('a running network operation can be cancelled, and what waits behind it goes on', async () => {
  const { invoke, heard } = startHost();
  const { mine } = twoClones();
  // A remote that takes the connection and then says nothing.
  vi.stubEnv('GIT_SSH_COMMAND', 'sleep 9; true');
  mine.git('remote', 'set-url', 'origin', 'git@example.com:garden');
  const fetching = invoke('git:fetch', mine.path);
  const staging = invoke('git:stageAll', mine.path);

  await expect
    .poll(() => invoke('git:queueStatus', mine.path))
    .toEqual({
      depth: 2,
      current: 'fetch',
      queued: ['add'],
    });
  await new Promise((resolve) => setTimeout(resolve, 200));
  await invoke('git:cancelOp', mine.path);
  vi.unstubAllEnvs();

  expect(await fetching).toMatchObject({ success: false, errorCode: 'OP_CANCELLED' });
  expect(await staging).toEqual({ success: true });
  expect(heard.filter(({ channel }) => channel === 'git:queueChanged').at(-1)?.args).toEqual([
    { projectPath: mine.path, depth: 0, queued: [] },
  ]);
});

test('a refused login is asked for in the app instead of a terminal that nobody sees', async () => {
  const { invoke, heard } = startHost();
  const { mine } = twoClones();
  vi.stubEnv(
    'GIT_SSH_COMMAND',
    'echo "git@example.com: Permission denied (publickey)." >&2; false',
  );
  mine.git('remote', 'set-url', 'origin', 'git@example.com:garden');

  expect(await invoke('git:push', mine.path)).toMatchObject({ errorCode: 'AUTH_FAILED' });
  vi.unstubAllEnvs();
  expect(heard.find(({ channel }) => channel === 'git:credentialRequired')?.args).toEqual([
    { projectPath: mine.path, host: 'example.com', operation: 'push' },
  ]);
});

test('no name from outside becomes an option or a program', async () => {
  const { invoke } = startHost();
  const { mine } = twoClones();
  const trap = join(mine.path, 'trap');
  const program = `--upload-pack=touch ${trap}`;

  const answers = await Promise.all([
    invoke('git:fetch', mine.path, program),
    invoke('git:pull', mine.path, 'origin', program),
    invoke('git:push', mine.path, `--receive-pack=touch ${trap}`),
    invoke('git:checkout', mine.path, '--orphan=x'),
    invoke('git:createBranch', mine.path, 'y', '--orphan'),
    invoke('git:clone', `ext::touch ${trap}`, join(mine.path, 'clone')),
    invoke('git:clone', mine.path, join(mine.path, 'clone'), { branch: program }),
  ]);

  expect(answers.map(({ success }) => success)).toEqual(answers.map(() => false));
  expect(existsSync(trap)).toBe(false);
});

test('a clone lands in exactly the folder that was asked for', async () => {
  const { invoke, heard } = startHost();
  const { remote } = twoClones();
  const target = join(temporaryFolder(), 'a "new" place');

  expect(await invoke('git:clone', ` file://${remote.path} `, target)).toEqual({
    success: true,
    path: target,
  });
  expect(readFileSync(join(target, 'plan.md'), 'utf8')).toBe('first\n');
  expect(heard.find(({ channel }) => channel === 'git:progress')?.args).toMatchObject([
    { projectPath: target, operation: 'clone' },
  ]);
});

test('a lock that another program holds for a moment is waited for, one that stays is named', async () => {
  const { invoke } = startHost();
  const { path, write } = repository();
  const lock = join(path, '.git/index.lock');
  write({ 'a.txt': 'a' });
  writeFileSync(lock, '');
  setTimeout(() => rmSync(lock), 400);
  expect(await invoke('git:stageAll', path)).toEqual({ success: true });

  writeFileSync(lock, '');
  expect(await invoke('git:stageAll', path)).toMatchObject({
    errorCode: 'STALE_LOCK',
    error: expect.stringContaining(lock),
  });
});
