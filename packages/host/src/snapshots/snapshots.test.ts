/*
 * Runs the snapshots against real temporary folders and git repositories. Most tests follow one
 * path: take a snapshot, change the folder as an agent would, ask what changed since, then restore
 * and look at the disk. The `before` and `after` maps from `changesSince` go straight into
 * `restore` as the wanted contents and as what may be overwritten. Around that path the tests pin
 * down what must stay untouched: the repository's own state, files changed by others, ignored
 * files, files too large to keep, and everything outside the folder.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { repository } from '../test/repository';
import { createSnapshots } from './createSnapshots';

/** What an agent does to a folder between two snapshots. */
async function snapshotsOf(folder: string) {
  const snapshots = createSnapshots({ stateDir: temporaryFolder() });
  async function take() {
    const taken = await snapshots.take(folder);
    if (!taken.success) throw new Error(taken.error);
    return taken.tree;
  }
  // Takes a second snapshot at the moment of the call, so files must be changed before it and not
  // while it runs. `before` and `after` map each changed path to its content name, or to null
  // where the file did not exist.
  async function changesSince(tree: string) {
    const changed = await snapshots.changes(folder, tree, await take());
    if (!changed.success) throw new Error(changed.error);
    const side = (name: 'before' | 'after') =>
      Object.fromEntries(changed.files.map((file) => [file.path, file[name]]));
    const paths = changed.files.map(({ path }) => path);
    return { ...changed, paths, before: side('before'), after: side('after') };
  }
  // The `take` without a parameter replaces the one from `createSnapshots`, while `restore` still
  // has to be given the folder.
  return { ...snapshots, take, changesSince };
}

const read = (folder: string, path: string) => readFileSync(join(folder, path), 'utf8');

test('what an agent did is told and taken back, byte for byte', async () => {
  const { path, git, write, commit } = repository();
  // The attributes ask git to turn line ends into CRLF and to expand `$Id$`, and `lines.txt` mixes
  // both line ends. Any conversion on the way into the store or back would show in the final read.
  commit({
    '.gitattributes': '* text=auto eol=crlf ident\n',
    '.gitignore': '*.log\n',
    'lines.txt': 'one\r\ntwo\n$Id$\n',
    'run.sh': '#!/bin/sh\n',
    'old\nname.md': 'old\n',
  });
  write({ 'untracked.md': 'mine\n', 'ignored.log': 'noise' });
  chmodSync(join(path, 'run.sh'), 0o755);
  symlinkSync('run.sh', join(path, 'link'));
  // `count-objects` is included because a snapshot that wrote into the project's own repository
  // would add loose objects there, even if status and stash looked the same.
  const status = () => [git('status', '--porcelain'), git('stash', 'list'), git('count-objects')];
  const snapshots = await snapshotsOf(path);
  const [untouched, before] = [status(), await snapshots.take()];

  write({ 'lines.txt': 'other\n', 'new/deep.md': 'new\n', 'ignored.log': 'more' });
  // The zero byte makes the file binary, which is why its added and removed lines are both
  // expected as 0.
  writeFileSync(join(path, 'untracked.md'), Buffer.from([0, 1, 2]));
  for (const name of ['run.sh', 'link', 'old\nname.md']) rmSync(join(path, name));
  const done = await snapshots.changesSince(before);
  // `ignored.log` changed too but is not listed. The link counts as one removed line because git
  // stores a link as the text of its target.
  expect(done.files.map(({ path, added, removed }) => [path, added, removed])).toEqual([
    ['lines.txt', 1, 3],
    ['link', 0, 1],
    ['new/deep.md', 1, 0],
    ['old\nname.md', 0, 1],
    ['run.sh', 0, 1],
    ['untracked.md', 0, 0],
  ]);
  expect(done.patch.match(/^diff --git/gm)).toHaveLength(6);

  // `new/deep.md` has null in `before`, so restoring deletes it, and the emptied folder `new` goes
  // with it.
  expect(await snapshots.restore(path, done.before, done.after)).toMatchObject({ skipped: [] });
  expect((await snapshots.changesSince(before)).files).toEqual([]);
  expect(read(path, 'lines.txt')).toBe('one\r\ntwo\n$Id$\n');
  // Reading follows the link, so this passes only if both the link and `run.sh` are back.
  expect(read(path, 'link')).toBe('#!/bin/sh\n');
  // `run.sh` was deleted, so there is no present file whose mode could be carried over: the
  // executable bit must come from the stored content.
  expect(statSync(join(path, 'run.sh')).mode & 0o777).toBe(0o755);
  expect(status()).toEqual(untouched);
});

