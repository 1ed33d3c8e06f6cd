/*
 * Takes a failing pane through the whole round: the throw reaches the boundary, the alert and the
 * report follow, and a retry renders the pane again.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { PaneBoundary } from './PaneBoundary';
import { installFakeBridge } from './testing/fakeBridge';

/**
 * Read at each render, so the test can mend the pane without new props.
 */
let isBroken = true;
function Tides() {
  if (isBroken) throw new Error('The tide is out.');
  return <p>high water</p>;
}

test('a pane that fails is reported, says why, and comes back when it is tried again', async () => {
  const { callsOf } = installFakeBridge();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const page = await render(
    <PaneBoundary label="Tides">
      <Tides />
    </PaneBoundary>,
  );
  await expect.element(page.getByRole('alert')).toHaveTextContent('Tides stoppedThe tide is out.');
  expect(callsOf('telemetry.reportError')).toMatchObject([[{ message: 'The tide is out.' }]]);

  // Mended before the click, because the retry renders `Tides` at once and would otherwise only
  // bring back the alert.
  isBroken = false;
  await page.getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByText('high water')).toBeVisible();
  vi.restoreAllMocks();
});
