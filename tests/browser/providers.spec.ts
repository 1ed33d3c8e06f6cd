/*
 * Connects a provider through the settings and then drives its agent from the chat. The agent is
 * installed in the home's .local/bin first, and the messages sent to it are JSON lists of steps to
 * run or say. One message is allowed and finishes, the next is stopped while its command sleeps.
 */
import { join } from 'node:path';
import { installAcpAgent } from '../../packages/host/src/test/installAcpAgent';
import { expect, test } from '../support/test';

test('a provider is connected in the settings, and its agent asks, works and is stopped', async ({
  home,
  workspace: { page, app },
}) => {
  await installAcpAgent(join(home.folder, '.local/bin'), false);
  await expect(app.getByRole('tab', { name: 'garden' })).toBeVisible();
  await page.keyboard.press('Control+,');
  await app.getByRole('button', { name: 'Providers' }).click();
  const kimi = app.getByRole('region', { name: 'Kimi', exact: true });
  await kimi.getByRole('button', { name: 'Sign in' }).click();
  await expect(kimi).toContainText('Enter code ABCD-1234 in the browser.');
  await expect(kimi).toContainText('Signed in through its CLI');
  await app.getByRole('button', { name: 'Back to app' }).click();

  await app.getByRole('button', { name: 'Chat', exact: true }).click();
  const message = app.getByRole('textbox', { name: 'Message' });
  const question = app.getByRole('group', { name: 'Allow Bash?' });
  // Locators are looked up anew at each use, so this one serves the second question as well as the
  // first.
  const allow = question.getByRole('button', { name: 'Allow' });
  await message.fill('[{"run":"wc notes.md"},{"say":"Three words."}]');
  await page.keyboard.press('Enter');
  await expect(question).toContainText('wc notes.md');
  await allow.click();
  // The exact match leaves out the sent message, which holds the same words inside its JSON.
  await expect(app.getByText('Three words.', { exact: true })).toBeVisible();

  // A minute of sleep leaves enough time to press Stop while the command is still running.
  await message.fill('[{"run":"sleep 60"}]');
  await page.keyboard.press('Enter');
  await allow.click();
  await app.getByRole('button', { name: 'Stop' }).first().click();
  await expect(app.getByText('Stopped.')).toBeVisible();
});
