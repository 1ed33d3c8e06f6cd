/*
 * Holds two windows of one app against each other: what is done in one must show in the other.
 * Staff is added through the bridge of the first window, then pausing, resuming and deleting are
 * tried in turn. In the middle the service is killed, so the later steps also show that both
 * windows find their way back to a common state.
 */
import { type Bridge, STARTER_SPECIALIST, type StaffAgent } from '@brenvik/shared-types';
import { type AppWindow, servicePid, startApp } from '../support/runningApp';
import { expect, signIn, test } from '../support/test';

type PageWindow = typeof globalThis & { platform: Bridge };

const showCompany = ({ app }: AppWindow) => app.getByRole('tab', { name: 'Agents' }).click();
const button = ({ app }: AppWindow, name: string) => app.getByRole('button', { name, exact: true });

/** An assistant and the starter team. */
async function hireStaff({ app }: AppWindow): Promise<void> {
  const assistant: StaffAgent = {
    ...STARTER_SPECIALIST,
    ...{ id: 'selin', name: 'Selin', role: 'Assistant', position: 'assistant' },
  };
  await app.evaluate(async (agent) => {
    const { hq } = (globalThis as PageWindow).platform;
    await hq.saveAgent(agent);
    await hq.seedTeam();
  }, assistant);
}

test('two windows show the same company, also when its service was killed', async ({
  home,
  project,
}) => {
  const running = await startApp(home, project.path);
  const first = await running.window();
  await signIn(first);
  await first.page.keyboard.press('Control+Shift+N');
  const second = await running.window(1);
  // A new window begins with the projects to choose from, unless the company was looked at last.
  await button(second, 'Agents').click();
  await showCompany(first);
  await hireStaff(first);
  // The assistant and the seeded team make nine, and the deletion below leaves eight.
  for (const { app } of [first, second]) await expect(app.getByText('9 agents')).toBeVisible();

  await button(first, 'Pause all').click();
  await expect(button(second, 'Resume all')).toBeVisible();

  // SIGKILL cannot be caught, so the service gets no chance to say goodbye or to save anything.
  // The press that follows has to work all the same.
  process.kill(servicePid(home), 'SIGKILL');
  await button(second, 'Resume all').click();
  for (const window of [first, second]) await expect(button(window, 'Pause all')).toBeVisible();
  await first.app.evaluate(() => (globalThis as PageWindow).platform.hq.deleteAgent('taro'));
  for (const { app } of [first, second]) await expect(app.getByText('8 agents')).toBeVisible();
  await running.quit();
});
