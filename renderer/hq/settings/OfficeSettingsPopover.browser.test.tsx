/*
 * Drives the settings popover in a real browser against an example company whose host is a fake.
 * Each test starts its own company, opens the popover through its button, and then checks both
 * what the page shows and which calls reached the fake. Answers can be given at the start,
 * replaced midway, or computed for each call, which is how failures and recoveries are played.
 */
import { failure } from '@brenvik/shared-types';
import { afterEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { startExampleCompany } from '../testing/exampleCompany';
import { OfficeSettingsPopover } from './OfficeSettingsPopover';
import { getOfficeSettings } from './officeSettings';

const button = (name: string) => page.getByRole('button', { name });
const open = () => button('Office settings').click();
/**
 * A locator searches the page each time it is used, so it can be made before anything is rendered.
 */
const limit = page.getByRole('spinbutton', { name: /Daily spending limit/ });

// Choosing a look writes the office settings to this storage, which would otherwise outlast the
// test.
afterEach(() => localStorage.clear());

test('the office keeps what was chosen, and a limit is saved only when it is one', async () => {
  const { fake } = await startExampleCompany();
  await render(<OfficeSettingsPopover />);
  await open();
  await page.getByRole('radiogroup', { name: 'Light' }).getByText('Evening').click();
  await page.getByRole('radiogroup', { name: 'Tags' }).getByText('Only what needs you').click();
  // The pace was not touched and keeps its default, which shows that a change is merged into the
  // other settings.
  expect(getOfficeSettings()).toMatchObject({ lighting: 'evening', tags: false, pace: 'normal' });

  await expect.element(limit).toHaveValue(10);
  // Each of these gives a number that is not above zero, so the field returns to the stored 10 and
  // nothing is sent.
  for (const typed of ['0', '-5', '']) {
    await limit.fill(typed);
    await userEvent.keyboard('{Enter}');
    await expect.element(limit).toHaveValue(10);
  }
  await limit.fill('12.5');
  // Enter saves, and Tab then leaves the field, which runs the save again. The list below holds
  // 12.5 only once, so the second run must send nothing.
  await userEvent.keyboard('{Enter}{Tab}');
  await button('Remove limit').click();
  await expect.element(limit).toHaveValue(null);
  const saved = fake.callsOf('hq.saveCompany') as [{ dailyBudgetUsd: number }][];
  // Removing the limit is sent as 0. The exact list also proves that the three rejected entries
  // made no call.
  expect(saved.map(([{ dailyBudgetUsd }]) => dailyBudgetUsd)).toEqual([12.5, 0]);
});

test('starting over asks first, and says why it failed', async () => {
  const { fake } = await startExampleCompany({
    answers: { 'hq.reset': failure('A file is open.') },
  });
  await render(<OfficeSettingsPopover />);
  await open();
  await button('Reset Agents…').click();
  // The first button only opens the question; nothing has been sent to the host yet.
  expect(fake.callsOf('hq.reset')).toEqual([]);
  await button('Reset everything').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('A file is open.');
  // The question stays open after the failure, so the same button can try again, and the success
  // closes the popover.
  fake.answer('hq.reset', { success: true });
  await button('Reset everything').click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('the pool shows what is left of each provider, and lets the user choose a fast model', async () => {
  const usage = { turns: 1, tokens: 12_345, costUsd: 1.5 };
  const claude = {
    ...{ providerId: 'anthropic', nearLimit: true, usage: { ...usage, crossReviews: 1 } },
    windows: [
      { label: '5 hours', utilization: 0.904 },
      { label: 'Week', utilization: 1.3 },
    ],
    models: [
      { id: 'opus', tier: 'max' },
      { id: 'haiku', tier: 'fast' },
    ],
  };
  // Zero only at the first reading, which gets the providers; every later one gets the error.
  let reads = 0;
  const { fake } = await startExampleCompany({
    // What was read first stays while the later readings fail.
    answers: {
      'hq.poolStatus': () => (reads++ ? { error: 'No answer.' } : { providers: [claude] }),
    },
  });
  await render(<OfficeSettingsPopover />);
  await open();
  await page.getByRole('tab', { name: 'Models' }).click();
  await expect.element(page.getByText('Failover needs a second connected provider.')).toBeVisible();
  const section = page.getByRole('region', { name: 'Claude' });
  // 0.904 is rounded to 90%, and 1.3 is capped at 100%.
  for (const text of ['90%', '100%', 'Near limit', '1 cross-review'])
    await expect.element(section).toHaveTextContent(text);

  const fast = page.getByRole('combobox', { name: 'Fast model' });
  const offered = fast.element().querySelectorAll('option');
  // The model of tier "max" is left out, as it is neither fast nor the saved choice.
  expect([...offered].map(({ label }) => label)).toEqual(['Automatic', 'Claude · haiku']);
  await fast.selectOptions('Claude · haiku');
  await page.getByRole('switch', { name: 'Keep work going' }).click();
  expect(fake.callsOf('hq.saveCompany')).toMatchObject([
    [{ pool: { quickModel: { provider: 'anthropic', model: 'haiku' } } }],
    [{ pool: { failover: false } }],
  ]);

  // Comes from a later reading, the first of which follows 1.5 seconds after the tab is shown. The
  // provider's card must survive it.
  await expect.element(page.getByText('No answer.')).toBeVisible();
  await expect.element(section).toBeVisible();
});
