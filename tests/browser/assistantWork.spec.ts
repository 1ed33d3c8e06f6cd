/*
 * Follows one task from the assistant to a chat and back, with a single scripted function
 * answering for both. The assistant hands out a task with a check, the chat at first only talks,
 * and the check fails. A second message makes the chat write the file, and the same check passes.
 * The settings page must then show that result too.
 */
import { startChatApp } from '../support/chatAgent';
import { expect, test } from '../support/test';

test('what the assistant gives to a chat is checked at each end, until its checks pass', async ({
  home,
  project,
}) => {
  // The check runs `cat plan.md`, which fails as long as the file is missing, so the chat's words
  // alone cannot pass it.
  const handOut = {
    name: 'send_to_chat',
    input: {
      task: 'Plan the garden',
      checks: [{ title: 'There is a plan', executable: 'cat', args: ['plan.md'] }],
    },
  };
  const write = { name: 'Write', input: { path: 'plan.md', content: 'Beans first.\n' } };
  const { app, quit } = await startChatApp(home, project.path, (body) => {
    // Both conversations come through here, and only the start of the system message tells them
    // apart.
    const [system, ...messages] = body.messages as { role: string; content: unknown }[];
    const isAssistant = String(system?.content).startsWith('You are the assistant');
    // Once a tool result is the last message, plain text ends the turn; otherwise the same call
    // would be made again and again.
    const hasCalled = messages.at(-1)?.role === 'tool';
    const asksForPlan = String(messages.at(-1)?.content).includes('Write it down');
    if (!hasCalled && isAssistant) return { tools: [handOut] };
    return !hasCalled && asksForPlan ? { tools: [write] } : { text: 'I have thought about it.' };
  });

  await app.getByRole('button', { name: 'Assistant', exact: true }).click();
  const panel = app.getByRole('complementary', { name: 'Assistant' });
  await panel.getByRole('textbox').fill('Let a chat plan the garden');
  await panel.getByRole('textbox').press('Enter');
  await expect(panel.getByText('cat "plan.md"')).toBeVisible();
  await panel.getByRole('button', { name: 'Send it' }).click();
  await expect(panel.getByText('Its check has failed: There is a plan.')).toBeVisible();

  const composer = app.getByRole('textbox', { name: /message/i });
  await composer.fill('Write it down');
  await composer.press('Enter');
  await expect(panel.getByText('Its check has passed.')).toBeVisible();

  await app.getByRole('button', { name: 'Account' }).click();
  await app.getByRole('menuitem', { name: 'Settings…' }).click();
  await app.getByRole('button', { name: 'Assistant', exact: true }).click();
  await expect(app.getByText('Plan the garden · checks passed')).toBeVisible();
  await quit();
});
