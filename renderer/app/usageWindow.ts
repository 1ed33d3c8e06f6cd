import type { QuotaInfo, QuotaWindow } from '@brenvik/shared-types';

export type UsageDisplay = 'used' | 'remaining';

/** The short windows, whose limits are reached first, by the names that providers use. */
const SHORT_WINDOWS = new Set([
  'five_hour',
  'session',
  'primary',
  'tokens_limit',
  'hourly',
  'daily',
]);

export type MeasuredWindow = QuotaWindow & { readonly utilization: number };
export const measuredWindows = (quota: QuotaInfo | undefined): MeasuredWindow[] =>
  (quota?.windows ?? []).filter(
    (window): window is MeasuredWindow => typeof window.utilization === 'number',
  );

/** The window to show where there is room for one: the short one, else the next to reset, else the fullest. */
export function pickUsageWindow(quota: QuotaInfo | undefined): MeasuredWindow | undefined {
  const windows = measuredWindows(quota);
  const short = windows.find(({ id }) => SHORT_WINDOWS.has(id.toLowerCase()));
  if (short) return short;
  const least = (of: (window: MeasuredWindow) => number | undefined) =>
    windows
      .filter((window) => typeof of(window) === 'number')
      .toSorted((one, other) => (of(one) ?? 0) - (of(other) ?? 0))[0];
  return least(({ resetsAt }) => resetsAt) ?? least(({ utilization }) => -utilization);
}

export const percentOf = ({ utilization }: MeasuredWindow) => Math.round(utilization * 100);

/** How much is used of the window that is shown. */
export function usagePercent({ quota }: { readonly quota?: QuotaInfo }): number | undefined {
  const window = pickUsageWindow(quota);
  return window && percentOf(window);
}
