/*
 * Checks the order in which one window is chosen from several: a known short id first, then the
 * earliest reset, then the highest utilization, and nothing when no window has a figure.
 */
import type { QuotaWindow } from '@brenvik/shared-types';
import { expect, test } from 'vitest';
import { pickUsageWindow } from './usageWindow';

const HOUR = 3_600_000;
const soon = Date.now() + 2 * HOUR;
const late = Date.now() + 72 * HOUR;
const week: QuotaWindow = { id: 'weekly', label: 'Week', utilization: 0.8, resetsAt: late };
/**
 * Wins by its id in the first row; renamed to `tier` in the second, it wins only by its reset, 2
 * hours away against 72.
 */
const hours: QuotaWindow = { id: 'five_hour', label: '5h', utilization: 0.1, resetsAt: soon };

test.each([
  ['the short window', [week, hours], 'five_hour'],
  ['the one that resets next', [week, { ...hours, id: 'tier' }], 'tier'],
  [
    'the fullest',
    [
      { id: 'a', label: '', utilization: 0.2 },
      { id: 'b', label: '', utilization: 0.7 },
    ],
    'b',
  ],
  ['none without figures', [{ id: 'session', label: '' }], undefined],
])('of several windows %s counts', (_name, windows, id) =>
  expect(pickUsageWindow({ windows })?.id).toBe(id),
);