test('what somebody else has changed since stays as it is', async () => {
  const { path, write } = repository();
  write({ 'a.txt': 'a', 'b.txt': 'b', 'c.txt': 'c' });
  const snapshots = await snapshotsOf(path);
  const before = await snapshots.take();
  write({ 'a.txt': 'agent', 'b.txt': 'agent', 'new.txt': 'agent' });
  rmSync(join(path, 'c.txt'));
  const done = await snapshots.changesSince(before);
  // These writes come after the second snapshot, so each file now holds neither its `before` nor
  // its `after`. For `new.txt` that means: wanted is no file, replaceable is "agent", found is
  // "mine".
  write({ 'b.txt': 'mine', 'c.txt': 'mine', 'new.txt': 'mine' });

  // `a.txt` alone could be restored, but three files would be skipped, so nothing is written and
  // it still says "agent".
  const all = await snapshots.restore(path, done.before, done.after, { allOrNone: true });
  expect(all).toMatchObject({ restored: [], skipped: [{}, {}, {}] });
  expect(read(path, 'a.txt')).toBe('agent');
  expect(await snapshots.restore(path, done.before, done.after)).toEqual({
    success: true,
    restored: [{ path: 'a.txt' }],
    skipped: [{ path: 'b.txt' }, { path: 'c.txt' }, { path: 'new.txt' }],
  });
  expect(['a.txt', 'b.txt', 'c.txt', 'new.txt'].map((name) => read(path, name))).toEqual([
    ...['a', 'mine', 'mine', 'mine'],
  ]);
});

test('a file that an agent only stops or starts ignoring is neither new nor deleted', async () => {
  const { path, git, write, commit } = repository();
  commit({ '.gitignore': '.env\ncache/\n', 'notes.md': 'notes' });
  write({ '.env': 'KEY=1', 'cache/.gitignore': '*\n', 'cache/a': 'a' });
  const snapshots = await snapshotsOf(path);
  const before = await snapshots.take();
  // This swaps the rules: `.env` and `cache/` are no longer ignored, while `notes.md` now is and
  // also leaves the index. None of these files changes on the disk.
  write({ '.gitignore': 'notes.md\n' });
  git('rm', '--quiet', '--cached', 'notes.md');
  git('add', '--force', 'cache');

  const done = await snapshots.changesSince(before);
  expect(done.paths).toEqual(['.gitignore']);
  await snapshots.restore(path, done.before, done.after);
  // Had `.env` or `cache/a` been reported as new, their `before` would be null and the restore
  // would have deleted them.
  expect(['.env', 'notes.md', 'cache/a'].map((name) => read(path, name))).toEqual([
    ...['KEY=1', 'notes', 'a'],
  ]);
});

test('repositories in the folder count with their files, by their own rules', async () => {
  const library = repository();
  library.commit({ 'lib.c': 'int one;\n', '.gitignore': '*.o\n' });
  const { path, git, write, commit } = repository();
  commit({ 'main.c': 'main\n' });
  // git refuses to clone a submodule from a local path unless the file protocol is allowed.
  git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', library.path, 'lib');
  const started = repository(join(path, 'tools/new'));
  started.write({ 'first.txt': 'no commit yet\n' });
  const snapshots = await snapshotsOf(path);
  const before = await snapshots.take();

  // `lib.o` is ignored only by the `.gitignore` inside the submodule, so its absence below shows
  // that the inner rules are applied.
  write({ 'lib/lib.c': 'int two;\n', 'lib/lib.o': 'built', 'tools/new/first.txt': 'changed\n' });
  const done = await snapshots.changesSince(before);
  expect(done.paths).toEqual(['lib/lib.c', 'tools/new/first.txt']);
  await snapshots.restore(path, done.before, done.after);
  expect(read(path, 'lib/lib.c')).toBe('int one;\n');

  // The submodule is a project of its own, too.
  const inside = await snapshotsOf(join(path, 'lib'));
  const own = await inside.take();
  write({ 'lib/more.c': 'more' });
  expect((await inside.changesSince(own)).paths).toEqual(['more.c']);
});

