/*
 * Shows that a shell outlives both its wall and the app that opened it. A first run plants a
 * variable in the shell, hides and shows the wall, and quits. A second start on the same home must
 * find that shell with its output and its variable.
 */
import { startChatApp } from '../support/chatAgent';
import { type AppWindow, startApp } from '../support/runningApp';
import { expect, test } from '../support/test';

const wall = ({ app }: AppWindow) => app.getByRole('complementary', { name: 'Terminals' });
const shell = (window: AppWindow) =>
  wall(window).getByRole('group', { name: 'Terminal in Home folder' });
/**
 * The keys go to whatever has the focus, so the shell must have it before this is called.
 */
async function run({ page }: AppWindow, command: string): Promise<void> {
  await page.keyboard.type(command);
  await page.keyboard.press('Enter');
}

test('a shell on the wall of terminals runs on without the wall and without the app, and ends with its tile', async ({
  home,
  project,
}) => {
  const first = await startChatApp(home, project.path);
  const press = (name: string) =>
    first.app.getByRole('button', { name, exact: true }).last().click();
  await first.app.getByRole('tab', { name: 'Agents' }).click();
  for (const step of ['Next', 'Next', 'Hire Mia', 'Terminals', 'Terminal']) await press(step);
  await run(first, 'home');
  await expect(shell(first)).toContainText('~');
  // The typed line holds no 42, so a match can only come from what the shell printed.
  await run(first, 'BEANS=$((6 * 7)); echo "planted: $BEANS"');
  await expect(shell(first)).toContainText('planted: 42');
  await press('Terminals');
  await expect(wall(first)).toBeHidden();
  await press('Terminals');
  await expect(shell(first)).toContainText('planted: 42');
  await first.quit();

  const second = await startApp(home);
  const after = await second.window();
  await expect(shell(after)).toContainText('planted: 42');
  await shell(after).locator('.xterm').click();
  // Old output alone could be a replay; 42 + 1 = 43 needs the shell that still knows BEANS.
  await run(after, 'echo "grown: $((BEANS + 1))"');
  await expect(shell(after)).toContainText('grown: 43');
  await run(after, 'exit');
  await expect(shell(after)).toBeHidden();
  await second.quit();
});
