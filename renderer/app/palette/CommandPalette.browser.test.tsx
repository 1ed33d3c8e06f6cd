/*
 * Drives the mounted palette by keyboard alone and checks what leaves it: a command handler, the
 * settings event, the tab callback, the closing and the focus. Workspace is rendered before each
 * test to publish the menu flags. App holds the open state, so closing swaps the palette for the
 * text "closed", which tests can wait for.
 */
import '../look/index.css';
import { useState } from 'react';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { subscribeCommands } from '../commandBus';
import { useMenuContext } from '../menuState';
import { onEvent } from '../windowEvents';
import { CommandPalette } from './CommandPalette';

/**
 * The first path is also the projectPath that App passes, so only the second may be offered.
 */
const TABS = ['/code/tidebook', '/code/harbour'].map((path) => ({ path, name: '' }));

/** Says what makes sense now, as the workspace does long before anybody opens the palette. */
function Workspace() {
  // The flags reach the menu state in the next animation frame, not during the render, and they
  // outlive the component.
  useMenuContext({ isRepo: true, isTerminalView: false });
  return null;
}
function App({ onSelectTab = () => {} }: { onSelectTab?: (path: string) => void }) {
  const [isOpen, setOpen] = useState(true);
  return isOpen ? (
    <CommandPalette
      projectPath="/code/tidebook"
      tabs={TABS}
      onSelectTab={onSelectTab}
      onClose={() => setOpen(false)}
    />
  ) : (
    <p>closed</p>
  );
}
beforeEach(async () => {
  await render(<Workspace />);
});
/**
 * Reads the rows as they are at this moment, without waiting, so a test first awaits something
 * that shows the list is up to date.
 */
const titles = () =>
  page
    .getByRole('option')
    .elements()
    .map((row) => row.querySelector('.row-title')?.textContent);

test('the keyboard finds a command, runs it and closes the palette', async () => {
  const push = vi.fn();
  onTestFinished(subscribeCommands(() => ({ 'git.push': push })));
  await render(<App />);

  // Nothing is clicked first: the palette has to take the focus by itself for these keys to
  // arrive.
  await userEvent.keyboard('git push{Enter}');

  expect(push).toHaveBeenCalledOnce();
  await expect.element(page.getByText('closed')).toBeVisible();
});

test('"@" narrows to settings, and a chosen pane is opened there', async () => {
  const opened = vi.fn();
  onTestFinished(onEvent('brenvik:open-settings', (pane) => opened(pane)));
  await render(<App />);

  await userEvent.keyboard('@voice');
  await expect.element(page.getByText(/^1 result ·/)).toBeVisible();
  expect(titles()).toEqual(['Voice']);

  await userEvent.keyboard('{Enter}');
  expect(opened).toHaveBeenCalledExactlyOnceWith('voice');
});

test('the other open projects are offered, the active one and what makes no sense now are not', async () => {
  const onSelectTab = vi.fn();
  await render(<App onSelectTab={onSelectTab} />);

  await userEvent.keyboard('>');
  await expect.element(page.getByText('Open Projects')).toBeVisible();
  expect(titles()).toContain('harbour');
  expect(titles()).not.toContain('tidebook');
  expect(titles()).not.toContain('Split Right');

  // ArrowUp from the first row is expected to wrap round to the last. Open Projects closes the
  // group order and harbour is its only row, so Enter picks it.
  await userEvent.keyboard('{ArrowUp}{Enter}');
  expect(onSelectTab).toHaveBeenCalledExactlyOnceWith('/code/harbour');
});

test('a command that moves the focus keeps it, another one leaves it where it was', async () => {
  await render(
    <>
      <input aria-label="Terminal" />
      <input aria-label="Chat" />
    </>,
  );
  const field = (name: string) => page.getByRole('textbox', { name, includeHidden: true });
  const focusChat = () => (field('Chat').element() as HTMLElement).focus();
  onTestFinished(subscribeCommands(() => ({ 'view.agents': focusChat, 'git.pull': () => {} })));

  // The handler of git.pull does nothing, so the focus must return to Terminal. That of
  // view.agents focuses Chat, and closing must not take the focus back.
  for (const [query, name] of [
    ['git pull', 'Terminal'],
    ['agents', 'Chat'],
  ] as const) {
    (field('Terminal').element() as HTMLElement).focus();
    const palette = await render(<App />);
    await userEvent.keyboard(`${query}{Enter}`);
    await expect.element(page.getByText('closed')).toBeVisible();
    await expect.element(field(name)).toHaveFocus();
    // Otherwise the "closed" of the first round would still be on the page and satisfy the wait of
    // the second.
    await palette.unmount();
  }
});
