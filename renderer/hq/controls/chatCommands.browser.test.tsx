/*
 * Checks the chat commands against a fake backend and the real confirmation dialog, then the rule
 * for which key presses may begin a message. The second test dispatches no events: the rule reads
 * the focus and open dialogs from the page at the moment of the call.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { Dialog } from '../../app/controls/Dialog';
import { PageDialogs } from '../../app/dialogs/PageDialogs';
import { startExampleCompany } from '../testing/exampleCompany';
import { isTypeToFocusKey, runChatCommand } from './chatCommands';

test('a conversation is deleted only after a second yes', async () => {
  const { fake } = await startExampleCompany();
  await render(<PageDialogs />);
  await runChatCommand('help', 'kai');
  // The promise settles only after the dialog is answered, so it is awaited after the click;
  // awaiting it here would hang.
  const kept = runChatCommand('clear', 'kai');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await kept;
  expect(fake.callsOf('hq.clearChat')).toEqual([]);

  const deleted = runChatCommand('clear');
  await expect.element(page.getByText('Delete the whole team chat for good?')).toBeVisible();
  await page.getByRole('button', { name: 'Delete' }).click();
  await deleted;
  // Without an agent the backend receives `null`, which stands for the team chat.
  expect(fake.callsOf('hq.clearChat')).toEqual([[null]]);
});

test('a letter typed anywhere begins a message, unless it belongs elsewhere', async () => {
  const key = (name: string, more: KeyboardEventInit = {}) =>
    isTypeToFocusKey(new KeyboardEvent('keydown', { key: name, ...more }));
  expect([key('a'), key('😀'), key('Enter'), key('a', { ctrlKey: true })]).toEqual([
    true,
    true,
    false,
    false,
  ]);
  const screen = await render(<textarea aria-label="Notes" />);
  await page.getByRole('textbox', { name: 'Notes' }).click();
  expect(key('a')).toBe(false);

  // This render replaces the text area, so the next refusal comes from the open dialog.
  await screen.rerender(<Dialog open onClose={() => {}} title="Hire someone" />);
  await expect.element(page.getByRole('dialog')).toBeVisible();
  expect(key('a')).toBe(false);
});
