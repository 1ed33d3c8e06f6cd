/*
 * Checks staging, unstaging and discarding, for whole files, hunks and single lines, against real
 * repositories. Each test puts the commit, the index and the working tree into a known state,
 * sends requests to a host of its own, and compares what git and the disk then hold. The cases
 * turn on what must not be lost or touched: odd names, conflicts, submodules, converted line ends
 * and paths outside the repository.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { repository } from '../test/repository';
import { startTestHost } from '../test/testHost';
import { startGit } from './startGit';

const startHost = () => startTestHost({ services: [startGit] });
/**
 * Each name is a trap: quotes and line breaks that git escapes in its output, a name like an
 * option, one that begins like pathspec magic, and one that would match other files as a pattern.
 */
const NAMES = ['old "name".txt', '日本\n.txt', '-n', ':(top)x', 'deep/er/*.txt'];

test('files are staged, taken back and discarded under any name, new and deleted ones as well', async () => {
  const { invoke } = startHost();
  const { path, git, write, commit } = repository();
  commit(Object.fromEntries([...NAMES, 'gone.txt', 'stays.txt'].map((name) => [name, 'first\n'])));
  // "gone.txt" is deleted and "new.txt" is untracked, so the chosen files cover changed, deleted
  // and new ones. "stays.txt" changes too but is never chosen, and must keep its change.
  write(Object.fromEntries([...NAMES, 'new.txt', 'stays.txt'].map((name) => [name, 'second\n'])));
  rmSync(join(path, 'gone.txt'));
  const chosen = [...NAMES, 'gone.txt', 'new.txt'];
  // With `-z` names come unescaped, each ended by a zero byte; the filter drops the empty piece
  // after the last one.
  const staged = () => git('diff', '--cached', '--name-only', '-z').split('\0').filter(Boolean);

  expect(await invoke('git:add', path, chosen)).toEqual({ success: true });
  expect(staged().sort()).toEqual([...chosen].sort());
  expect(await invoke('git:unstage', path, chosen)).toEqual({ success: true });
  expect(staged()).toEqual([]);

  await invoke('git:add', path, ['-n']);
  // Now the commit has "first", the index "second" and the file "third". Discarding goes back to
  // the index, so "second" is expected and the staged change remains.
  writeFileSync(join(path, '-n'), 'third\n');
  expect(await invoke('git:discardFiles', path, chosen)).toEqual({ success: true });
  expect(git('status', '--porcelain')).toBe('M  -n\n M stays.txt');
  expect(readFileSync(join(path, '-n'), 'utf8')).toBe('second\n');
});

test('before the first commit, and of a renamed file, everything that was staged is taken back', async () => {
  const { invoke } = startHost();
  const { path, git, write, commit } = repository();
  write({ 'a.txt': 'a text to know it by\n' });
  await invoke('git:add', path, ['a.txt']);
  // There is no HEAD yet to take the old entry from, so the file must simply leave the index.
  await invoke('git:unstage', path, ['a.txt']);
  expect(git('status', '--porcelain')).toBe('?? a.txt');

  commit({ 'a.txt': 'a text to know it by\n' });
  git('mv', 'a.txt', 'b.txt');
  // A staged rename is a deletion and an addition. Only the new name is given, yet the deletion of
  // "a.txt" must be taken back as well.
  await invoke('git:unstage', path, ['b.txt']);
  expect(git('status', '--porcelain')).toBe(' D a.txt\n?? b.txt');
});

test('whole folders are staged, taken back and discarded, but for new files in them', async () => {
  const { invoke } = startHost();
  const { path, git, write, commit } = repository();
  commit({ 'app/a.txt': 'a', 'app/deep/b.txt': 'b', 'c.txt': 'c' });
  write({ 'app/a.txt': 'A', 'app/deep/b.txt': 'B', 'app/new.txt': 'new', 'c.txt': 'C' });

  await invoke('git:add', path, ['app/']);
  expect(git('status', '--short')).toBe(
    'M  app/a.txt\nM  app/deep/b.txt\nA  app/new.txt\n M c.txt',
  );
  // Here the request comes from a folder inside the repository, and "." means that folder.
  await invoke('git:unstage', join(path, 'app'), ['.']);
  // A folder stands for its tracked files only. "app/new.txt" stays, although a new file that is
  // named itself is removed, as the first test shows.
  expect(await invoke('git:discardFiles', path, ['.'])).toEqual({ success: true });
  expect(git('status', '--short')).toBe('?? app/new.txt');
  // A mistyped name matches nothing, and that must be reported rather than pass for success.
  expect(await invoke('git:discardFiles', path, ['app/nwe.txt'])).toMatchObject({ success: false });
});

