/*
 * Checks the pure functions that turn a quota into figures, ticks and short texts. The fixtures
 * are one connected provider and two windows, one resetting soon and one late, which the cases
 * combine or override through withQuota.
 */
import type { QuotaWindow } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { litTicks, providerFigure, providerInitials, usageSubtitle, windowUses } from './usage';

const HOUR = 3_600_000;
const soon = Date.now() + 2 * HOUR;
const late = Date.now() + 72 * HOUR;
const week: QuotaWindow = { id: 'weekly', label: 'Week', utilization: 0.8, resetsAt: late };
const hours: QuotaWindow = { id: 'five_hour', label: '5h', utilization: 0.1, resetsAt: soon };
const claude = { id: 'anthropic', label: 'Claude', connected: true };
const withQuota = (...windows: QuotaWindow[]) => ({ ...claude, quota: { windows } });

test('the figure shows the rest, and its colour depends on what is used', () => {
  // 92% used leaves 8%, so the text says 8% and one tick is lit, while the tone comes from the 92
  // and is danger.
  const full = withQuota({ ...hours, utilization: 0.92 });
  const figure = { text: '8%', tone: 'danger', tip: '92% used · 8% left' };
  expect(providerFigure(full, 'remaining')).toEqual(figure);
  expect(windowUses(full.quota, 'remaining')).toMatchObject([{ figure, ticks: 1, reset: '2h' }]);
  expect(providerFigure({ ...full, connected: false }, 'used')).toEqual({ text: 'off' });
});

// 4 rounds to no tick and is raised to one, 96 rounds up to ten, and 130 is capped at ten.
test.each([
  [0, 0],
  [4, 1],
  [74, 7],
  [96, 10],
  [130, 10],
])('%i%% lights %i of ten ticks', (percent, lit) => expect(litTicks(percent)).toBe(lit));

// In the first case the week comes first and is fuller, yet the window that resets sooner is
// named. The plan ' claude' counts as a repeat because spaces and case are ignored.
test.each([
  ['its window and reset', withQuota(week, hours), false, '5h · 2h left'],
  ['only the reset', withQuota({ ...hours, label: '' }), false, '2h left'],
  ['no reset', withQuota({ id: 'x', label: '', utilization: 0 }), false, 'no reset reported'],
  ['the plan', { ...withQuota(hours), plan: 'Max' }, true, 'Max'],
  ['no plan that repeats the name', { ...withQuota(hours), plan: ' claude' }, true, ''],
  ['no quota', withQuota(), false, 'No quota reported'],
  ['the fault', { ...claude, connected: false, error: 'Signed out' }, true, 'Signed out'],
])('beside a provider stands %s', (_name, provider, isExtended, text) =>
  expect(usageSubtitle(provider, isExtended)).toBe(text),
);

// Only the first two words count, so 'models' adds no letter. A blank label leaves no words and
// gives '?'.
test.each([
  ['Claude', 'C'],
  ['open-router models', 'OR'],
  ['Z.AI', 'ZA'],
  [' ', '?'],
])('"%s" is %s where room is short', (label, initials) =>
  expect(providerInitials(label)).toBe(initials),
);
