/*
 * Renders the run log in a real browser, since both tests depend on layout and scrolling. One
 * checks where a long output is folded, the other when the log sticks to its end. The second is a
 * chain: each step starts from the scroll position that the step before it left.
 */
import type { RunLogLine } from '@brenvik/shared-types/agents';
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { RunTerminal } from './RunTerminal';

const linesOf = (count: number) =>
  Array.from({ length: count }, (_none, index) => `line ${index + 1}`).join('\n');
/**
 * The fixed height makes long logs overflow, without which there would be nothing to scroll.
 */
const shown = (...lines: readonly Partial<RunLogLine>[]) => (
  <div style={{ height: 200 }}>
    <RunTerminal log={{ runId: 'run-1', lines: lines as RunLogLine[] }} live={false} name="Deniz" />
  </div>
);

test('a long output shows its first 8 lines, and the rest when asked', async () => {
  const page = await render(shown({ k: 'out', text: linesOf(9) }, { k: 'out', text: linesOf(8) }));
  expect(page.getByText('line 9').query()).toBeNull();
  // Nine lines are one over the limit and eight are exactly at it, so only the first output gets a
  // button.
  expect(page.getByRole('button').elements()).toHaveLength(1);

  await page.getByRole('button', { name: '… +1 lines' }).click();
  await expect.element(page.getByText('line 9')).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Show less' })).toBeVisible();
});

test('the log follows new lines until the reader scrolls up, and again from its end', async () => {
  // Every render gets slices of this one array. The log keys its lines by object identity, so
  // lines made anew would count as different ones.
  const lines = Array.from({ length: 400 }, (_none, index) => ({
    k: 'say' as const,
    text: `reply ${index + 1}.`,
  }));
  const page = await render(shown(...lines.slice(0, 200)));
  const panel = page.getByRole('region', { name: 'Run log of Deniz' }).element();
  const gap = () => panel.scrollHeight - panel.scrollTop - panel.clientHeight;
  await expect.element(page.getByText('reply 200.')).toBeVisible();
  await expect.poll(gap).toBeLessThan(2);

  // Earlier lines come while the reader goes up to them, and what was read stays where it is.
  await expect
    .poll(() => {
      // Each attempt of the poll scrolls a little further up, until the first line has been drawn.
      panel.scrollTop -= 150;
      return page.getByText('reply 1.', { exact: true }).query();
    })
    .not.toBeNull();
  panel.scrollTop = 0;
  const first = page.getByText('reply 1.', { exact: true });
  await expect.element(first).toBeInViewport();
  await page.rerender(shown(...lines.slice(0, 300)));
  await expect.element(page.getByText('reply 300.')).toBeInTheDocument();
  await expect.element(first).toBeInViewport();

  panel.scrollTop = panel.scrollHeight;
  // The first line leaves the page once the log is back at its end, so this waits for that before
  // more lines arrive.
  await expect.element(first).not.toBeInTheDocument();
  await page.rerender(shown(...lines));
  await expect.element(page.getByText('reply 400.')).toBeInViewport();
});
