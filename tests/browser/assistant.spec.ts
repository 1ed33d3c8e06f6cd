/*
 * Takes one assistant panel through two stories. First a proposed command waits for the click on
 * "Run it", makes its file and is undone. Then a slow answer is left half-way while the panel
 * closes, the page reloads and the service is killed. The steps build on the same panel and
 * conversation, so their order matters.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { startChatApp } from '../support/chatAgent';
import { servicePid } from '../support/runningApp';
import { expect, test } from '../support/test';

test('the assistant runs a command after a yes, and its answer outlives the panel, the page and the service', async ({
  home,
  project,
}) => {
  const { page, app, quit } = await startChatApp(home, project.path);
  const panel = app.getByRole('complementary', { name: 'Assistant' });
  const stop = panel.getByRole('button', { name: 'Stop' });
  const ask = async (question: string) => {
    await panel.getByRole('textbox').fill(question);
    await page.keyboard.press('Enter');
  };
  await app.getByRole('button', { name: 'Assistant', exact: true }).click();

  await ask('run touch made.txt');
  const proposal = panel.getByRole('group', { name: 'Proposed action' });
  await expect(proposal).toContainText('touch made.txt');
  // The proposal is already on screen, so a command that ran without the yes would be caught here.
  expect(existsSync(join(project.path, 'made.txt'))).toBe(false);
  await proposal.getByRole('button', { name: 'Run it' }).click();
  await expect.poll(() => existsSync(join(project.path, 'made.txt'))).toBe(true);
  await panel.getByRole('button', { name: 'Undo' }).click();
  await expect(panel).toContainText('Undone: closed the terminal');

  await ask('long, slow');
  await expect(panel.getByText('The garden in spring')).toBeVisible();
  await page.keyboard.press('Control+Shift+A');
  await expect(panel).toHaveCount(0);
  await app.evaluate(() => location.reload());
  await app.getByRole('button', { name: 'Assistant', exact: true }).click();
  // Stop is back after the reload, so the answer went on without the page that asked for it.
  await expect(stop).toBeVisible();

  // SIGKILL cannot be handled, so the service has no chance to close the answer itself.
  process.kill(servicePid(home), 'SIGKILL');
  await expect(panel.getByText('Brenvik ended before this answer did.')).toBeVisible();
  await expect(panel.getByText('The garden in spring')).toBeVisible();
  await expect(stop).toHaveCount(0);
  await quit();
});