test('a part of a repository, and a folder without one, are looked at by themselves', async () => {
  const { path, write, commit } = repository();
  commit({ '.gitignore': 'dist/\nprivate/\n', 'app/a.txt': 'a', 'other.txt': 'other' });
  write({ 'private/notes.md': 'ignored as a whole' });
  const plain = temporaryFolder();
  // The three cases are a subfolder of a repository, a folder that its repository ignores as a
  // whole, and a folder without any repository.
  for (const folder of [join(path, 'app'), join(path, 'private'), plain]) {
    const snapshots = await snapshotsOf(folder);
    const before = await snapshots.take();
    for (const name of ['dist/built.js', 'node_modules/fetched.js', 'mine.txt']) {
      mkdirSync(join(folder, name, '..'), { recursive: true });
      writeFileSync(join(folder, name), 'new');
    }
    writeFileSync(join(path, 'other.txt'), `beside ${folder}`);
    const done = await snapshots.changesSince(before);
    // Only `app` follows the repository's `dist/` rule. `node_modules` is missing from all three
    // results because the store excludes it by itself.
    const built = folder.endsWith('app') ? [] : ['dist/built.js'];
    expect(done.paths).toEqual([...built, 'mine.txt']);
    await snapshots.restore(folder, done.before, done.after);
    expect(existsSync(join(folder, 'mine.txt'))).toBe(false);
  }
});

test('a file that is too large to be kept is told, and never replaced by something else', async () => {
  const folder = temporaryFolder();
  // 101 MB lies just above the limit of 100 MB up to which contents are kept.
  const large = (name: string) => {
    writeFileSync(join(folder, name), 'film');
    truncateSync(join(folder, name), 101 * 1024 * 1024); // takes no room on the disk
  };
  large('mine.mov');
  const snapshots = await snapshotsOf(folder);
  const before = await snapshots.take();
  expect((await snapshots.changesSince(before)).files).toEqual([]);
  rmSync(join(folder, 'mine.mov'));
  large('made.mov');

  const done = await snapshots.changesSince(before);
  expect(done.patch).toContain('Binary files a/mine.mov and /dev/null differ');
  // Removing `made.mov` needs no stored content, so that works. Bringing back `mine.mov` would
  // need bytes that were not kept, so it is skipped.
  expect(await snapshots.restore(folder, done.before, done.after)).toMatchObject({
    restored: [{ path: 'made.mov' }],
    skipped: [{ path: 'mine.mov' }],
  });
  expect(readdirSync(folder)).toEqual([]);
});

test('no path leads out of the folder', async () => {
  const [folder, outside] = [temporaryFolder(), temporaryFolder()];
  writeFileSync(join(folder, 'a'), 'a');
  const snapshots = await snapshotsOf(folder);
  const content = (await snapshots.changesSince(await snapshots.take())).files;
  expect(content).toEqual([]);
  const empty = '4b825dc642cb6eb9a060e54bf8d69288fbee4904';
  // Compared with the tree without files, `a` counts as new, so `after.a` names a content that is
  // in the store.
  const { after } = await snapshots.changesSince(empty);
  // One such path makes the whole restore fail before anything is written. `b/../../a` fails
  // because normalizing changes it, and `.GIT` because case is ignored.
  for (const path of ['../a', '/tmp/a', '.git/config', 'b/../../a', 'b/.GIT/hooks/x', 'a/', '']) {
    const answer = await snapshots.restore(folder, { [path]: after.a ?? null }, {});
    expect(answer).toMatchObject({ success: false });
  }
  // `link/a` is a plain path and passes that check. It is skipped later, when its parent turns out
  // to be a link and not a folder.
  symlinkSync(outside, join(folder, 'link'));
  expect(await snapshots.restore(folder, { 'link/a': after.a ?? null }, {})).toMatchObject({
    skipped: [{ path: 'link/a' }],
  });
  expect(existsSync(join(outside, 'a'))).toBe(false);
});
