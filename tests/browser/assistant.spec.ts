import { startChatApp } from '../support/chatAgent';
import { type AppWindow, startApp } from '../support/runningApp';
import { expect, test } from '../support/test';

test('the assistant runs a command after the user’s yes, closes it again, and knows the talk after a restart', async ({
  home,
  project,
}) => {
  const first = await startChatApp(home, project.path);
  const panelOf = async ({ app, page }: AppWindow) => {
    await app.getByText('New shell').first().waitFor();
    await page.keyboard.press('Control+Shift+A');
    return app.getByRole('complementary', { name: 'Assistant' });
  };
  const panel = await panelOf(first);
  const field = panel.getByRole('textbox');
  await field.fill('file notes.md, run sleep 100');
  await field.press('Enter');
  const proposal = panel.getByRole('group', { name: 'Proposed action' });
  await expect(proposal).toContainText('sleep 100');
  const shell = first.app.getByRole('button', { name: 'sleep 100', exact: true });
  await expect(shell).toHaveCount(0);
  await proposal.getByRole('button', { name: 'Run it' }).click();
  await expect(shell).toBeVisible();
  await expect(panel.getByText('1 busy')).toBeVisible();
  await panel.getByRole('button', { name: 'Undo', exact: true }).click();
  await expect(shell).toHaveCount(0);
  await first.quit();

  const next = await startApp(home, project.path);
  const panelAgain = await panelOf(await next.window());
  await expect(panelAgain.getByText('Undone: closed the terminal')).toBeVisible();
  await next.quit();
});
