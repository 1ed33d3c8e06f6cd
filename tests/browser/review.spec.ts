/*
 * Takes one file through the review dialog: one line is staged, then the whole file, then it is
 * edited, saved and edited again before closing. Git and the file on disk are asked for the
 * results, beside what the dialog shows.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from '../support/test';

test('picked lines are staged, a staged file is edited beside the last commit, and closing asks first', async ({
  workspace: { page, app },
  project,
}) => {
  // Name and e-mail go along with each call, so commits work on a machine without a git identity.
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.org', ...args], {
      cwd: project.path,
      encoding: 'utf8',
    });
  git('init', '-q');
  git('add', '.');
  git('commit', '-qm', 'Begin');
  await project.write({ 'notes.md': 'Water the beans.\nPick the peas.\nSow corn.\n' });

  await app.getByRole('button', { name: 'Show side panel' }).click();
  await app.getByRole('button', { name: 'Review full screen' }).click();
  const review = app.getByRole('dialog', { name: 'Review changes' });
  await review.getByText('Pick the peas.').click();
  await review.getByRole('button', { name: 'Stage lines' }).click();
  // ":notes.md" names the staged copy. "Sow corn." must be missing from it, because just the
  // picked line was staged. The click returns before git has finished, hence the poll.
  await expect.poll(() => git('show', ':notes.md')).toBe('Water the beans.\nPick the peas.\n');

  await review.getByRole('button', { name: 'Stage file' }).click();
  await expect(review.getByRole('button', { name: 'Unstage file' })).toBeVisible();

  await review.getByRole('tab', { name: 'Edit', exact: true }).click();
  const edited = review.locator('.editor.modified');
  await edited.getByText('Sow corn.').click();
  await page.keyboard.press('End');
  // A saved change stands on the other side of the staged file, and the user types on.
  await page.keyboard.type(' And');
  await page.keyboard.press('Control+S');
  await expect(review.getByRole('tab', { name: 'Unstaged' })).toBeVisible();
  // Typed without a new click, so the text lands after " And" only if the save kept both focus and
  // cursor.
  await page.keyboard.type(' beets.');
  await expect(edited.getByText('And beets.')).toBeVisible();
  // " beets." is not saved yet, so Escape brings up the question instead of closing the review.
  await page.keyboard.press('Escape');
  const question = app.getByRole('dialog', { name: 'Unsaved edits' });
  await question.getByRole('button', { name: 'Save and close' }).click();
  const written = () => readFileSync(join(project.path, 'notes.md'), 'utf8');
  await expect.poll(written).toBe('Water the beans.\nPick the peas.\nSow corn. And beets.\n');
  await expect(review).toBeHidden();
});
