/*
 * Drives the history, comparison, search and blame channels against small repositories made by
 * real git. Each test builds a known chain of commits, keeps their hashes, and compares the
 * answers with them. The commits are shaped for the awkward cases: a renamed file with quotes in
 * its name, a merge with two differing parents, and lines without a commit.
 */
import { expect, test } from 'vitest';
import { repository } from '../test/repository';
import { startTestHost } from '../test/testHost';
import { startGit } from './startGit';

const startHost = () => startTestHost({ services: [startGit] });

test('the history of a file follows its names, and each commit shows what it did to it', async () => {
  const { invoke } = startHost();
  const { path, git, commit } = repository();
  // Quotes and a letter beyond ASCII make git escape the name in its usual output, so this passes
  // only where names are read unescaped.
  const first = commit({ 'old "ä".txt': 'one\ntwo\nthree\nfour\n' });
  const second = commit({ 'old "ä".txt': 'one\ntwo\nthree\n4\n' });
  git('mv', 'old "ä".txt', 'new.txt');
  // Three of four lines stay the same, which is alike enough for git to count a rename.
  const third = commit({ 'new.txt': 'ONE\ntwo\nthree\n4\n' });
  const hunks = async (hash: string) => {
    const answer = await invoke('git:fileDiffAtCommit', path, 'new.txt', hash);
    const diff = answer.success ? answer.diff : answer.error;
    // Cuts off the header with its names and hashes. An error text without "@@" shrinks to its
    // last character and fails the comparison.
    return diff.slice(diff.indexOf('@@'));
  };

  const history = await invoke('git:fileHistory', path, 'new.txt');
  expect(history.success && history.commits.map(({ hash }) => hash)).toEqual([
    third,
    second,
    first,
  ]);
  // Asked for as new.txt, although the file had its old name in this commit and the next.
  expect(await hunks(first)).toBe('@@ -0,0 +1,4 @@\n+one\n+two\n+three\n+four\n');
  expect(await hunks(second)).toBe('@@ -1,4 +1,4 @@\n one\n two\n three\n-four\n+4\n');
  expect(await hunks(third)).toBe('@@ -1,4 +1,4 @@\n-one\n+ONE\n two\n three\n 4\n');
  expect(await invoke('git:commitDetails', path, 'HEAD')).toMatchObject({
    commit: {
      ...{ hash: third, parents: [second], refs: ['HEAD -> main'], message: 'new.txt', body: '' },
      files: [{ path: 'new.txt', status: 'R', added: 1, removed: 1 }],
    },
  });
});

test('a merge is shown with both parents, and with what it brought', async () => {
  const { invoke } = startHost();
  const { path, git, commit } = repository();
  const base = commit({ 'a.txt': '' });
  git('checkout', '--quiet', '-b', 'topic');
  const topic = commit({ 'b.txt': 'b\n' });
  git('checkout', '--quiet', 'main');
  // With a commit on each side the merge cannot be a fast-forward, so it gets a commit with two
  // parents.
  const main = commit({ 'c.txt': 'c\n' });

  // c.txt is missing from the files because they are compared with the point where the branches
  // parted, not with main.
  expect(await invoke('git:compareBranches', path, 'main', 'topic')).toMatchObject({
    ahead: [{ hash: topic }],
    behind: [{ hash: main }],
    files: [{ path: 'b.txt', status: 'A', added: 1, removed: 0 }],
  });
  git('merge', '--quiet', '--no-edit', 'topic');
  git('tag', 'v1');
  const graph = await invoke('git:logWithGraph', path, 2, 0);
  // The branch merged into comes first among the parents, and the diffs below rely on that.
  expect(graph.success && graph.commits[0]).toMatchObject({
    parents: [main, topic],
    refs: ['HEAD -> main', 'tag: v1'],
  });
  expect(await invoke('git:commitDetails', path, 'v1')).toMatchObject({
    commit: { files: [{ path: 'b.txt' }] },
  });
  const diff = await invoke('git:commitDiff', path, 'v1');
  expect(diff.success && diff.diff).toContain('+++ b/b.txt');
  expect(diff.success && diff.diff).not.toContain('c.txt');
  expect(await invoke('git:searchCommits', path, 'B.TXT')).toMatchObject({
    commits: [{ hash: topic }],
  });
  // No message contains these eight characters; the commit is found by its hash.
  expect(await invoke('git:searchCommits', path, base.slice(0, 8))).toMatchObject({
    commits: [{ hash: base }],
  });
  // There is no remote here, so no remote branch can contain the commit.
  expect(await invoke('git:isCommitPushed', path, 'HEAD')).toMatchObject({ pushed: false });
  expect(await invoke('git:verifyCommitSignature', path, 'HEAD')).toEqual({
    ...{ success: true, signature: 'none', signer: null },
  });
  expect(await invoke('git:reflog', path, 1)).toMatchObject({
    entries: [{ selector: 'HEAD@{0}', message: expect.stringContaining('merge topic') }],
  });
});

test('every line is blamed on its commit, changed ones on none', async () => {
  const { invoke } = startHost();
  const { path, git, write, commit } = repository();
  // A leading tab, an empty line and a carriage return must all come through unchanged.
  const first = commit({ 'a.txt': '\tone\n\ntwo\r\n' });
  git('config', 'user.name', 'Grace');
  const second = commit({ 'a.txt': '\tone\n\ntwo\r\nthree\n' });
  // The last line is not committed and has no line break, so it gets the hash of zeros.
  write({ 'a.txt': '\tone\n\ntwo\r\nthree\nfour' });

  const answer = await invoke('git:blame', path, 'a.txt');

  const short = answer.success ? answer.lines : [];
  expect(short.map(({ line, hash, author, content }) => [line, hash, author, content])).toEqual([
    [1, first, 'Ada', '\tone'],
    [2, first, 'Ada', ''],
    [3, first, 'Ada', 'two\r'],
    [4, second, 'Grace', 'three'],
    [5, '0'.repeat(40), 'Not Committed Yet', 'four'],
  ]);
  // Compared as moments, since the same time can be written with different offsets.
  expect(Date.parse(short[0]?.date ?? '')).toBe(
    Date.parse(git('log', '-1', '--format=%aI', first)),
  );
  expect(await invoke('git:blameRange', path, 'a.txt', 4, 4)).toMatchObject({
    lines: [{ line: 4, summary: 'a.txt' }],
  });
});
