import { chmodSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { repository } from '../test/repository';
import { createSnapshots } from './createSnapshots';
import type { Snapshots } from './snapshots';

const start = () => createSnapshots({ stateDir: temporaryFolder() });

async function take(snapshots: Snapshots, folder: string) {
  const taken = await snapshots.take(folder);
  if (!taken.success) throw new Error(taken.error);
  return taken.tree;
}

async function changesSince(snapshots: Snapshots, folder: string, before: string) {
  const changes = await snapshots.changes(folder, before, await take(snapshots, folder));
  if (!changes.success) throw new Error(changes.error);
  const side = (name: 'before' | 'after') =>
    Object.fromEntries(changes.files.map((file) => [file.path, file[name]]));
  return { ...changes, before: side('before'), after: side('after') };
}

test('what an agent did is told and taken back, byte for byte', async () => {
  const snapshots = start();
  const { path, git, write, commit } = repository();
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
  const status = () => [git('status', '--porcelain'), git('stash', 'list'), git('count-objects')];
  const [untouched, before] = [status(), await take(snapshots, path)];

  write({ 'lines.txt': 'other\n', 'new/deep.md': 'new\n', 'ignored.log': 'more' });
  writeFileSync(join(path, 'untracked.md'), Buffer.from([0, 1, 2]));
  for (const name of ['run.sh', 'link', 'old\nname.md']) rmSync(join(path, name));
  const done = await changesSince(snapshots, path, before);
  expect(done.files.map(({ path, added, removed }) => [path, added, removed])).toEqual([
    ['lines.txt', 1, 3],
    ['link', 0, 1],
    ['new/deep.md', 1, 0],
    ['old\nname.md', 0, 1],
    ['run.sh', 0, 1],
    ['untracked.md', 0, 0],
  ]);
  expect(done.patch.match(/^diff --git/gm)).toHaveLength(6);

  expect(await snapshots.restore(path, done.before, done.after)).toMatchObject({ skipped: [] });
  expect((await changesSince(snapshots, path, before)).files).toEqual([]);
  expect(readFileSync(join(path, 'lines.txt'), 'utf8')).toBe('one\r\ntwo\n$Id$\n');
  expect(readFileSync(join(path, 'link'), 'utf8')).toBe('#!/bin/sh\n');
  expect(statSync(join(path, 'run.sh')).mode & 0o777).toBe(0o755);
  expect(status()).toEqual(untouched);
});
