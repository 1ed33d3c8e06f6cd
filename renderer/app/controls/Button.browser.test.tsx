/*
 * Drives the buttons in a real browser, with real focus, keys and layout, because what is checked
 * here depends on them: click counts, form submission, accessible descriptions and measured
 * positions.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { keysHere } from '../shortcuts';
import '../look/index.css';
import { ArmedButton } from './ArmedButton';
import { Button } from './Button';
import { IconButton } from './IconButton';

test('a double click only arms a destructive button; a press after reading acts', async () => {
  const stop = vi.fn();
  const screen = await render(
    <ArmedButton question="Stop 2? Click again" onConfirm={stop}>
      Stop 2
    </ArmedButton>,
  );
  // The first click arms the button and changes its words. The second arrives with a click count
  // of 2 and is ignored, so the button stays armed for the single click below.
  await userEvent.dblClick(screen.getByRole('button', { name: 'Stop 2' }));
  expect(stop).not.toHaveBeenCalled();
  await userEvent.click(screen.getByRole('button', { name: 'Stop 2? Click again' }));
  expect(stop).toHaveBeenCalledOnce();
});

test('a busy button, and one that says why it cannot be pressed, do nothing', async () => {
  const act = vi.fn();
  const submit = vi.fn();
  const screen = await render(
    <form onSubmit={submit}>
      <Button type="submit" busy="Committing…" onClick={act}>
        Commit
      </Button>
      <Button unavailable="Nothing is staged" onClick={act}>
        Push
      </Button>
    </form>,
  );
  // Enter on a focused submit button would submit the form, so the busy button has to prevent the
  // click's default as well as skip its handler. Tab then reaches the other button, which is only
  // aria-disabled and so keeps its place in the tab order.
  screen.getByRole('button', { name: 'Committing…' }).element().focus();
  await userEvent.keyboard('{Enter}{Tab}{Enter}');
  expect(document.activeElement).toHaveAccessibleDescription('Nothing is staged');
  expect([act, submit].map((spy) => spy.mock.calls.length)).toEqual([0, 0]);
});

test('a tooltip stays inside the window: above at its foot, and whole at its side', async () => {
  // In the bottom left corner there is no room below or to the left.
  const screen = await render(
    <div style={{ position: 'fixed', left: 0, bottom: 0 }}>
      <IconButton icon="refresh" label="Refresh changes" keys="⌘R" />
    </div>,
  );
  await userEvent.keyboard('{Tab}');
  const tooltip = screen.getByRole('tooltip');
  await expect.element(tooltip).toHaveTextContent(`Refresh changes${keysHere('⌘R')}`);
  const { bottom, left } = tooltip.element().getBoundingClientRect();
  expect(bottom).toBeLessThan(window.innerHeight - 28);
  expect(left).toBeGreaterThan(0);
  await userEvent.keyboard('{Shift}');
  await expect.element(tooltip).not.toBeInTheDocument();
});
