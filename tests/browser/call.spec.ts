/*
 * Holds one spoken call from start to end, with scripted answers and a microphone that the test
 * speaks into. The user interrupts a story, asks for a command and agrees to it with a click, and
 * the assistant then reports on it.
 */
import { startVoiceApp } from '../support/speech';
import { expect, test } from '../support/test';

/**
 * Said three times over, so that the assistant is still speaking when the user breaks in.
 */
const STORY = 'Gladly. Once there was a small program that did one thing, and did it well. '.repeat(
  3,
);

test('the user talks with the assistant, speaks over it, and lets it run a command', async ({
  home,
  project,
}) => {
  const { app, microphone, quit } = await startVoiceApp(home, project.path, {
    answers: [
      { heard: 'Tell me a story.', say: STORY },
      {
        heard: 'Stop. Run the tests.',
        say: 'I can do that.',
        tools: [{ name: 'run_command', args: { command: 'echo fine', title: 'tests' } }],
      },
      { say: 'They are running.' },
      { say: 'All tests have passed.' },
    ],
  });
  const button = (name: string) => app.getByRole('button', { name, exact: true });
  await app.getByRole('button', { name: 'Assistant' }).click();
  await button('Start talking').click();
  await expect(button('End')).toBeVisible();

  await microphone.say('Tell me a story.');
  await expect(app.getByText('Speaking').first()).toBeVisible();
  await microphone.say('Stop. Run the tests.');
  // The closing ellipsis marks the story as cut off; a story told to its end would not match.
  await expect(app.getByText(/^Gladly\..* …$/)).toBeVisible();

  await button('Run it').click();
  await expect(app.getByText('All tests have passed.')).toBeVisible();
  await button('End').click();
  await expect(button('Start talking')).toBeVisible();
  // Ending the call has to release the microphone too, not just change the button.
  expect(await microphone.isOpen()).toBe(false);
  await quit();
});
