/*
 * Changes theme, colour theme and zoom in one run of the app and expects the same three values in
 * a second run with the same home. Both runs are read through one function, so they are compared
 * in the same form.
 */
import type { Bridge } from '@brenvik/shared-types';
import type { Frame } from 'playwright';
import { startApp } from '../support/runningApp';
import { expect, signIn, test } from '../support/test';

/**
 * Runs inside the app's frame, where the document and the bridge are. The zoom becomes text with
 * one decimal, so 0.5 is compared as "0.5" and not as a floating-point number.
 */
const look = (app: Frame) =>
  app.evaluate(() => {
    const { platform } = globalThis as unknown as { platform: Bridge };
    const { theme, colorTheme } = document.documentElement.dataset;
    return { theme, colorTheme, zoom: platform.zoom.getLevel().toFixed(1) };
  });

test('a theme chosen in the settings is there after a restart, and so is the zoom', async ({
  home,
}) => {
  const chosen = { theme: 'dark', colorTheme: 'moss', zoom: '0.5' };
  const first = await startApp(home);
  const { page, app } = await first.window();
  await signIn({ page, app });
  await app.getByRole('button', { name: 'Account' }).click();
  await app.getByRole('menuitem', { name: 'Settings…' }).click();
  await app.getByRole('button', { name: 'Appearance' }).click();
  await app.getByRole('radio', { name: 'Dark' }).click();
  await app.getByRole('radio', { name: 'Moss' }).click();
  await page.keyboard.press('Control+=');
  // Polled, since a click or key press may return before the page has taken on the change. It also
  // has to hold before the app is quit.
  await expect.poll(() => look(app)).toEqual(chosen);
  await first.quit();

  const second = await startApp(home);
  const later = await second.window();
  await expect(later.app.getByRole('button', { name: 'Account' })).toBeVisible();
  await expect.poll(() => look(later.app)).toEqual(chosen);
  await second.quit();
});
