/*
 * Turns key presses inside the browser panel or its site into browser actions. One listener on the
 * document serves while the panel is visible; it looks the shortcut up in a table and either
 * focuses the address or calls `control`.
 */
import { useEffect, useEffectEvent } from 'react';
import { matchesShortcut } from '../app/shortcuts';
import type { BrowserAction } from './BrowserPanel';

const KEYS: Readonly<Record<string, BrowserAction | 'address'>> = {
  'Mod+L': 'address',
  F6: 'address',
  'Mod+R': 'reload',
  F5: 'reload',
  'Alt+ArrowLeft': 'back',
  'Alt+ArrowRight': 'forward',
};

interface SiteKeys {
  control: (action: BrowserAction) => void;
  toAddress: () => void;
}

/** The keys that a browser has. A site gives back all keys with Control or Alt, so they also lead out of it. */
export function useSiteKeys(visible: boolean, { control, toAddress }: SiteKeys): void {
  // An effect event sees the callbacks of the latest render, so the listener need not be attached
  // anew when they change.
  const press = useEffectEvent((event: KeyboardEvent) => {
    const isInBrowser =
      event.target instanceof Element &&
      event.target.closest('controlledframe, .browser-panel') !== null;
    // A key that another handler has already used is left alone.
    if (!isInBrowser || event.defaultPrevented) return;
    const key = Object.keys(KEYS).find((shortcut) => matchesShortcut(event, shortcut));
    const action = key && KEYS[key];
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    if (action === 'address') toAddress();
    else control(action);
  });
  useEffect(() => {
    if (!visible) return;
    const listener = (event: KeyboardEvent) => press(event);
    document.addEventListener('keydown', listener);
    return () => document.removeEventListener('keydown', listener);
  }, [visible]);
}
