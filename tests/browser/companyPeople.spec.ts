/*
 * Walks through the first steps of a company, grants it a project, and then adds one more person
 * by hand. What the screen does is checked against the state that the bridge reports: the
 * positions in the team of the first grant are read again and again until they fit.
 */
import type { Bridge } from '@brenvik/shared-types';
import { startChatApp } from '../support/chatAgent';
import { expect, test } from '../support/test';

test('a company begins with an assistant, who builds the team of a project, and the user hires one more', async ({
  home,
  project,
}) => {
  await project.write({ 'README.md': '# Garden\n\nTells when to water the beans.\n' });
  const { page, app, quit } = await startChatApp(home, project.path);
  await app.getByRole('tab', { name: 'Agents' }).click();
  await app.getByRole('button', { name: 'Next' }).click();
  await expect(app.getByRole('button', { name: /^loopback Main/ })).toBeVisible();
  await app.getByRole('button', { name: 'Next' }).click();
  await app.getByRole('button', { name: 'Hire Mia' }).click();

  await app
    .getByRole('list', { name: 'Company' })
    .getByRole('button', { name: 'Add a project or room' })
    .click();
  const grant = app.getByRole('dialog', { name: 'Grant a project' });
  await grant.getByRole('listitem').getByRole('button').first().click();
  await expect(grant.getByRole('textbox', { name: 'What it is' })).toHaveValue(
    'Tells when to water the beans.',
  );
  await grant.getByRole('button', { name: 'Add project' }).click();
  // Turns the ids of the team into positions. Without a company or a grant it gives an empty list
  // instead of throwing, so a poll can begin before the team exists.
  const team = () =>
    app.evaluate(async () => {
      const { hq } = (globalThis as unknown as { platform: Bridge }).platform;
      const { company, agents } = await hq.getState();
      const ids = company?.grants[0]?.team ?? [];
      return ids.map((id) => agents.find((agent) => agent.id === id)?.position);
    });
  // Order and further members do not matter here, as long as these three positions are there.
  await expect.poll(team).toEqual(expect.arrayContaining(['team-lead', 'developer', 'qa']));

  const before = (await team()).length;
  await app.getByRole('button', { name: 'Hire someone' }).click();
  const hire = app.getByRole('dialog', { name: 'Hire someone' });
  await hire.getByRole('button', { name: /^Security/ }).click();
  // The next press waits until the named step is current, or two presses could fall into the same
  // step.
  for (const step of ['Details', 'Models', 'Skills', 'Instructions', 'Look']) {
    await page.keyboard.press('Control+Enter');
    await expect(hire.locator('[aria-current="step"]')).toContainText(step);
  }
  await page.keyboard.press('Control+Enter');
  await expect(hire).toBeHidden();
  // Relies on new members standing at the end: with three before and four now, slice(3) leaves
  // just the new one.
  await expect.poll(async () => (await team()).slice(before)).toEqual(['security']);
  // What the host has done by itself is no conflict with what this page saves.
  await expect(app.getByRole('alert')).toHaveCount(0);
  await quit();
});