test('a conflict is never staged with its markers, and never taken for an ordinary change', async () => {
  const { invoke } = startHost();
  const { path, git, write, commit } = repository();
  commit({ 'a.txt': 'first' });
  git('checkout', '--quiet', '-b', 'topic');
  commit({ 'a.txt': 'topic' });
  git('checkout', '--quiet', 'main');
  commit({ 'a.txt': 'main' });
  // git ends with an error on a conflict, and leaves "a.txt" unmerged in the index.
  expect(() => git('merge', 'topic')).toThrow();
  write({ 'b.txt': 'b' });
  git('add', 'b.txt');

  const refused = { success: false, error: 'Resolve the conflicted files first.' };
  expect(await invoke('git:stageAll', path)).toMatchObject(refused);
  // One conflicted file refuses the whole list, even though "b.txt" alone could be staged.
  expect(await invoke('git:add', path, ['b.txt', 'a.txt'])).toMatchObject(refused);
  expect(await invoke('git:discardFiles', path, ['a.txt'])).toMatchObject(refused);
  // Taking everything back must spare the conflict: "b.txt" leaves the index while "a.txt" stays
  // "UU".
  expect(await invoke('git:unstageAll', path)).toEqual({ success: true });
  expect(git('status', '--porcelain')).toBe('UU a.txt\n?? b.txt');
});

test('a file that was only announced to git is not emptied', async () => {
  const { invoke } = startHost();
  const { path, git, write } = repository();
  write({ 'a.txt': 'the only copy' });
  // The index now knows the name but holds no content for it, so restoring from the index would
  // leave an empty file.
  git('add', '--intent-to-add', 'a.txt');

  expect(await invoke('git:discardFiles', path, ['a.txt'])).toMatchObject({ success: false });
  expect(readFileSync(join(path, 'a.txt'), 'utf8')).toBe('the only copy');
});

test('a submodule counts by its commit, which is staged, and is never thrown away', async () => {
  const { invoke } = startHost();
  const { path, git } = repository();
  // A repository inside the other one; adding it records only the commit it is at.
  const sub = repository(join(path, 'sub'));
  sub.commit({ 'a.txt': 'a' });
  git('add', 'sub');
  git('commit', '--quiet', '--message', 'With a submodule');
  // A change inside that is not committed there leaves the recorded commit as it was, so the
  // status lists nothing.
  sub.write({ 'a.txt': 'changed' });
  expect(await invoke('git:status', path)).toMatchObject({ status: { files: [] } });

  sub.commit({ 'b.txt': 'b' });
  const answer = await invoke('git:diff', path, 'sub');
  // Hunk requests take the text from "@@" on, without the file header. If the diff fails, its
  // error stands in and the next expectation shows it.
  const hunk = answer.success ? answer.diff.slice(answer.diff.indexOf('@@')) : answer.error;
  const kept = { success: false, error: expect.stringContaining('a repository of its own') };
  expect(await invoke('git:discardFiles', path, ['sub'])).toMatchObject(kept);
  expect(await invoke('git:discardHunk', path, 'sub', hunk)).toMatchObject(kept);
  const state = () => git('status', '--porcelain', '--untracked-files=no').trimEnd();
  expect(await invoke('git:add', path, ['sub'])).toEqual({ success: true });
  expect(state()).toBe('M  sub');
  expect(await invoke('git:unstageHunk', path, 'sub', hunk)).toEqual({ success: true });
  expect(state()).toBe(' M sub');
  expect(await invoke('git:stageHunk', path, 'sub', hunk)).toEqual({ success: true });
  expect(state()).toBe('M  sub');
});

test('a change is taken back in a file whose line ends git converts', async () => {
  const { invoke } = startHost();
  const { path, git, write, commit } = repository();
  // git stores these lines with "\n" while the file has "\r\n". The hunk must still fit, and the
  // file must get its own line ends back.
  git('config', 'core.autocrlf', 'true');
  commit({ 'a.txt': 'one\r\ntwo\r\n' });
  write({ 'a.txt': 'one\r\nTWO\r\n' });
  const answer = await invoke('git:diff', path, 'a.txt');
  const hunk = answer.success ? answer.diff.slice(answer.diff.indexOf('@@')) : answer.error;
  expect(await invoke('git:discardHunk', path, 'a.txt', hunk)).toEqual({ success: true });
  expect(readFileSync(join(path, 'a.txt'), 'utf8')).toBe('one\r\ntwo\r\n');
});

test('a path outside the repository, or in its own folder, is refused before any file is touched', async () => {
  const { invoke } = startHost();
  const { path, write } = repository();
  write({ 'a.txt': 'a' });

  // The good path comes first and "a.txt" is untracked, so it would be gone if the files were
  // handled before all paths were checked. "x/../../a" begins inside and climbs out.
  for (const bad of ['../a.txt', '/etc/passwd', '.git/config', 'x/../../a', '', 'a\0b']) {
    expect(await invoke('git:discardFiles', path, ['a.txt', bad])).toMatchObject({
      success: false,
    });
  }
  expect(existsSync(join(path, 'a.txt'))).toBe(true);
});

const LINES = Array.from({ length: 12 }, (_, index) => `line ${index + 1}`);
const text = (lines: readonly string[], end = '\n') => lines.join(end) + end;

