/*
 * Runs the desktop app and a phone-sized browser against one local server, and works in a shell of
 * the computer from the phone. The app gets the server's addresses through its environment, while
 * the browser goes through a separate line that the test can cut and mend. Both sign in with the
 * same account, and then the app enables remote access. Text typed during the cut must reach the
 * shell once the line is mended, and must arrive there once.
 */
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Bridge } from '@brenvik/shared-types';
import { chromium, devices, type Locator } from 'playwright';
import { startServer } from '../../packages/local-services/src/server';
import { findChromium } from '../../packages/shell/src/chromium/findChromium';
import { startLine } from '../support/line';
import { startApp } from '../support/runningApp';
import { expect, test } from '../support/test';

/**
 * Resolved from this module's own address, so the folder in which the tests are started does not
 * matter.
 */
const built = (path: string) => fileURLToPath(new URL(`../../dist/${path}`, import.meta.url));

test('a phone works in a terminal of the computer, and goes on after its line was cut', async ({
  home,
  project,
}) => {
  const server = await startServer({
    folder: join(home.folder, 'server'),
    pages: { folder: built('renderer'), client: built('main/webClient.js') },
  });
  Object.assign(home.env, {
    BRENVIK_API_URL: server.address,
    BRENVIK_GATEWAY_URL: server.address.replace('http', 'ws'),
    BRENVIK_WEB_APP_URL: server.address,
  });
  const running = await startApp(home, project.path);
  const { app } = await running.window();
  // Asks for nothing but getByLabel, so the same function serves the app's frame and the phone's
  // page.
  const fill = async (form: { getByLabel: (name: string) => Locator }) => {
    await form.getByLabel('E-mail').fill('ada@example.com');
    await form.getByLabel('Password').fill('a long harbour');
  };
  await app.getByRole('button', { name: 'Create an account' }).click();
  await fill(app);
  await app.getByRole('button', { name: 'Create account' }).click();
  await expect(app.getByRole('tab', { name: 'garden' })).toBeVisible();

  const line = await startLine(server.address);
  const browser = await chromium.launch({ executablePath: findChromium() });
  const phone = await browser.newPage({ ...devices['Pixel 7'] });
  await phone.goto(line.address);
  await fill(phone);
  await phone.getByRole('button', { name: 'Sign in' }).tap();
  await expect(phone.getByText('You have no computers here yet')).toBeVisible();
  // Enabled after the phone has shown its empty list, so the computer has to appear on a page that
  // is already open.
  await app.evaluate(() =>
    (globalThis as unknown as { platform: Bridge }).platform.remote.enable({
      visibility: 'private',
    }),
  );

  await phone.getByRole('button', { name: 'New shell' }).tap();
  const terminal = phone.getByRole('group', { name: 'Terminal 1 pane' });
  await expect(terminal).toContainText('garden');
  // The sum is worked out by the shell. The typed line holds "$((6 * 7))", so "planted: 42" can
  // come from the output but not from the echo of the keys.
  await phone.keyboard.type('echo "planted: $((6 * 7))" >> beds; cat beds\n');
  await expect(terminal).toContainText('planted: 42');

  line.cut();
  await phone.keyboard.type('echo "grown: $((6 * 8))" >> beds; cat beds\n');
  await expect(phone.getByText('What you type is kept.')).toBeVisible();
  line.mend();
  await expect(terminal).toContainText('grown: 48');
  await expect(phone.getByText('What you type is kept.')).toBeHidden();
  // Each echo appends one line to beds, so a count of 2 shows that neither command was lost or run
  // twice.
  await phone.keyboard.type('wc -l beds\n');
  await expect(terminal).toContainText('2 beds');

  await browser.close();
  await line.stop();
  await running.quit();
  await server.stop();
});
