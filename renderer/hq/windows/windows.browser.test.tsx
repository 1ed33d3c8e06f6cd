/*
 * Runs the window layer in a real browser and checks where windows stand, how large they are,
 * which is in front and where the focus goes. Each test starts with the example company and a
 * viewport of 1200 by 900. The layer begins 200 px from the left and 100 px from the top, which
 * leaves it 1000 by 800.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { hqActions } from '../store/hqActions';
import { getHqState } from '../store/hqState';
import { startExampleCompany } from '../testing/exampleCompany';
import { HARBOUR, TIDEBOOK } from '../testing/exampleLog';
import { WidgetLayer } from './WidgetLayer';

const LAYER = { left: 200, top: 100 };
const windowOf = (name: string) => page.getByRole('dialog', { name, exact: true });
/**
 * Waits for the window first, then turns its corner in the viewport into one in the layer, which
 * is how windowPlace counts.
 */
const cornerOf = async (name: string) => {
  await expect.element(windowOf(name)).toBeVisible();
  const { left, top } = windowOf(name).element().getBoundingClientRect();
  return [Math.round(left - LAYER.left), Math.round(top - LAYER.top)];
};

beforeEach(async () => {
  await page.viewport(1200, 900);
  await startExampleCompany();
  // The cascade and the change of front window need more than one window open.
  hqActions.setMultiWindow(true);
  // What opens is measured at once, and not on its way.
  const still = document.createElement('style');
  still.textContent = '.hq-widget { animation: none !important }';
  document.head.append(still);
  await render(
    <div style={{ position: 'fixed', ...LAYER, right: 0, bottom: 0 }}>
      <WidgetLayer />
      <button type="button" onClick={() => hqActions.setPanel('inbox')}>
        Open the inbox
      </button>
    </div>,
  );
  // Vitest runs the returned function after the test, so the style elements do not pile up in the
  // head.
  return () => still.remove();
});

test('a window opens beside the click, on the side that has room, and the others in a cascade', async () => {
  hqActions.selectAgent('kai', { x: 300, y: 200 });
  expect(await cornerOf('Kai')).toEqual([300 - LAYER.left + 14, 200 - LAYER.top - 40]);
  hqActions.selectAgent('arda', { x: 1100, y: 200 });
  // The click is at 900 in the layer. On the right, 900 + 14 + 440 would pass the limit of 1000 -
  // 8, so the window goes left, to 446.
  expect(await cornerOf('Arda')).toEqual([1100 - LAYER.left - 14 - 440, 200 - LAYER.top - 40]);

  hqActions.setPanel('work');
  // No click is given, and two windows are open already, so the index is 2: x is 488 and y is 112.
  expect(await cornerOf('Board')).toEqual([1000 - 440 - 16 - 2 * 28, 56 + 2 * 28]);
});

test('a window stays where it is dropped, makes way for a smaller screen and comes back', async () => {
  hqActions.selectProject(HARBOUR);
  const [x = 0, y = 0] = await cornerOf('harbour-board');
  const title = windowOf('harbour-board').getByText('harbour-board', { exact: true }).first();
  await userEvent.dragAndDrop(title, document.body, {
    sourcePosition: { x: 5, y: 5 },
    targetPosition: { x: 700, y: 400 },
  });
  const dropped = await cornerOf('harbour-board');
  expect(dropped).not.toEqual([x, y]);

  await page.viewport(700, 900);
  // The layer is now 500 wide, so the window can start at 52 at most. The height is the same, and
  // so is y.
  await expect.poll(() => cornerOf('harbour-board')).toEqual([700 - 200 - 440 - 8, dropped[1]]);
  await page.viewport(1200, 900);
  await expect.poll(() => cornerOf('harbour-board')).toEqual(dropped);

  await windowOf('harbour-board').getByRole('button', { name: 'Close harbour-board' }).click();
  await expect.element(windowOf('harbour-board')).not.toBeInTheDocument();
  hqActions.selectProject(HARBOUR);
  // The window was removed in between, so this place comes from the saved layout.
  expect(await cornerOf('harbour-board')).toEqual(dropped);
});

test('a window that was only made lower is as low when it opens again', async () => {
  hqActions.selectAgent('kai');
  await expect.element(windowOf('Kai')).toBeVisible();
  const { left, top, width, height } = windowOf('Kai').element().getBoundingClientRect();
  // Grabs the corner 4 px inside the edge and pulls it straight up by 100 px, so the width stays
  // as it was.
  await userEvent.dragAndDrop(windowOf('Kai'), document.documentElement, {
    sourcePosition: { x: width - 4, y: height - 4 },
    targetPosition: { x: left + width - 4, y: top + height - 104 },
  });
  const heightNow = () => windowOf('Kai').element().getBoundingClientRect().height;
  await expect.poll(heightNow).toBe(height - 100);
  hqActions.closeTopWidget();
  hqActions.selectAgent('kai');
  await expect.poll(heightNow).toBe(height - 100);
});

test('a press anywhere in a window brings it to the front', async () => {
  hqActions.selectAgent('maya', { x: 300, y: 300 });
  hqActions.selectProject(TIDEBOOK);
  await expect.element(windowOf('tidebook')).toBeVisible();
  expect(getHqState().panel).toBe('project');

  await windowOf('Maya').getByText('Product manager').click();
  expect(getHqState().panel).toBe('agent');
  // Closes the window that was pressed, although the other one was opened later.
  expect(hqActions.closeTopWidget()).toBe(true);
  await expect.element(windowOf('Maya')).not.toBeInTheDocument();
});

test('a key that opens a window leads into it, and its end leads back', async () => {
  const opener = page.getByRole('button', { name: 'Open the inbox' });
  // Tab and Enter matter here: a window takes the focus only if its opener matches
  // button:focus-visible.
  await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  await expect.element(windowOf('Inbox')).toHaveFocus();
  await windowOf('Inbox').getByRole('button', { name: 'Close Inbox' }).click();
  await expect.element(opener).toHaveFocus();
});

test('the window of somebody who left, and of a project that was taken back, says so', async () => {
  hqActions.selectAgent('nobody');
  await expect.element(windowOf('Agent')).toHaveTextContent('They are no longer in the company.');
  hqActions.selectProject('/gone');
  await expect.element(windowOf('Project')).toHaveTextContent('This project is no longer granted.');
});
