/*
 * Follows one ticket through two rounds of building, with a comment from the user in between.
 * Staff and grant are written straight through the bridge, which skips the hiring dialogs. From
 * there on the test uses the screen: it files a ticket, waits for it under "Needs you", comments
 * on a line, and expects the same ticket back with the comment still on it.
 */
import { execFileSync } from 'node:child_process';
import {
  type Bridge,
  STARTER_SPECIALIST,
  STARTER_TEAM,
  type StaffAgent,
} from '@brenvik/shared-types';
import { startChatApp } from '../support/chatAgent';
import { expect, test } from '../support/test';

type PageWindow = typeof globalThis & { platform: Bridge };

/**
 * The later spread wins, so the assistant keeps what the specialist has except for these five
 * fields.
 */
const STAFF: readonly StaffAgent[] = [
  {
    ...STARTER_SPECIALIST,
    ...{ id: 'selin', name: 'Selin', role: 'Assistant', position: 'assistant', mode: 'ask' },
  },
  ...STARTER_TEAM.filter(({ id }) => ['deniz', 'kai', 'lena'].includes(id)),
];

test('a comment on a line of a finished change goes back to its builder, who brings it again', async ({
  home,
  project,
}) => {
  const git = (...args: string[]) =>
    execFileSync('git', args, { cwd: project.path, env: home.env });
  git('config', '--global', 'user.name', 'Robin');
  git('config', '--global', 'user.email', 'robin@example.com');
  git('init', '--quiet');
  git('add', '.');
  git('commit', '--quiet', '--message', 'Begin');
  const { page, app, quit } = await startChatApp(home, project.path);
  // The function runs in the page and cannot see the variables of the test, so staff and path are
  // handed over as an argument.
  await app.evaluate(
    async ([staff, path]) => {
      const { hq } = (globalThis as PageWindow).platform;
      // The assistant is saved as staff below but is no member of the project's team.
      const team = staff.filter(({ position }) => position !== 'assistant').map(({ id }) => id);
      const { company } = await hq.getState();
      const grant = { projectId: path, name: 'garden', path, scope: 'run', team } as const;
      const rest = { budgetUsdPerDay: 0, branches: ['main'], grantedAt: Date.now() };
      if (company) await hq.saveCompany({ ...company, grants: [{ ...grant, ...rest }] });
      for (const agent of staff)
        await hq.saveAgent({ ...agent, model: { provider: 'local', model: 'loopback' } });
    },
    [STAFF, project.path] as const,
  );
  await app.getByRole('tab', { name: 'Agents' }).click();
  const toDo = app.getByRole('region', { name: 'To do' });
  await toDo.getByRole('button', { name: 'New ticket' }).click();
  await page.keyboard.type('Sow peas');
  await page.keyboard.press('Enter');

  // A locator is looked up anew at each use, so the same one finds the ticket again after the
  // second round.
  const finished = app
    .getByRole('region', { name: 'Needs you' })
    .getByRole('button', { name: 'Sow peas' });
  await finished.click();
  await app.getByRole('tab', { name: /^Changes/ }).click();
  await app.getByRole('button', { name: 'Comment on new line 2' }).click();
  await page.keyboard.type('Say when');
  await page.keyboard.press('Control+Enter');
  await app.getByRole('button', { name: /^Send to/ }).click();
  await expect(app.getByText(/^Sent to/)).toBeVisible();

  await page.keyboard.press('Escape');
  await finished.click();
  // Two builds prove that the comment caused another round, and that this is not the first result
  // shown again.
  await expect(app.getByText('2 of 2 built')).toBeVisible();
  await expect(app.getByRole('button', { name: /^Say when/ })).toBeVisible();
  await expect(app.getByText('Ready for you')).toBeVisible();
  await quit();
});
