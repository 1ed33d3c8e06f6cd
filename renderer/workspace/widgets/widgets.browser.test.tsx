/*
 * Renders the three widgets in a real browser against a fake bridge and checks what a user sees.
 * Each test installs its own answers before it renders, because the widgets ask the bridge on
 * their own. Later answers replace earlier ones, and a click or an emitted event makes the widget
 * read them.
 */
import type { Settings } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../app/look/index.css';
import { publishSettings } from '../../app/settings';
import { installFakeBridge } from '../../app/testing/fakeBridge';
import { DaemonVersionBanner } from './DaemonVersionBanner';
import { PresenceChip } from './PresenceChip';
import { UsagePanel } from './UsagePanel';

test('providers are hidden and shown again with the keyboard, and the head changes the view', async () => {
  let saved = { usagePanelView: 'compact' } as Settings;
  installFakeBridge({
    'settings.updatePreferences': (patch: Partial<Settings>) => {
      // A patch holds only the changed fields, so it is merged. The variable outside lets the test
      // check what was stored.
      saved = { ...saved, ...patch };
      return { success: true, settings: saved };
    },
    'providers.list': [
      { id: 'anthropic', label: 'Claude', status: { connected: true } },
      { id: 'openai', label: 'Codex', status: { connected: true } },
      { id: 'zai', label: 'GLM', status: { connected: true } },
      { id: 'cursor', label: 'Cursor', status: { connected: false } },
    ],
    'providers.quota': (id: string) =>
      id === 'openai'
        ? Promise.reject(new Error('offline'))
        : { windows: [{ id: 'session', label: '5h', utilization: 0.72 }] },
  });
  publishSettings(saved);
  const page = await render(<UsagePanel />);
  const panel = page.getByRole('region', { name: 'Usage' });
  // Cursor is neither connected nor in error, so it is left out and the count is 3/3. Codex stays
  // connected although its quota fails, and shows a dash.
  await expect.element(panel).toHaveTextContent('Usage3/3Claude5h72%CodexNo quota reported—GLM');

  // One Tab serves both rounds below: the focus has to be back in the panel, outside the rows,
  // before the second Shift+F10, or 'Hide GLM' would not be offered.
  await userEvent.keyboard('{Tab}');
  for (const name of ['Hide Claude', 'Hide GLM']) {
    await userEvent.keyboard('{Shift>}{F10}{/Shift}');
    page.getByRole('menuitem', { name }).element().focus();
    await userEvent.keyboard('{Enter}');
  }
  await expect.element(panel).toHaveTextContent('Usage1/1CodexNo quota reported—2 hidden');
  await page.getByRole('button', { name: '2 hidden' }).click();
  // This item exists only because two providers are hidden.
  await page.getByRole('menuitem', { name: 'Show all' }).click();
  expect(saved.hiddenUsageProviders).toEqual([]);

  // The first click goes from compact to full, the second from full to title. The pattern is
  // anchored so that it does not match 'Refresh usage'.
  await page.getByRole('button', { name: /^Usage/ }).click();
  await page.getByRole('button', { name: /^Usage/ }).click();
  // The first C is the initial that is seen, and the name after it is for screen readers.
  await expect.element(panel).toHaveTextContent('CClaude 72%');
  expect(saved.usagePanelView).toBe('title');
});

test('the banner says what the old service waits for, and why a restart failed', async () => {
  // Without a running version the text says 'an older version'.
  const stale = { running: null, app: '2.0.0' };
  const waitingFor = { terminals: [{ id: '1' }], agents: 2, company: 1 };
  const { answer } = installFakeBridge({
    'daemon.status': { ok: true, stale, waitingFor },
    'daemon.restart': { success: false },
  });
  const page = await render(<DaemonVersionBanner />);
  const banner = page.getByRole('status');
  await expect
    .element(banner)
    .toHaveTextContent(
      'Brenvik 2.0.0 is installed; its background service still runs an older version and moves to the new one by itself once nothing is running in it. It is waiting for 1 terminal in use, 2 agents, work in Agents to finish.',
    );
  await page.getByRole('button', { name: 'Restart now' }).click();
  // The refusal carries no error text, so the fallback of the banner appears.
  await expect.element(page.getByRole('alert')).toHaveTextContent('The service did not come back.');

  // Both answers must be in place before the click, because a restart reads the status right after
  // it. The banner then goes without waiting for the poll.
  answer('daemon.restart', { success: true });
  answer('daemon.status', { ok: true, stale: null });
  await page.getByRole('button', { name: 'Restart now' }).click();
  await expect.element(banner).not.toBeInTheDocument();
});

test('the chip counts the other devices, and disappears with the last one', async () => {
  const device = (id: string, name: string) => ({ id, kind: 'remote', device: name, you: false });
  // Of the four clients, the one marked as you is dropped. Session phone is already listed as
  // remote:phone, while attic is not, so the total is 3 + 1 = 4.
  const { answer, emit } = installFakeBridge({
    'clients.list': [
      { id: '1', kind: 'window', you: true },
      ...[device('2', 'web'), device('3', 'web'), device('remote:phone', 'phone')],
    ],
    'remote.getStatus': { enabled: true, sessions: [{ id: 'attic' }, { id: 'phone' }] },
  });
  const page = await render(<PresenceChip />);
  const chip = page.getByRole('img', { name: '4 other devices connected' });
  await expect.element(chip).toBeVisible();
  // The chip can take the focus, and that opens its tooltip without a mouse.
  await userEvent.keyboard('{Tab}');
  await expect
    .element(page.getByRole('tooltip'))
    .toHaveTextContent('Also here: Browser ×2, Phone, Remote device');

  answer('clients.list', [{ id: '1', kind: 'window', you: true }]);
  // A rejected status counts as no sessions. The chip can then disappear although one of the two
  // calls fails.
  answer('remote.getStatus', () => Promise.reject(new Error('gone')));
  emit('clients.onChanged');
  await expect.element(chip).not.toBeInTheDocument();
});
