/*
 * Renders the account menu in a browser against a fake bridge, and drives it by role and keyboard
 * as a user would. A helper installs the canned answers before it renders, so they are in place
 * when the provider asks who is signed in. The first test covers what stands in for a missing name
 * or picture. The second leads one mounted menu through the states of an update.
 */
import type { UpdateStatus } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../app/look/index.css';
import { installFakeBridge } from '../app/testing/fakeBridge';
import { onEvent } from '../app/windowEvents';
import { AccountMenu } from './AccountMenu';
import { AuthProvider } from './AuthProvider';

async function openMenu(user: object) {
  const fake = installFakeBridge({
    'auth.getUser': { isAuthenticated: true, user },
    'auth.logout': { success: true },
  });
  await render(
    <AuthProvider>
      <AccountMenu variant="full" />
    </AuthProvider>,
  );
  return fake;
}
const button = page.getByRole('button', { name: 'Account' });
const menu = page.getByRole('menu');

test('a user without a name is shown by the address, and one without a picture by a letter', async () => {
  await openMenu({ email: 'robin@tidebook.example', avatar: 'data:image/png;base64,broken' });
  // The first R is the avatar's letter, drawn because the picture data does not decode. The
  // address follows it directly.
  await expect.element(button).toHaveTextContent(/^Rrobin@tidebook\.example$/);
  await button.click();
  await expect.element(menu).toHaveTextContent(/^robin@tidebook\.exampleSettings…Sign Out$/);
  await userEvent.keyboard('{Escape}');
  await expect.element(menu).not.toBeInTheDocument();
  await expect.element(button).toHaveFocus();
});

test('an open menu follows the update, and leads to its next step', async () => {
  const fake = await openMenu({ name: 'Robin', email: 'robin@tidebook.example' });
  const panes: unknown[] = [];
  const stop = onEvent('brenvik:open-settings', (pane) => panes.push(pane));
  const steps: [UpdateStatus, string][] = [
    [{ status: 'available', version: '2.0' }, 'Version 2.0 available'],
    [{ status: 'downloading', version: '2.0', progress: 40 }, 'Downloading 2.0… 40%'],
    [{ status: 'downloaded', version: '2.0' }, 'Restart to update'],
  ];
  for (const [status, text] of steps) {
    // The menu opens before the status arrives, so the entry has to appear in a menu that is
    // already open. The choice closes it, and the next round opens it again.
    await button.click();
    fake.emit('update.onStatus', status);
    await page.getByRole('menuitem', { name: text }).click();
    await expect.element(menu).not.toBeInTheDocument();
  }
  fake.emit('update.onStatus', { status: 'idle' });
  await button.click();
  await page.getByRole('menuitem', { name: 'Sign Out' }).click();
  await expect.element(button).not.toBeInTheDocument();
  stop();
  // Three steps leave two calls and one pane: 'available' downloads, 'downloading' opens the
  // settings at 'about', and 'downloaded' installs.
  const asked = fake.calls.map(([method]) => method).filter((name) => /^update\.(d|i)/.test(name));
  expect([asked, panes]).toEqual([['update.download', 'update.install'], ['about']]);
});
