/*
 * Keeps two separate lists of windows, editors and companions, and sends events to them. A window
 * enters through `track`, which also tells the listeners of that list, and leaves when it reports
 * `closed`. The search for a focused window looks at editors only, while a broadcast goes to both
 * kinds and then to the `onBroadcast` listeners.
 */
import type { Events, Stop } from '@brenvik/shared-types';
import type { ShellWindow } from '@brenvik/shell/contract';

/** The open windows of one kind. */
function createWindowList() {
  const windows = new Set<ShellWindow>();
  const listeners = new Set<(window: ShellWindow) => void>();
  // Filters as well, so a window that is no longer open but still in the set is not returned.
  const open = () => [...windows].filter((window) => window.isOpen);
  return {
    open,
    track(window: ShellWindow): void {
      windows.add(window);
      window.on('closed', () => windows.delete(window));
      for (const tracked of listeners) tracked(window);
    },
    /** Calls the listener for each open window now, and later for each new one. */
    onTracked(tracked: (window: ShellWindow) => void): Stop {
      for (const window of open()) tracked(window);
      listeners.add(tracked);
      return () => listeners.delete(tracked);
    },
  };
}

/** Editor windows show projects. Companion windows, such as the orb, only get events. */
const editors = createWindowList();
const companions = createWindowList();

export const trackWindow = editors.track;
export const onWindowTracked = editors.onTracked;
export const getTrackedWindows = editors.open;
export const trackCompanionWindow = companions.track;
export const onCompanionTracked = companions.onTracked;
export const getAllWindows = () => [...getTrackedWindows(), ...companions.open()];

export function getFocusedOrFirstWindow(): ShellWindow | undefined {
  // A closing window can still count as open, so it is left out here. Without a focused one, the
  // editor tracked first wins, because a set keeps its order; with none left the result is
  // undefined.
  const open = getTrackedWindows().filter((window) => !window.isClosing);
  return open.find((window) => window.isFocused) ?? open[0];
}

type Broadcast = (channel: string, args: readonly unknown[]) => void;
const broadcasts = new Set<Broadcast>();
/** Hears what all windows are told, once. */
export const onBroadcast = (hear: Broadcast): Stop => {
  broadcasts.add(hear);
  return () => broadcasts.delete(hear);
};

export function broadcastToRenderers<C extends keyof Events>(channel: C, ...args: Events[C]): void {
  for (const window of getAllWindows()) window.send(channel, ...args);
  // These listeners get the arguments as one array, even when no window is open.
  for (const hear of broadcasts) hear(channel, args);
}

export function sendToPage<C extends keyof Events>(
  window: ShellWindow,
  channel: C,
  ...args: Events[C]
): void {
  if (window.isOpen) window.send(channel, ...args);
}
