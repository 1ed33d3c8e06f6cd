/*
 * Takes a new company from its first hire to a ticket whose result ends up in the git history of
 * the project. Setup makes a repository with one commit, then the app hires, is granted the
 * project, and gets a ticket. The proof is read with git and not from the screen.
 */
import { execFileSync } from 'node:child_process';
import { startChatApp } from '../support/chatAgent';
import { expect, test } from '../support/test';

test('a new company hires its people for a project, and what they built comes into it with the yes of the user', async ({
  home,
  project,
}) => {
  const git = (...args: string[]) =>
    execFileSync('git', args, { cwd: project.path, env: home.env, encoding: 'utf8' });
  git('config', '--global', 'user.name', 'Robin');
  git('config', '--global', 'user.email', 'robin@example.com');
  git('init', '--quiet');
  git('add', '.');
  git('commit', '--quiet', '--message', 'Begin');
  const { app, page, quit } = await startChatApp(home, project.path);
  // A click on a locator with several matches is an error in Playwright, so the last match is
  // taken.
  const press = (name: string) => app.getByRole('button', { name, exact: true }).last().click();
  await app.getByRole('tab', { name: 'Agents' }).click();
  for (const step of ['Next', 'Next', 'Hire Mia']) await press(step);
  await expect(app.getByRole('dialog', { name: 'Mia' })).toBeVisible();
  await press('Add a project or room');
  const dialog = app.getByRole('dialog', { name: 'Grant a project' });
  await dialog.getByText('garden').first().click();
  await press('Add project');
  // The assistant finds out whom the project needs.
  await expect(app.getByText('4 agents').or(app.getByText('5 agents'))).toBeVisible();

  await page.keyboard.press('Escape');
  await page.keyboard.press('n');
  await app.getByPlaceholder('Ticket title').fill('edit notes.md');
  await page.keyboard.press('Control+Enter');
  await app.getByRole('listitem').filter({ hasText: 'T-1' }).getByRole('button').first().click();
  await press('Apply');

  // Polled, since the press on Apply returns before the commit has to be there.
  await expect.poll(() => git('log', '-1', '--format=%s')).toContain('edit notes.md');
  await quit();
});
