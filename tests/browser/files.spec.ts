/*
 * Checks search, tree and editor against the disk, in both directions. The first test changes a
 * file through the app and reads the result from the folder. The second changes the folder from
 * outside, with git and plain file calls, and waits for the tree to follow.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from '../support/test';

test('a word is found in the project, and its file is opened there, edited, renamed and saved', async ({
  workspace: { page, app },
  project,
}) => {
  await project.write({ 'beds/north.md': 'peas\n  sow the beans in May\n', 'shed.md': 'rake\n' });
  await expect(app.getByRole('button', { name: 'New shell' }).last()).toBeVisible();
  await page.keyboard.press('Control+Shift+F');
  await expect(app.getByRole('combobox', { name: 'Search in files' })).toBeFocused();
  await page.keyboard.type('the beans');
  // One match is in the new north.md, the other in the notes.md that the project comes with;
  // shed.md has none.
  await expect(app.getByText('2 matches in 2 files')).toBeVisible();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  const editor = app.getByRole('region', { name: 'beds/north.md' });
  await expect(editor).toContainText('sow the beans');

  // The match is selected, so typing takes its place.
  await expect(editor.getByRole('textbox')).toBeFocused();
  await page.keyboard.type('the carrots');
  await page.keyboard.press('Control+Shift+E');
  await page.keyboard.type('north');
  await expect(app.getByRole('option', { name: 'north.md' })).toBeVisible();
  await page.keyboard.press('Escape');
  await app.getByRole('treeitem', { name: 'beds' }).click();
  await app.getByRole('treeitem', { name: 'north.md' }).click();
  await page.keyboard.press('F2');
  await page.keyboard.type('south.md');
  await page.keyboard.press('Enter');
  // The file is renamed while its edit is still unsaved, so the open tab has to move to the new
  // name and keep the text.
  await expect(app.getByRole('tab', { name: 'south.md' })).toBeVisible();
  await app.getByRole('region', { name: 'beds/south.md' }).getByRole('textbox').focus();
  await page.keyboard.press('Control+s');

  // Holds the new word under the new name, so both the edit and the rename have arrived.
  await expect
    .poll(() => readFileSync(join(project.path, 'beds/south.md'), 'utf8'))
    .toBe('peas\n  sow the carrots in May\n');
  // Saving must not bring the old path back.
  expect(existsSync(join(project.path, 'beds/north.md'))).toBe(false);
});

test('the tree shows at once what others do to the files, also when the whole folder goes and returns', async ({
  workspace: { page, app },
  project,
}) => {
  const git = (...args: string[]) => execFileSync('git', args, { cwd: project.path });
  const row = (name: string) => app.getByRole('treeitem', { name });
  await expect(app.getByRole('button', { name: 'New shell' }).last()).toBeVisible();
  await page.keyboard.press('Control+Shift+E');
  await expect(row('notes.md')).toBeVisible();
  git('init', '--quiet');
  // Quotes and a newline are legal in a file name here, but git escapes them in its usual output.
  // The row is found by the part after the newline.
  await project.write({ 'it\'s\na "line".txt': '', 'beds/peas.md': '' });
  // U stands for untracked, and A for added once the file is staged.
  await expect(row('a "line".txt')).toContainText('U');
  git('add', '--all');
  await expect(row('a "line".txt')).toContainText('A');
  await row('beds').click();
  await expect(row('peas.md')).toBeVisible();

  await rm(join(project.path, 'beds'), { recursive: true });
  await expect(row('beds')).toBeHidden();
  // The folder that is being watched disappears itself, and must be noticed again when it is back
  // under the same path.
  await rename(project.path, `${project.path}-away`);
  await expect(app.getByText('Nothing to show here.')).toBeVisible();
  await rename(`${project.path}-away`, project.path);
  await expect(row('notes.md')).toBeVisible();
});
