/*
 * Runs the requests that rewrite history against real repositories, and reads the outcome back
 * with git itself. Each test starts a host of its own and takes a fresh chain of four commits, so
 * the steps within a test build on each other but the tests do not. Subjects are compared newest
 * first, as the log prints them.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { repository } from '../test/repository';
import { startTestHost } from '../test/testHost';
import { startGit } from './startGit';

const startHost = () => startTestHost({ services: [startGit] });

/** Commits a, b, c and d, each with a file of its name, and a change that nobody has committed. */
function fourCommits() {
  const project = repository();
  // The commits are made in order, so `a` is the root and `d` is HEAD.
  const [a = '', b = '', c = '', d = ''] = ['a', 'b', 'c', 'd'].map((name) =>
    project.commit({ [name]: name }),
  );
  const subjects = () => project.git('log', '--format=%s').split('\n');
  return { ...project, a, b, c, d, subjects };
}

test('words and authors of old commits change without touching a file, and merges stay', async () => {
  const { invoke } = startHost();
  const { path, git, commit, write, a, b, subjects } = fourCommits();
  // The side branch leaves at `b`, so a new name for `b` must reach `c`, `d`, `e` and the merge
  // that joins them.
  git('checkout', '--quiet', '-b', 'side', b);
  commit({ e: 'e' });
  git('checkout', '--quiet', 'main');
  git('merge', '--quiet', '--no-edit', 'side');
  const tree = git('rev-parse', 'HEAD^{tree}');
  // Left uncommitted on purpose: it must still be there at the end, as " M a".
  write({ a: 'changed' });

  expect(await invoke('git:rewordCommit', path, b, 'Bé\n\n# no comment')).toEqual({
    success: true,
  });
  const author = { name: 'Grace Ü.', email: 'grace@example.com' };
  // The old name of `a` still holds here, because rewording `b` renamed only `b` and what follows
  // it. The other way round, `b` would have a new name by now.
  expect(await invoke('git:rewriteCommitAuthor', path, a, author)).toEqual({ success: true });

  expect(subjects().sort()).toEqual(['Bé', "Merge branch 'side'", 'a', 'c', 'd', 'e']);
  expect(git('log', '--format=%an <%ae>', '--max-parents=0')).toBe('Grace Ü. <grace@example.com>');
  expect(git('log', '--merges', '--format=%P').split(' ')).toHaveLength(2);
  expect(git('rev-parse', 'HEAD^{tree}')).toBe(tree);
  expect(git('status', '--porcelain')).toBe(' M a');
  git('fsck', '--strict');
  // Only the checked out branch has moved; `side` still names the old `e`, which is no longer part
  // of it.
  expect(await invoke('git:rewordCommit', path, git('rev-parse', 'side'), 'x')).toMatchObject({
    success: false,
  });
});

test('the newest commits become one, the last one is undone, and a checkpoint takes everything', async () => {
  const { invoke } = startHost();
  const { path, git, write, subjects } = fourCommits();
  expect(await invoke('git:squashCommits', path, 3, 'Three in one')).toEqual({ success: true });
  expect(subjects()).toEqual(['Three in one', 'a']);
  expect(git('status', '--porcelain')).toBe('');
  await invoke('git:undoLastCommit', path);
  expect(git('status', '--porcelain')).toBe('A  b\nA  c\nA  d');
  // `b` and `d` are staged too, and must stay out of this commit.
  await invoke('git:commitSingleFile', path, 'c', 'Only c');
  expect(git('show', '--format=%s', '--name-only')).toBe('Only c\n\nc');
  write({ new: '' });
  expect(await invoke('git:autoCommitCheckpoint', path)).toMatchObject({
    hash: git('rev-parse', 'HEAD'),
  });
  // Nothing has changed since the first checkpoint, which is a success without a commit.
  expect(await invoke('git:autoCommitCheckpoint', path)).toEqual({ success: true, hash: null });
  await invoke('git:amendCommit', path, 'New words');
  // Without new words the amended commit keeps those it has.
  await invoke('git:amendCommit', path);
  expect(subjects()).toEqual(['New words', 'Only c', 'a']);
  await invoke('git:resetToCommit', path, 'HEAD~2', 'soft');
  // This undoes the root commit, which has no parent to go back to, so all files end up staged as
  // new.
  await invoke('git:undoLastCommit', path);
  expect(git('status', '--porcelain')).toBe('A  a\nA  b\nA  c\nA  d\nA  new');
});

test('commits are replayed by a list, with new words, and none is lost to a list that is too old', async () => {
  const { invoke } = startHost();
  const { path, commit, a, b, c, d, subjects } = fourCommits();
  const todos = [
    { hash: d, action: 'reword', message: 'D is first' },
    { hash: b, action: 'pick' },
    { hash: c, action: 'squash', message: 'B and C' },
  ] as const;
  // The list was made before this commit and does not name it, so following the list would lose
  // `e`.
  const e = commit({ e: 'e' });
  expect(await invoke('git:interactiveRebase', path, a, todos)).toMatchObject({ success: false });

  const all = [...todos, { hash: e, action: 'drop' } as const];
  expect(await invoke('git:interactiveRebase', path, a, all)).toEqual({ success: true });
  expect(subjects()).toEqual(['B and C', 'D is first', 'a']);
});

test('a commit is dropped, unless a later one builds on it', async () => {
  const { invoke } = startHost();
  const { path, commit, a, b, subjects } = fourCommits();
  expect(await invoke('git:dropCommit', path, b)).toEqual({ success: true });
  expect(subjects()).toEqual(['d', 'c', 'a']);
  expect(await invoke('git:dropCommit', path, a)).toMatchObject({ success: false });
  // "third" replaces "second", so without this commit the later one cannot be applied. That counts
  // as success with conflicts, and aborting must bring back "third".
  const c = commit({ c: 'second' });
  commit({ c: 'third' });
  expect(await invoke('git:dropCommit', path, c)).toEqual({ success: true, hasConflicts: true });
  await invoke('git:abortMerge', path);
  expect(readFileSync(join(path, 'c'), 'utf8')).toBe('third');
});
