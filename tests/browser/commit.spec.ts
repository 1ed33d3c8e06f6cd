/*
 * Commits through the side panel against a real repository whose origin is a bare one in the home
 * folder, so the push needs no network. git is called directly to set the stage and to read what
 * arrived. After one commit that goes through, a hook refuses the next, and the dialog must keep
 * both the reason and the typed message.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from '../support/test';

test('all changes are committed and pushed from the side panel, and a refusal stays in sight', async ({
  workspace: { page, app },
  project,
  home,
}) => {
  const git = (...args: string[]) =>
    execFileSync('git', args, { cwd: project.path, encoding: 'utf8', env: home.env }).trim();
  const remote = join(home.folder, 'remote.git');
  git('config', '--global', 'user.name', 'Ada');
  git('config', '--global', 'user.email', 'ada@example.org');
  git('init', '-q', '--bare', remote);
  git('init', '-q', '-b', 'main');
  git('remote', 'add', 'origin', remote);

  await app.getByRole('button', { name: 'Show side panel' }).click();
  await app.getByRole('button', { name: 'main', exact: true }).click();
  const dialog = app.getByRole('dialog', { name: 'Commit changes' });
  await dialog.getByRole('textbox').fill('Begin\n\nWith beans.');
  await page.keyboard.press('Control+Enter');
  await expect(dialog).toBeHidden();
  // Read from the bare repository, so it proves the push and not just the local commit.
  expect(git('--git-dir', remote, 'log', '--format=%B', 'main')).toBe('Begin\n\nWith beans.');

  // Written after the first commit, which it would have refused too. git skips a hook that is not
  // executable, hence the mode.
  writeFileSync(
    join(project.path, '.git/hooks/pre-commit'),
    '#!/bin/sh\necho No beans today\nexit 1',
    {
      mode: 0o755,
    },
  );
  await project.write({ 'notes.md': 'Beans.\n' });
  await app.getByRole('button', { name: 'main', exact: true }).click();
  await dialog.getByRole('textbox').fill('More beans');
  await dialog.getByRole('button', { name: 'Commit', exact: true }).click();
  await expect(dialog.getByRole('alert')).toContainText('No beans today');
  await expect(dialog.getByRole('textbox')).toHaveValue('More beans');
});
