import type { Appearance, FrameColors } from '@brenvik/shell/contract';
import { loadSettings } from '@brenvik/state';
import { currentShell, isShellReady } from './currentShell';
import { STATE_DIR } from './stateDir';
import { getTrackedWindows } from './windowManager';

const colors = (background: string, symbol: string): FrameColors => ({ background, symbol });

/** The page paints the same colours, so that no other one flashes at the start. */
export const CHROME_COLORS: Readonly<Record<string, Readonly<Record<Appearance, FrameColors>>>> = {
  midnight: { dark: colors('#181818', '#cdcdcd'), light: colors('#f4f4f6', '#3b3b41') },
  slate: { dark: colors('#16181d', '#d3d7df'), light: colors('#f1f3f6', '#3c4250') },
  moss: { dark: colors('#171a17', '#d6dbd4'), light: colors('#f1f4f0', '#3b423a') },
  ember: { dark: colors('#1a1815', '#dcd8d0'), light: colors('#f5f2ec', '#443f35') },
  plum: { dark: colors('#191720', '#d8d5e0'), light: colors('#f3f1f6', '#3f3b4a') },
};

let chosen: Appearance | undefined;

/** Every other value than "light" and "dark" follows the system. */
export function applyAppearanceMode(mode: unknown): void {
  chosen = mode === 'light' || mode === 'dark' ? mode : undefined;
}
export const effectiveAppearance = (): Appearance =>
  chosen ?? (isShellReady() ? currentShell().system.appearance() : 'dark');

export function chromeColors(): FrameColors {
  const { colorTheme } = loadSettings(STATE_DIR);
  const palette = CHROME_COLORS[String(colorTheme)] ?? CHROME_COLORS.midnight;
  return palette?.[effectiveAppearance()] ?? colors('#181818', '#cdcdcd');
}

/** Editor windows only: an opaque background would fill the orb's transparency. */
export function repaintWindowChrome(): void {
  const now = chromeColors();
  for (const window of getTrackedWindows()) {
    void window.setColors(now).catch(() => {
      // The frame keeps its old colours; the page has the new ones.
    });
  }
}
