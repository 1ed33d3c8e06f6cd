/*
 * Tries the editor on real files: typing, a reload with unsaved text, saving, and the help it
 * gives with TypeScript. Both tests open their file through the same helper, which leaves the
 * focus in the text, so the keys that follow go there.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { AppWindow } from '../support/runningApp';
import { expect, test } from '../support/test';

/** Opens a file from the tree and puts the caret at its end. */
async function openFile({ app, page }: AppWindow, name: string): Promise<void> {
  // The shell button shows that the workspace is drawn, before the first shortcut is pressed.
  await expect(app.getByRole('button', { name: 'New shell' }).last()).toBeVisible();
  await page.keyboard.press('Control+Shift+E');
  await app.getByRole('treeitem', { name }).click();
  await app.getByRole('textbox', { name, exact: true }).focus();
  await page.keyboard.press('Control+End');
}

test('a file is edited, survives a reload unsaved, and is saved', async ({
  project,
  workspace,
}) => {
  const { app, page } = workspace;
  await openFile(workspace, 'notes.md');
  await page.keyboard.type('Feed the hens.');
  await app.locator('body').evaluate(() => location.reload());

  const save = app.getByRole('button', { name: /^Save/ });
  await expect(app.getByText('Feed the hens.')).toBeVisible();
  await save.click();
  await expect(app.getByText('Saved', { exact: true })).toBeVisible();
  const onDisk = readFileSync(join(project.path, 'notes.md'), 'utf8');
  // The old text ends in a newline, so the caret at the end stood on an empty second line.
  expect(onDisk).toBe('Water the beans.\nFeed the hens.');
});

test('the editor names what is wrong, and goes to where a name comes from', async ({
  project,
  workspace,
}) => {
  const { app, page } = workspace;
  await project.write({
    'tide.ts': 'export const tide = 1;\n',
    'now.ts': "import { tide } from './tide';\n\nexport const now: string = tide;\n",
  });
  await openFile(workspace, 'now.ts');
  // The language service has to start before it can find the error, hence the longer wait.
  await expect(app.locator('.squiggly-error')).toBeVisible({ timeout: 30_000 });
  await page.keyboard.press('F8');
  await expect(
    app.getByText("Type 'number' is not assignable to type 'string'.").first(),
  ).toBeVisible();
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+Home');
  // "import { " takes nine characters, so ten steps put the caret behind the t of tide, inside the
  // name that F12 looks up.
  for (let letter = 0; letter < 10; letter += 1) await page.keyboard.press('ArrowRight');
  await page.keyboard.press('F12');
  await expect(app.getByRole('tab', { name: 'tide.ts' })).toHaveAttribute('aria-selected', 'true');
});
