/*
 * Checks which paths pages may use: `safeShellPath` on plain strings with a fixed home, and
 * `openableFile` on real files and links in a temporary folder.
 */
import { symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { temporaryFolder } from '@brenvik/state/test/temporaryFolder';
import { expect, test } from 'vitest';
import { openableFile, safeShellPath } from './shell';

// "/home/adam" and "/home/ada/../eve" both begin with the letters of the home folder, so a
// comparison of prefixes would let them through.
test.each([
  ['/home/ada', '/home/ada'],
  ['/home/ada/notes/../plan.md', '/home/ada/plan.md'],
  ['/home/adam/plan.md', 'Access denied'],
  ['/home/ada/../eve', 'Access denied'],
  ['/home/ada/a\0b', 'Invalid path'],
  ['', 'Invalid path'],
])('pages may point into the home folder only: %s', (path, outcome) => {
  const resolved = () => safeShellPath(path, '/home/ada');
  if (outcome.startsWith('/')) expect(resolved()).toBe(outcome);
  else expect(resolved).toThrow(outcome);
});

test('a file opens as what it is, not as what a link calls it', async () => {
  const home = temporaryFolder();
  const file = (name: string) => join(home, name);
  await writeFile(file('run.sh'), '');
  await writeFile(file('plan.md'), '');
  await symlink(file('run.sh'), file('notes.md'));
  await symlink(file('plan.md'), file('also.MD'));
  // The outcome does not depend on whether the target exists, as both cases give "Not found".
  await symlink('/etc/hostname', file('outside.md'));

  const outcomes = ['plan.md', 'also.MD', 'notes.md', 'outside.md', 'gone.md'].map((name) =>
    openableFile(file(name), home),
  );
  expect(await Promise.all(outcomes)).toMatchObject([
    { path: file('plan.md') },
    { path: file('plan.md') },
    { error: 'Refused: the file is a link to another kind of file' },
    { error: 'Not found' },
    { error: 'Not found' },
  ]);

  // Here the home folder is itself a link. The real path of the file lies outside the link's own
  // path, so it passes only because the home is resolved too.
  const linked = join(temporaryFolder(), 'link');
  await symlink(home, linked);
  expect(await openableFile(join(linked, 'plan.md'), linked)).toMatchObject({
    path: file('plan.md'),
  });
});
