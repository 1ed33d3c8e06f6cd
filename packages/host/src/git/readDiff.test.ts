/*
 * Checks the diffs, line counts, file contents and single-file status that the host reads from
 * real repositories. The first tests share a repository whose changes lie in the folder "app",
 * partly staged, and ask from that folder, so names in the answers begin there. The last test
 * fills a configuration with programs that leave a trace when run, and then reads through many
 * channels at once.
 */
import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { repository } from '../test/repository';
import { startTestHost } from '../test/testHost';
import { startGit } from './startGit';

/** A repository with a change of every kind, and a configuration that wants other diffs than a page can read. */
function changedRepository() {
  const project = repository();
  const { path, git, write, commit } = project;
  commit({
    'app/edited.txt': 'a\r\nb\r\n',
    'app/staged.txt': 'a\n',
    'app/gone.txt': 'a\n',
    'app/old name.txt': 'one\ntwo\nthree\nfour\nfive\nsix\n',
    'app/picture.png': 'a\0b',
  });
  // What is written here gets staged below. Five of six lines stay the same, so git still sees the
  // move as a rename.
  write({ 'app/staged.txt': 'b\n', 'app/old name.txt': 'one\ntwo\nthree\nfour\nfive\nSIX\n' });
  git('mv', 'app/old name.txt', 'app/neuer Näme.txt');
  git('add', '--all');
  // These writes come after `git add` and stay unstaged. "new.txt" is untracked and has no line
  // break at its end.
  write({ 'app/edited.txt': 'a\r\nB\r\n', 'app/new.txt': 'x\ny', 'app/picture.png': 'a\0c' });
  rmSync(join(path, 'app/gone.txt'));
  // These settings change or remove the "a/" and "b/" before paths, or cut the paths to the
  // current folder; the test expects "a/app/" all the same.
  for (const setting of ['diff.noprefix', 'diff.mnemonicPrefix', 'diff.relative']) {
    git('config', setting, 'true');
  }
  git('config', 'color.ui', 'always');
  // Zero context would leave only the changed lines in a hunk, while the expected hunks have up to
  // three lines around them.
  git('config', 'diff.context', '0');
  return project;
}

test.each([
  ['edited.txt', false, '@@ -1,2 +1,2 @@\n a\r\n-b\r\n+B\r\n'],
  ['staged.txt', false, ''],
  ['staged.txt', true, '@@ -1 +1 @@\n-a\n+b\n'],
  ['gone.txt', false, '@@ -1 +0,0 @@\n-a\n'],
  ['new.txt', false, '@@ -0,0 +1,2 @@\n+x\n+y\n\\ No newline at end of file\n'],
  ['neuer Näme.txt', true, '@@ -3,4 +3,4 @@ two\n three\n four\n five\n-six\n+SIX\n'],
])('the diff of "%s" (staged: %s) is the text of its changes', async (name, staged, hunks) => {
  const { invoke } = startTestHost({ services: [startGit] });
  const folder = join(changedRepository().path, 'app');

  const answer = await invoke('git:diff', folder, name, staged);

  const diff = answer.success ? answer.diff : answer.error;
  // Without a hunk indexOf gives -1. An empty diff stays empty then, while an error message leaves
  // its last character and fails the comparison.
  expect(diff.slice(diff.indexOf('@@'))).toBe(hunks);
  if (hunks) expect(diff).toMatch(new RegExp(`^diff --git a/app/.+ b/app/${name}\n`));
});

