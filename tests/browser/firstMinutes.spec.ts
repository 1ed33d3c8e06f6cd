/*
 * Covers the first start and a later one. The first test goes from sign-in to an open project with
 * the keyboard, including a cancelled choice of folder. The second launches the app again while it
 * runs, and expects the file in the window that is already open.
 */
import { launchApp } from '../support/runningApp';
import { expect, signIn, test } from '../support/test';

test('a new user is in after one press, and opens a folder by keyboard alone', async ({
  project,
  running,
}) => {
  const { page, app } = await running.window();
  await signIn({ page, app });
  await expect(app.getByPlaceholder('Search 0 projects')).toBeFocused();

  const openFolder = app.getByRole('button', { name: 'Open folder' }).first();
  const folder = app.getByRole('textbox', { name: 'Folder' });
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect(app.getByRole('treeitem', { name: 'code' })).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(openFolder).toBeFocused();
  // The app hears a moment later that nothing was chosen.
  await expect(openFolder).toBeEnabled();

  await page.keyboard.press('Enter');
  await folder.fill(project.path);
  await page.keyboard.press('Enter');
  await expect(app.getByRole('button', { name: 'Open garden' })).toBeVisible();
  await page.keyboard.press('Enter');
  await expect(app.getByRole('tab', { name: 'garden' })).toBeVisible();
});

test('a later start opens a file in its project, and says when there is nothing to open', async ({
  home,
  project,
  workspace: { app },
}) => {
  await project.write({ 'src/tides.ts': '' });
  const start = async (path: string) => {
    // The list is complete when the error output closes, so awaiting it also waits for that.
    const told = launchApp(home, [path], project.path).stderr.toArray();
    return Buffer.concat(await told).toString();
  };
  await start('src/tides.ts');
  await expect(app.getByRole('tab', { name: 'tides.ts' })).toBeVisible();
  expect(await start('nowhere')).toContain('There is no “nowhere” to open.');
  // The whole list is compared: one garden tab, and none for src or nowhere.
  await expect(app.getByRole('tab', { name: /garden|src|nowhere/ })).toHaveText(['garden']);
});
