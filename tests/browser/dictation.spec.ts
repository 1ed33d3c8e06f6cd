/*
 * Dictates into a shell while a call is open on the same microphone. The log of the speech service
 * tells whether the call still gets sound during dictation, and the rows of the terminal tell what
 * was typed. At the end the service is killed, which must end the call and close the microphone.
 */
import { servicePid } from '../support/runningApp';
import { startVoiceApp } from '../support/speech';
import { expect, test } from '../support/test';

test('words spoken at a shell stand there without Enter, and meanwhile a call hears nothing', async ({
  home,
  project,
}) => {
  const { page, app, speech, microphone, quit } = await startVoiceApp(home, project.path, {
    clips: ['touch', 'beans\r\u0003'],
  });
  await app.getByRole('button', { name: 'New shell' }).last().click();
  const pane = app.getByRole('group', { name: 'Terminal 1 pane' });
  const shell = pane.locator('.xterm-rows');
  await expect(shell).toContainText('garden');
  await app.getByRole('button', { name: 'Assistant', exact: true }).click();
  await app.getByRole('button', { name: 'Start talking' }).click();
  await expect.poll(microphone.isOpen).toBe(true);
  const chunks = () => speech.log.filter((entry) => 'in' in entry && entry.in.realtimeInput).length;
  // The call must be sending already, or the silence measured below would prove nothing.
  await expect.poll(chunks).toBeGreaterThan(1);

  for (const line of ['touch', 'touch beans']) {
    await pane.getByRole('button', { name: 'Hold to dictate' }).hover();
    await page.mouse.down();
    await expect(pane.getByRole('status')).toContainText('release to type');
    const before = chunks();
    await microphone.say('Water the beans.');
    // The service is told once that nobody speaks.
    expect(chunks() - before).toBeLessThan(2);
    await page.mouse.up();
    await expect(shell).toContainText(line);
  }
  await page.keyboard.press('Enter');
  // The s flag lets the dot cross lines, up to the prompt that follows the command.
  await expect(shell).toContainText(/touch beans.*garden/s);

  process.kill(servicePid(home), 'SIGKILL');
  await expect(app.getByText(/^The call has ended, because/)).toBeVisible();
  expect(await microphone.isOpen()).toBe(false);
  await quit();
});
