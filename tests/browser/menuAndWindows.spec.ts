/*
 * Tests menus and windows of the running app. The first test picks items from the menu bar, which
 * must act on the search field, and then opens menus at the pointer through the bridge. The second
 * opens another window and reloads both, to see that their projects stay apart.
 */
import type { Bridge } from '@brenvik/shared-types';
import type { Frame } from 'playwright';
import { type AppWindow, startApp } from '../support/runningApp';
import { expect, signIn, test } from '../support/test';

/** As any screen asks for a menu at the pointer. */
const showMenu = (app: Frame) =>
  app.evaluate(() => {
    const { platform } = globalThis as unknown as { platform: Bridge };
    return platform.menu.showContext([{ id: 'rename', label: 'Rename…' }, { type: 'separator' }]);
  });

test('the menu acts on the field that had the focus, and menus at the pointer answer', async ({
  running,
}) => {
  const { page, app } = await running.window();
  await signIn({ page, app });
  const search = app.getByPlaceholder(/Search \d+ projects/);
  await search.fill('tides');
  // Selecting the text also gives the field the focus again, which the menu needs to know where to
  // cut or undo.
  const choose = async (menu: string, item: string) => {
    await search.selectText();
    await page.keyboard.press('Alt');
    await page.keyboard.press(menu);
    await app.getByRole('menuitem', { name: item }).click();
  };
  await choose('e', 'Cut');
  await expect(search).toHaveValue('');
  await choose('e', 'Undo');
  await expect(search).toHaveValue('tides');

  const rename = app.getByRole('menuitem', { name: 'Rename…' });
  // Not awaited yet: the promise settles when the menu is answered, so waiting here would block
  // the click that answers it.
  const chosen = showMenu(app);
  await rename.click();
  expect(await chosen).toBe('rename');
  const dismissed = showMenu(app);
  await expect(rename).toBeVisible();
  await page.keyboard.press('Escape');
  // A dismissed menu answers with null, a chosen item with its id.
  expect(await dismissed).toBeNull();
});

test('a new window starts empty, and each window comes back from a reload with its own projects', async ({
  home,
  project,
}) => {
  const running = await startApp(home, project.path);
  const first = await running.window();
  await signIn(first);
  const garden = ({ app }: AppWindow) => app.getByRole('tab', { name: 'garden' });
  await expect(garden(first)).toBeVisible();

  await first.page.keyboard.press('Control+Shift+N');
  const second = await running.window(1);
  await expect(second.app.getByPlaceholder(/Search \d+ projects?/)).toBeVisible();
  // Checked after the search field is there, since a window that is not drawn yet has no tabs
  // either.
  await expect(garden(second)).toHaveCount(0);

  for (const { app } of [first, second]) await app.evaluate(() => location.reload());
  await expect(garden(first)).toBeVisible();
  await expect(second.app.getByPlaceholder(/Search \d+ projects?/)).toBeVisible();
  await running.quit();
});
