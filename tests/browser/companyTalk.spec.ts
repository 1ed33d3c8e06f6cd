/*
 * Talks to an assistant that is saved through the bridge before its tab is opened. One message
 * leads to a proposal that waits in the inbox for the user, the other opens a room without a
 * further question. Both go through the same message field, and the hire is finished by hand.
 */
import { type Bridge, STARTER_SPECIALIST, type StaffAgent } from '@brenvik/shared-types';
import { startChatApp } from '../support/chatAgent';
import { expect, test } from '../support/test';

type PageWindow = typeof globalThis & { platform: Bridge };

const ASSISTANT: StaffAgent = {
  ...STARTER_SPECIALIST,
  ...{ id: 'selin', name: 'Selin', role: 'Assistant', position: 'assistant', mode: 'ask' },
  model: { provider: 'local', model: 'loopback' },
};

test('the assistant answers, asks before it hires somebody, and opens a room when it is told to', async ({
  home,
  project,
}) => {
  const { page, app, quit } = await startChatApp(home, project.path);
  await app.evaluate((agent) => (globalThis as PageWindow).platform.hq.saveAgent(agent), ASSISTANT);
  await app.getByRole('tab', { name: 'Agents' }).click();
  await app.getByRole('button', { name: /^Selin/ }).click();
  const message = app.getByRole('combobox', { name: 'Message Selin' });
  await message.fill('We should hire a writer');
  await message.press('Enter');
  await expect(app.getByText('We could use a writer.').first()).toBeVisible();
  await message.fill('room: Newsroom');
  await message.press('Enter');
  await expect(app.getByRole('button', { name: /^Newsroom/ })).toBeVisible();
  await page.keyboard.press('Escape');

  await app.getByRole('button', { name: /^Inbox/ }).click();
  await app.getByRole('button', { name: /Content writer/ }).click();
  await app.getByRole('button', { name: 'Hire', exact: true }).click();
  // The assistant and the writer make two. The second one is counted after the press on Hire.
  await expect(app.getByText('2 agents')).toBeVisible();
  await quit();
});
