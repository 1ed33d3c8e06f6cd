/*
 * Settles real git conflicts in the editor, once for a merge and once for a rebase. git in the
 * test plays the terminal: it builds two branches that disagree, starts the operation and, in the
 * first test, aborts it. The editor has to follow the state of the repository and finish what git
 * began. The outcome is read from the history.
 */
import { spawnSync } from 'node:child_process';
import { expect, test } from '../support/test';

/** Long enough for git to see two conflicts. */
const FENCE = 'the fence\n'.repeat(9);

test('a merge with two conflicts is settled side by side, aborted, settled again and committed', async ({
  workspace: { app },
  project,
  home,
}) => {
  // spawnSync does not throw when a command fails, which matters because git merge ends with an
  // error code on conflicts.
  const git = (...args: string[]) =>
    spawnSync('git', args, { cwd: project.path, encoding: 'utf8', env: home.env }).stdout.trim();
  git('config', '--global', 'user.name', 'Ada');
  git('config', '--global', 'user.email', 'ada@example.org');
  git('init', '-q', '-b', 'main');
  const commit = async (bed: string, path: string) => {
    // Both branches change the first and the last line, and the fence between keeps the two
    // conflicts apart.
    await project.write({ 'plan.md': `${bed}\n${FENCE}${path}\n` });
    git('add', '.');
    git('commit', '-qm', `${bed}, ${path}`);
  };
  await commit('a bed', 'a path');
  git('checkout', '-qb', 'beans');
  await commit('beans', 'gravel');
  git('checkout', '-q', 'main');
  await commit('peas', 'stones');
  await app.getByRole('button', { name: 'Show side panel' }).click();
  git('merge', 'beans');

  // The editor comes by itself when conflicts appear.
  const editor = app.getByRole('tabpanel', { name: 'plan.md' });
  await expect(editor.getByText('Merging beans into main')).toBeVisible();
  await expect(editor.getByText('2 conflicts left')).toBeVisible();
  await editor.getByRole('button', { name: 'Keep current' }).first().click();
  // The first conflict is settled and gone by now, so the first button left belongs to the second.
  await editor.getByRole('button', { name: 'Take incoming' }).first().click();
  await editor.getByRole('button', { name: 'Mark resolved' }).click();
  const resolved = editor.getByText('plan.md is resolved and staged.');
  await expect(resolved).toBeVisible();

  // An abort in a terminal takes the resolution with it.
  git('merge', '--abort');
  await expect(editor.getByText('Nothing left to resolve here.')).toBeVisible();

  // The abort threw the earlier choices away, so both conflicts have to be settled again.
  git('merge', 'beans');
  await editor.getByRole('button', { name: 'Keep current' }).first().click();
  await editor.getByRole('button', { name: 'Take incoming' }).first().click();
  await editor.getByRole('button', { name: 'Mark resolved' }).click();
  await editor.getByRole('button', { name: 'Continue merge' }).click();
  await expect.poll(() => git('log', '-1', '--format=%s')).toBe("Merge branch 'beans'");
  await expect(resolved).toBeVisible();
  // Peas come from main and gravel from beans, so each choice landed in its own conflict. The last
  // newline is trimmed.
  expect(git('show', 'HEAD:plan.md')).toBe(`peas\n${FENCE}gravel`);
});

test('a file that conflicts in each step of a rebase is asked about each time', async ({
  workspace: { app },
  project,
  home,
}) => {
  const git = (...args: string[]) =>
    spawnSync('git', args, { cwd: project.path, encoding: 'utf8', env: home.env }).stdout.trim();
  git('config', '--global', 'user.name', 'Ada');
  git('config', '--global', 'user.email', 'ada@example.org');
  git('init', '-q', '-b', 'main');
  const commit = async (bed: string) => {
    await project.write({ 'plan.md': `${bed}\n` });
    git('add', '.');
    git('commit', '-qm', bed);
  };
  await commit('a bed');
  git('checkout', '-qb', 'beans');
  await commit('beans');
  await commit('tall beans');
  git('checkout', '-q', 'main');
  await commit('peas');
  await app.getByRole('button', { name: 'Show side panel' }).click();
  // Checks out beans and replays its two commits on main, where both touch the line that peas has
  // changed.
  git('rebase', 'main', 'beans');

  const editor = app.getByRole('tabpanel', { name: 'plan.md' });
  for (const step of ['step 1 of 2', 'step 2 of 2']) {
    await expect(editor.getByText(step)).toBeVisible();
    // Keeps the lines of both sides. After step 1 the file has peas and beans, which is not what
    // "tall beans" was made from, so step 2 conflicts again.
    await editor.getByRole('button', { name: 'Both' }).click();
    await editor.getByRole('button', { name: 'Mark resolved' }).click();
    await editor.getByRole('button', { name: 'Continue rebase' }).click();
  }
  // During a rebase no branch is checked out, so this line alone means that it is over and no file
  // is left changed.
  await expect.poll(() => git('status', '--short', '--branch')).toBe('## beans');
  // The newest comes first, and main.. leaves out what main has already.
  expect(git('log', '--format=%s', 'main..')).toBe('tall beans\nbeans');
});
