/*
 * Tests chats from the first key typed to several panes and windows, with a scripted model behind
 * them. The tests start their own app and steer it mostly by keyboard, so each waits for the right
 * field to have the focus before it types. What they check is that text, decisions and chats
 * survive reloads, closed panes and a second window.
 */
import { readFile } from 'node:fs/promises';
import { startChatApp } from '../support/chatAgent';
import { expect, test } from '../support/test';

test('a chat begins with the first key, asks before it acts, and goes on through a reload', async ({
  home,
  project,
}) => {
  const { page, app, quit } = await startChatApp(home, project.path);
  const chats = app.getByRole('list', { name: 'Chats' });
  const message = app.getByRole('textbox', { name: 'Message' });
  await app.getByRole('button', { name: 'Chat', exact: true }).click();
  await expect(message).toBeFocused();
  // The field already has the focus, so the first key lands in it, and the list shows the chat
  // before anything is sent.
  await page.keyboard.type('edit beans.md and run ls');
  await expect(chats.getByRole('button', { name: 'New chat' })).toBeVisible();
  await page.keyboard.press('Enter');

  const question = app.getByRole('group', { name: 'Allow Bash?' });
  await expect(question).toContainText('ls');
  // The turn is still waiting for the permission, so this second message cannot go out yet.
  await message.fill('and water them');
  await message.press('Enter');
  await app.evaluate(() => location.reload());
  // What waited for the turn is not lost.
  await expect(message).toHaveValue('and water them');
  await question.getByRole('button', { name: 'Allow' }).click();
  await expect(app.getByText('Keep additions to beans.md?')).toBeVisible();
  // Only the first message is a bubble: the waiting one came back as text in the field and was not
  // sent.
  await expect(app.locator('.bubble')).toHaveText(['edit beans.md and run ls']);

  await app.getByRole('button', { name: 'Reject' }).click();
  await expect(message).toBeEnabled();
  // The chat created beans.md, so rejecting the additions must remove the file and not leave an
  // empty one.
  await expect(readFile(`${project.path}/beans.md`)).rejects.toThrow('ENOENT');
  await quit();
});

test('two chats stand side by side, and a chat is found by what was said in it', async ({
  home,
  project,
}) => {
  const { page, app, quit } = await startChatApp(home, project.path);
  await app.getByRole('button', { name: 'Chat', exact: true }).click();
  const panes = app.getByRole('group', { name: / pane$/ });
  await expect(app.getByRole('textbox', { name: 'Message' })).toBeFocused();
  await page.keyboard.type('fast');
  await page.keyboard.press('Enter');
  // Opens a second pane with a new chat, and the typing below goes there without a click.
  await page.keyboard.press('Control+Alt+D');
  await expect(panes).toHaveCount(2);
  // A new chat is not in the list before its first text.
  const listed = app.locator('.chat-row');
  await expect(listed).toHaveCount(1);
  await page.keyboard.type('The word is pumpkin. fast');
  await page.keyboard.press('Enter');
  await expect(panes.nth(1).getByText('I am the scripted model')).toBeVisible();

  await page.keyboard.press('Control+Alt+D');
  await expect(panes).toHaveCount(3);
  await page.keyboard.type('Sow the peas. fast');
  await page.keyboard.press('Enter');
  await expect(panes.nth(2).getByText('I am the scripted model')).toBeVisible();
  // Closes the pane but not its chat, which the search at the end must still find.
  await page.keyboard.press('Control+W');
  await expect(panes).toHaveCount(2);

  // The other pane stays, and not the latest chat.
  const focused = listed.filter({ has: app.locator('[aria-current]') });
  await focused.hover();
  await focused.getByRole('button', { name: /^Archive/ }).click();
  await expect(panes).toHaveCount(1);
  await expect(app.locator('.bubble')).toHaveText(['The word is pumpkin. fast']);
  await page.keyboard.press('Control+P');
  // These words stand in the message "Sow the peas. fast", so the match comes from what was said.
  await page.keyboard.type('the peas');
  await page.keyboard.press('Enter');
  await expect(app.locator('.bubble')).toHaveText(['Sow the peas. fast']);
  await quit();
});

test('two windows write in one chat, and what one of them decides holds in both', async ({
  home,
  project,
}) => {
  const first = await startChatApp(home, project.path);
  await first.app.getByRole('button', { name: 'Chat', exact: true }).click();
  await expect(first.app.getByRole('textbox', { name: 'Message' })).toBeFocused();
  await first.page.keyboard.type('fast');
  await first.page.keyboard.press('Enter');
  await first.page.keyboard.press('Control+Shift+N');
  // Windows are counted from 0, so 1 is the one that the shortcut has just opened.
  const second = await first.running.window(1);
  await second.app.getByRole('option', { name: 'garden' }).click();
  await second.app.getByRole('button', { name: 'Chat', exact: true }).click();
  await second.app.getByRole('list', { name: 'Chats' }).getByRole('button').first().click();
  await expect(second.app.getByText('I am the scripted model')).toBeVisible();

  await first.app.getByRole('textbox', { name: 'Message' }).fill('edit notes.md');
  await first.page.keyboard.press('Enter');
  // The edit was asked for in the first window and is accepted in the second. The Undo in the
  // first shows that the decision got there.
  await second.app.getByRole('button', { name: 'Keep changes' }).click();
  await expect(first.app.getByRole('button', { name: 'Undo' })).toBeVisible();

  const words = ['One.', 'Two.'];
  // Both windows send at once, so one message may arrive while the other's turn is running.
  await Promise.all(
    [first, second].map(async ({ app, page }, index) => {
      await app.getByRole('textbox', { name: 'Message' }).fill(`${words[index]} fast`);
      await page.keyboard.press('Enter');
    }),
  );
  for (const { app } of [first, second]) {
    await expect(app.getByText('I am the scripted model')).toHaveCount(3);
    // One bubble per word in each window means that neither message was lost, doubled or shown
    // only where it was typed.
    for (const word of words)
      await expect(app.locator('.bubble', { hasText: word })).toHaveCount(1);
  }
  await first.quit();
});