test('single lines are staged, taken back and discarded, and the others stay as they are', async () => {
  const { invoke } = startHost();
  const { path, git, write, commit } = repository();
  commit({ 'a.txt': text(LINES) });
  write({ 'a.txt': text([...LINES.slice(0, 11), 'LAST', 'more']) });

  const stage = '@@ -9,4 +9,5 @@\n line 9\n line 10\n line 11\n line 12\n+more\n';
  expect(await invoke('git:stageHunk', path, 'a.txt', stage)).toEqual({ success: true });
  expect(git('show', ':a.txt')).toBe([...LINES, 'more'].join('\n'));

  // The hunk reads in the direction of the staged diff; unstaging applies it backwards and removes
  // "more".
  const back = '@@ -10,3 +10,4 @@\n line 10\n line 11\n line 12\n+more\n';
  expect(await invoke('git:unstageHunk', path, 'a.txt', back)).toEqual({ success: true });
  expect(git('diff', '--cached')).toBe('');

  const discard = '@@ -9,5 +9,5 @@\n line 9\n line 10\n line 11\n-line 12\n+LAST\n more\n';
  expect(await invoke('git:discardHunk', path, 'a.txt', discard)).toEqual({ success: true });
  expect(readFileSync(join(path, 'a.txt'), 'utf8')).toBe(text([...LINES, 'more']));
  // "LAST" is gone by now, so the same hunk no longer fits.
  expect(await invoke('git:discardHunk', path, 'a.txt', discard)).toMatchObject({
    errorCode: 'HUNK_APPLY_FAILED',
  });
});

test('lines of new and deleted files come and go with their file', async () => {
  const { invoke } = startHost();
  const { path, git, write, commit } = repository();
  commit({ 'old.txt': 'a\nb\n' });
  rmSync(join(path, 'old.txt'));
  write({ 'new.sh': 'a\nb\n' });
  chmodSync(join(path, 'new.sh'), 0o755);
  const added = '@@ -0,0 +0,2 @@\n+a\n+b\n';
  const removed = '@@ -1,2 +1,0 @@\n-a\n-b\n';

  // The first line alone brings the new file into the index, and the entry must take over the
  // executable bit.
  await invoke('git:stageHunk', path, 'new.sh', '@@ -0,0 +0,1 @@\n+a\n');
  expect(git('ls-files', '--stage', 'new.sh')).toMatch(/^100755/);
  expect(git('show', ':new.sh')).toBe('a');
  await invoke('git:stageHunk', path, 'new.sh', '@@ -1,1 +1,2 @@\n a\n+b\n');
  // With its last line staged as removed, the file itself is staged as deleted, not as empty.
  await invoke('git:stageHunk', path, 'old.txt', removed);
  expect(git('status', '--porcelain', '--no-renames')).toBe('A  new.sh\nD  old.txt');

  // The reverse holds as well: without any line left the new file leaves the index and is
  // untracked again.
  await invoke('git:unstageHunk', path, 'new.sh', '@@ -1,0 +1,2 @@\n+a\n+b\n');
  await invoke('git:unstageHunk', path, 'old.txt', '@@ -0,2 +0,0 @@\n-a\n-b\n');
  expect(git('status', '--porcelain')).toBe(' D old.txt\n?? new.sh');

  // Only the deletion of "b" is discarded, so the file comes back with that single line.
  await invoke('git:discardHunk', path, 'old.txt', '@@ -0,1 +0,0 @@\n-b\n');
  expect(readFileSync(join(path, 'old.txt'), 'utf8')).toBe('b\n');
  // Discarding every line of an untracked file is refused with a pointer to another action, and
  // its four bytes stay.
  expect(await invoke('git:discardHunk', path, 'new.sh', added)).toMatchObject({
    error: expect.stringContaining('"Discard file"'),
  });
  expect(statSync(join(path, 'new.sh')).size).toBe(4);
});

test.each([
  [4, 4, 'one\ntwo\nthree\nfour\nFIVE\n'],
  [1, 3, 'ONE\nthree\nfour\nfive\n'], // "two" has gone along with "one"
  [5, 9, 'one\ntwo\nthree\nfour\nfive\nsix'],
] as const)(
  'of the changed lines, %i to %i are staged and taken back',
  async (from, to, staged) => {
    const { invoke } = startHost();
    const { path, git, write, commit } = repository();
    commit({ 'a.txt': 'one\ntwo\nthree\nfour\nfive\n' });
    write({ 'a.txt': 'ONE\nthree\nfour\nFIVE\nsix' });
    // A user's own setting for less context must not change the result.
    git('config', 'diff.context', '0');
    // Run directly, because the final line end matters here and the helper's output comes without
    // it.
    const index = () => execFileSync('git', ['show', ':a.txt'], { cwd: path, encoding: 'utf8' });

    expect(await invoke('git:stageLines', path, 'a.txt', from, to)).toEqual({ success: true });
    expect(index()).toBe(staged);
    expect(await invoke('git:unstageLines', path, 'a.txt', 1, 9)).toEqual({ success: true });
    expect(git('diff', '--cached')).toBe('');
  },
);
