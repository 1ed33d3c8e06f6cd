/*
 * Drives the display with a fake bridge whose level is a plain variable: a change from outside
 * brings it up, its own buttons write back through `zoom.setLevel`, and it leaves once the pointer
 * does.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import './look/index.css';
import { installFakeBridge } from './testing/fakeBridge';
import { ZoomHud } from './ZoomHud';

test('the display comes with a change of the zoom, steps to the limit and goes again', async () => {
  let level = 0;
  installFakeBridge({
    'zoom.getLevel': () => level,
    'zoom.setLevel': (next: number) => {
      level = next;
    },
  });
  await render(<ZoomHud />);
  const display = page.getByRole('status');
  await expect.element(display).not.toBeInTheDocument();

  // Level 3.5 reads 189%; one step up reads 207% and is the limit, so the button goes dead.
  level = 3.5;
  // A page cannot zoom itself; its density changes with the frame that it stands in.
  const frame = window.frameElement as HTMLElement | null;
  if (!frame) throw new Error('The test page stands in no frame.');
  frame.style.zoom = '1.5';
  await expect.element(display).toHaveTextContent('189%');
  frame.style.zoom = '';
  await page.getByRole('button', { name: 'Zoom in' }).click();
  await expect.element(display).toHaveTextContent('207%');
  await expect.element(page.getByRole('button', { name: 'Zoom in' })).toBeDisabled();
  await page.getByRole('button', { name: 'Reset' }).click();
  expect(level).toBe(0);
  // The clicks left the pointer on the display, which holds it open; its time only runs once the
  // pointer is away.
  await page.getByRole('status').unhover();
  await expect.element(display).not.toBeInTheDocument();
});
