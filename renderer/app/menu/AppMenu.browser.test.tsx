/*
 * Drives the application menu in a real browser with keys and pointer, beside a text field and a
 * textarea that plays the shell. The command handlers write to `ran`, so a test sees which
 * commands ran, in which order and how often. Each test starts with an empty list and the focus in
 * the field.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../look/index.css';
import { useCommandHandlers } from '../commandBus';
import { useMenuContext } from '../menuState';
import { installFakeBridge } from '../testing/fakeBridge';
import { TopBar } from '../topbar/TopBar';
import { useMenuKeys } from './menuKeys';

const ran: string[] = [];

function Page() {
  useMenuKeys();
  useMenuContext({ hasProject: true });
  // The chat command notes which element has the focus while it runs. "chat from Message"
  // therefore proves that the focus was back in the field before the command, not just after it.
  useCommandHandlers({
    'view.chat': () => ran.push(`chat from ${document.activeElement?.getAttribute('aria-label')}`),
    'project.commandPalette': () => ran.push('palette'),
    'sidebar.toggle': () => ran.push('sidebar'),
    'app.settings': () => ran.push('settings'),
  });
  return (
    <>
      <TopBar />
      <input aria-label="Message" defaultValue="two words" />
      <div className="xterm">
        <textarea aria-label="Shell" />
      </div>
    </>
  );
}

/**
 * Locators look for their element at each use, so they can be made before anything is rendered.
 */
const bar = page.getByRole('menubar', { name: 'Application menu' });
const menu = (name: string) => page.getByRole('menu', { name });

// The list is emptied in place, since the handlers push to this very array. The click comes last,
// as it gives the field the focus that the tests build on.
beforeEach(async () => {
  ran.length = 0;
  installFakeBridge();
  await render(<Page />);
  await page.getByLabelText('Message').click();
});

test('Alt alone enters the menu, arrows and letters walk it, and the field has the focus again', async () => {
  await userEvent.keyboard('{Alt}');
  await expect.element(bar.getByRole('menuitem', { name: 'File' })).toHaveFocus();
  for (const name of ['Edit', 'View']) {
    await userEvent.keyboard('{ArrowRight}');
    await expect.element(bar.getByRole('menuitem', { name })).toHaveFocus();
  }
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(menu('View')).toBeVisible();
  // With a menu open, the arrow opens the neighbouring menu instead of only moving along the bar.
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(menu('Go')).toBeVisible();
  await userEvent.keyboard('{ArrowLeft}');
  await expect.element(menu('View')).toBeVisible();
  await userEvent.keyboard('c');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => ran).toEqual(['chat from Message']);
  await expect.element(bar).not.toBeInTheDocument();
});

test('Escape leaves the open menu first, then the bar', async () => {
  // Alt is held while "v" is pressed, which opens View at once, without a stop at the bar.
  await userEvent.keyboard('{Alt>}v{/Alt}');
  await expect.element(menu('View')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(menu('View')).not.toBeInTheDocument();
  await expect.element(bar.getByRole('menuitem', { name: 'View' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByLabelText('Message')).toHaveFocus();
});

test('an open menu follows the pointer along the bar, and a press beside it ends it', async () => {
  await page.getByRole('button', { name: 'Application menu' }).click();
  await expect.element(menu('File')).toBeVisible();
  await bar.getByRole('menuitem', { name: 'Run' }).hover();
  await expect.element(menu('Run')).toBeVisible();
  // The point has to lie outside the open menu, or the press would land on it.
  await userEvent.click(document.body, { position: { x: 300, y: 300 } });
  await expect.element(bar).not.toBeInTheDocument();
});

test('what the mouse chooses in the menu acts on the field that had the focus', async () => {
  // The press on the button comes between the field and the command, yet the command must still
  // find the field focused.
  await page.getByRole('button', { name: 'Application menu' }).click();
  await bar.getByRole('menuitem', { name: 'View' }).hover();
  await menu('View').getByRole('menuitem', { name: 'Chat' }).click();
  await expect.poll(() => ran).toEqual(['chat from Message']);
});

test('a key of the menu runs its command once, and leaves the shell and the text what is theirs', async () => {
  // The first chord selects a word in the field and must run nothing. Shift is released before
  // "b", so that only Ctrl+B arrives.
  await userEvent.keyboard('{Control>}{Shift>}{ArrowLeft}{/Shift}b{/Control}');
  expect(ran).toEqual(['sidebar']);
  await page.getByLabelText('Shell').click();
  // In the shell, Ctrl+B and F10 belong to the shell: no second "sidebar" is added and the bar
  // stays closed. Ctrl+comma and Ctrl+Shift+P still reach the menu's commands.
  await userEvent.keyboard('{Control>}b,{/Control}{F10}{Control>}{Shift>}p{/Shift}{/Control}');
  expect(ran).toEqual(['sidebar', 'settings', 'palette']);
  await expect.element(bar).not.toBeInTheDocument();
});
