/*
 * Renders the chip on a fake bridge, plays the desktop process by emitting update states, and
 * presses the buttons as a user would. One test follows an update from its download until it is
 * put away, the other follows the notes shown after an update.
 */
import type { UpdateStatus } from '@brenvik/shared-types';
import { beforeEach, expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { UpdateChip } from './UpdateChip';

/**
 * The first bullet has more than 90 characters, so its first sentence is set apart as a lead.
 */
const NOTES = `Everything is **faster**.

## Added
- Tides work offline. They are kept for a week after the last look at them, and \`tide sync\` brings them again.
  - also for small harbours

## Fixed
- A crash on start`;

let fake: ReturnType<typeof installFakeBridge>;
beforeEach(() => {
  // The chip reads the versions put away from storage when it mounts, so a leftover could hide it.
  localStorage.clear();
  fake = installFakeBridge({ 'update.getStatus': { status: 'idle' } });
});
const tell = (status: UpdateStatus) => fake.emit('update.onStatus', status);

test('an update is offered until it is put away, and its notes can be read', async () => {
  const screen = await render(<UpdateChip />);
  tell({ status: 'downloading', progress: 40, version: '2.0.0' });
  await expect.element(screen.getByText('Updating 40%')).toBeVisible();
  tell({ status: 'downloaded', version: '2.0.0', notes: NOTES });
  await screen.getByRole('button', { name: "What's new" }).click();
  const notes = screen.getByRole('dialog', { name: 'Brenvik 2.0.0 release notes' });
  await expect.element(notes.getByText('Tides work offline.')).toBeVisible();
  await notes.getByRole('button', { name: 'Restart to update' }).click();
  // Asking for the install does not close the notes, so the next step can still press their close
  // button.
  expect(fake.calls.map(([method]) => method)).toContain('update.install');
  await notes.getByRole('button', { name: 'Close release notes' }).click();
  await screen.getByRole('button', { name: 'Dismiss update notice' }).click();
  await expect.element(screen.getByText('Update ready')).not.toBeInTheDocument();
  // Only 2.0.0 was put away, so 2.1.0 is offered.
  tell({ status: 'available', version: '2.1.0' });
  await expect.element(screen.getByText('Update 2.1.0')).toBeVisible();
});

test('after an update, what is new is shown until it was read', async () => {
  const screen = await render(<UpdateChip />);
  tell({ status: 'idle', whatsNew: { version: '2.0.0', notes: NOTES } });
  const chip = screen.getByRole('button', { name: "What's new in 2.0.0" });
  // Three presses open, fold and open again. If folding counted as reading, the chip would be gone
  // before the third.
  for (let press = 0; press < 3; press += 1) await chip.click();
  await screen.getByRole('button', { name: 'Got it' }).click();
  await expect.element(screen.getByText("What's new in 2.0.0")).not.toBeInTheDocument();
});
