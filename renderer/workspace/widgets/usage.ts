import type { QuotaInfo } from '@brenvik/shared-types';
import { formatResetsIn } from '../../app/format';
import {
  measuredWindows,
  percentOf,
  pickUsageWindow,
  type UsageDisplay,
  usagePercent,
} from '../../app/usageWindow';
import type { ListedProvider } from '../../app/useProviders';

export const displayPercent = (percent: number, display: UsageDisplay) =>
  display === 'remaining' ? Math.max(0, 100 - percent) : percent;

/** The colour depends on what is used, also where the rest is shown. Most of the time there is none. */
export function usageSeverity(percent: number | undefined): 'danger' | 'warn' | undefined {
  if (percent === undefined || percent < 70) return undefined;
  return percent >= 90 ? 'danger' : 'warn';
}

/** How many of ten ticks are filled. Any use fills at least one. */
export const litTicks = (percent: number) =>
  percent <= 0 ? 0 : Math.min(10, Math.max(1, Math.round(percent / 10)));

export interface Figure {
  readonly text: string;
  readonly tone?: 'danger' | 'warn';
  readonly tip?: string;
}

const figureOf = (percent: number, display: UsageDisplay): Figure => ({
  text: `${displayPercent(percent, display)}%`,
  tone: usageSeverity(percent),
  tip: `${percent}% used · ${100 - percent}% left`,
});

/** The figure for one provider. */
export function providerFigure(provider: ListedProvider, display: UsageDisplay): Figure {
  if (!provider.connected) return { text: 'off' };
  const percent = usagePercent(provider);
  return percent === undefined ? { text: '—' } : figureOf(percent, display);
}

interface WindowUse {
  readonly id: string;
  readonly label: string;
  readonly figure: Figure;
  readonly ticks: number;
  readonly reset: string;
  readonly resetTip?: string;
}

export const windowUses = (quota: QuotaInfo | undefined, display: UsageDisplay): WindowUse[] =>
  measuredWindows(quota).map((window) => ({
    id: window.id,
    label: window.label,
    figure: figureOf(percentOf(window), display),
    ticks: litTicks(displayPercent(percentOf(window), display)),
    reset: resetLeftText(window.resetsAt).replace(/ left$/, '') || '—',
    resetTip: window.resetsAt === undefined ? undefined : formatResetsIn(window.resetsAt),
  }));

/** For a provider where only two letters fit. */
export function providerInitials(label: string): string {
  const words = label.split(/[\s._-]+/).filter(Boolean);
  const letters = words.slice(0, 2).map((word) => [...word][0]);
  return letters.join('').toUpperCase() || '?';
}

export function resetLeftText(resetsAt: number | undefined, now?: number): string {
  if (typeof resetsAt !== 'number') return '';
  const text = formatResetsIn(resetsAt, now).replace(/^resets in /, '');
  return text === 'resetting' ? 'resetting now' : `${text} left`;
}

/** The text beside the provider's name: a problem, or the window that the figure is about. */
export function usageSubtitle(provider: ListedProvider, isExtended: boolean): string {
  const { connected, error, plan, label, quota } = provider;
  if (!connected) return error || 'Not connected';
  const window = pickUsageWindow(quota);
  if (!window) return quota?.note || 'No quota reported';
  if (isExtended) {
    const text = plan || quota?.label || '';
    return text.trim().toLowerCase() === label.trim().toLowerCase() ? '' : text;
  }
  const parts = [window.label, resetLeftText(window.resetsAt)].filter(Boolean);
  return parts.join(' · ') || 'no reset reported';
}