test('line counts go from HEAD to the disk, and tell of binary files that they have none', async () => {
  const { invoke } = startTestHost({ services: [startGit] });
  const { path, git } = changedRepository();
  const folder = join(path, 'app');
  const counts = (added: number, removed: number) => ({ added, removed });

  // The staged change counts as well, and so does the untracked file: "x\ny" is two added lines
  // even without a final line break.
  expect(await invoke('git:diffStat', folder)).toEqual({
    success: true,
    stats: {
      'edited.txt': counts(1, 1),
      'staged.txt': counts(1, 1),
      'gone.txt': counts(0, 1),
      'new.txt': counts(2, 0),
      'neuer Näme.txt': counts(1, 1),
      'picture.png': counts(0, 0),
    },
  });
  expect(await invoke('git:diff', folder, 'picture.png')).toMatchObject({
    isBinary: true,
    isImage: true,
  });
  expect(await invoke('git:fileAtRef', folder, 'HEAD', 'edited.txt')).toEqual({
    success: true,
    content: 'a\r\nb\r\n',
  });
  expect(await invoke('git:fileAtRef', folder, 'HEAD', 'new.txt')).toMatchObject({
    success: false,
  });
  expect(await invoke('git:statusFile', folder, 'gone.txt')).toEqual({
    success: true,
    file: { path: 'gone.txt', index: ' ', working_dir: 'D' },
  });
  // After the reset the file is as HEAD has it, so its status is null, which is still a success.
  git('reset', '--quiet', '--hard');
  expect(await invoke('git:statusFile', folder, 'gone.txt')).toEqual({ success: true, file: null });
});

test('looking at a repository runs nothing that its own configuration names', async () => {
  const { invoke } = startTestHost({ services: [startGit] });
  const { path, git, write, commit } = repository();
  const trap = join(temporaryFolder(), 'trap');
  // The program leaves the trap file behind, then passes its input on, as a filter has to.
  const program = `touch "${trap}"; cat`;
  // The filter's name contains an equals sign. `git -c name=value` splits at the first one, so
  // this name cannot be overridden that way.
  commit({ 'a.txt': 'a\n', '.gitattributes': '*.txt filter=x=y diff=bad\n' });
  const hash = git('rev-parse', 'HEAD');
  const sub = repository(join(path, 'sub'));
  sub.commit({ 's.txt': 's' });
  git('add', 'sub');
  // Git looks into a nested repository for its status, and there this second configuration
  // applies.
  sub.git('config', 'core.fsmonitor', program);
  for (const name of ['reference-transaction', 'post-index-change']) {
    writeFileSync(join(path, '.git/hooks', name), `#!/bin/sh\n${program}\n`, { mode: 0o755 });
  }
  // The commits are made before these settings, so the preparation does not spring the trap
  // itself.
  for (const [key, value] of [
    ['core.fsmonitor', program],
    ['core.pager', program],
    ['core.sshCommand', program],
    ['gpg.program', program],
    ['log.showSignature', 'true'],
    ['filter.x=y.clean', program],
    ['filter.x=y.required', 'true'],
    ['diff.external', program],
    ['diff.bad.textconv', program],
    ['diff.bad.command', program],
    // Missing objects would be fetched with whatever the remote's address names.
    ['remote.origin.url', `ext::sh -c touch% ${trap}`],
    ['remote.origin.promisor', 'true'],
    ['protocol.ext.allow', 'always'],
    ['core.repositoryFormatVersion', '1'],
    ['extensions.partialClone', 'origin'],
  ] as const) {
    git('config', key, value);
  }
  // A changed file gives git a reason to run the clean filter and the diff programs.
  write({ 'a.txt': 'b\n', 'new.txt': 'new\n' });

  // The hash of repeated "deadbeef" names an object that is not there, which would make git fetch
  // it from the remote set above.
  await Promise.all([
    invoke('git:status', path),
    invoke('git:statusFile', path, 'a.txt'),
    invoke('git:diff', path, 'a.txt'),
    invoke('git:diff', path, 'a.txt', true),
    invoke('git:diff', path, 'new.txt'),
    invoke('git:diff', path, 'sub'),
    invoke('git:diffStat', path),
    invoke('git:fileAtRef', path, 'deadbeef'.repeat(5), 'a.txt'),
    invoke('git:fileAtRef', path, hash, 'a.txt'),
    invoke('git:log', path),
    invoke('git:branches', path),
    invoke('git:getMergeState', path),
  ]);
  // This has to come before the plain `git status`, which creates the trap file and so proves that
  // the trap works.
  expect(existsSync(trap)).toBe(false);
  expect(() => git('status')).not.toThrow();
  expect(existsSync(trap)).toBe(true); // plain git does run them
});
