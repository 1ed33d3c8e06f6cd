import type { Events, Stop } from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';

/** Editor windows hold projects; companion windows, the orb among them, only listen. */
const editors = new Set<ShellWindow>();
const companions = new Set<ShellWindow>();
const listeners = new Set<(window: ShellWindow) => void>();
const companionListeners = new Set<(window: ShellWindow) => void>();

export function trackWindow(window: ShellWindow): void {
  editors.add(window);
  window.on('closed', () => editors.delete(window));
  for (const tracked of listeners) tracked(window);
}

export function trackCompanionWindow(window: ShellWindow): void {
  companions.add(window);
  window.on('closed', () => companions.delete(window));
  for (const tracked of companionListeners) tracked(window);
}

/** Called at once with the windows that are there, then with each new one. */
export function onWindowTracked(tracked: (window: ShellWindow) => void): Stop {
  for (const window of getTrackedWindows()) tracked(window);
  listeners.add(tracked);
  return () => listeners.delete(tracked);
}

/** The same for the windows that only listen. */
export function onCompanionTracked(tracked: (window: ShellWindow) => void): Stop {
  for (const window of getCompanionWindows()) tracked(window);
  companionListeners.add(tracked);
  return () => companionListeners.delete(tracked);
}

export const getTrackedWindows = () => [...editors].filter((window) => window.isOpen);
const getCompanionWindows = () => [...companions].filter((window) => window.isOpen);
export const getAllWindows = () => [...getTrackedWindows(), ...getCompanionWindows()];

export function getFocusedOrFirstWindow(): ShellWindow | undefined {
  const open = getTrackedWindows();
  return open.find((window) => window.isFocused) ?? open[0];
}

export function broadcastToRenderers<C extends keyof Events>(channel: C, ...args: Events[C]): void {
  for (const window of getAllWindows()) window.send(channel, ...args);
}

export function sendToPage<C extends keyof Events>(
  window: ShellWindow,
  channel: C,
  ...args: Events[C]
): void {
  if (window.isOpen) window.send(channel, ...args);
}

const PAGE_STUCK_MS = 1_000;
const lastTook = new WeakMap<ShellWindow, { bytes: number; at: number }>();

/** What the slowest page has still to take; one that takes nothing for a while holds up nobody. */
export function pageBacklog(): number {
  const now = performance.now();
  return Math.max(
    0,
    ...getAllWindows().map((window) => {
      const { backlog: bytes } = window;
      const known = lastTook.get(window);
      const takes = bytes === 0 || !known || bytes < known.bytes;
      lastTook.set(window, { bytes, at: takes ? now : known.at });
      return takes || now - known.at < PAGE_STUCK_MS ? bytes : 0;
    }),
  );
}
