import type { AppearanceMode, Settings } from '@brenvik/shared-types';
import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react';
import { bridge } from './bridge';
import { type Appearance, applyTheme, COLOR_THEMES, type ColorTheme } from './look/theme';
import { readStorage, writeStorage } from './storage';
import { isWebMode } from './webMode';

const MODE_KEY = 'brenvik-theme';
const COLOR_KEY = 'brenvik-color-theme';

const isMode = (value: unknown): value is AppearanceMode =>
  value === 'system' || value === 'light' || value === 'dark';
const isColorTheme = (value: unknown): value is ColorTheme =>
  COLOR_THEMES.some((theme) => theme.value === value);

function storedMode(): AppearanceMode {
  const mode = readStorage(MODE_KEY);
  return isMode(mode) ? mode : 'system';
}
function storedColorTheme(): ColorTheme {
  const theme = readStorage(COLOR_KEY);
  return isColorTheme(theme) ? theme : 'midnight';
}

const isReload = () =>
  performance
    .getEntriesByType('navigation')
    .some((entry) => (entry as PerformanceNavigationTiming).type === 'reload');
const systemDark = () => matchMedia('(prefers-color-scheme: dark)');

/** The desktop process names it in the address: a new window's own reading can be wrong for a moment. */
function firstSystemAppearance(): Appearance {
  const named = new URLSearchParams(location.search).get('theme');
  // A browser may run on another computer, with colours of its own; and the address of a page that is loaded again is
  // as old as its window.
  const isNews = !isWebMode() && !isReload();
  if (isNews && (named === 'dark' || named === 'light')) return named;
  return systemDark().matches ? 'dark' : 'light';
}

const resolve = (mode: AppearanceMode, system: Appearance): Appearance =>
  mode === 'system' ? system : mode;

/** Before the first render. `firstPaint.js` has done the same for the splash, without any module. */
export function applyCachedTheme(): void {
  applyTheme(resolve(storedMode(), firstSystemAppearance()), storedColorTheme());
}

interface ThemeChoice {
  readonly mode: AppearanceMode;
  readonly resolved: Appearance;
  readonly setMode: (mode: AppearanceMode) => void;
  readonly colorTheme: ColorTheme;
  readonly setColorTheme: (theme: ColorTheme) => void;
}
const ThemeContext = createContext<ThemeChoice | undefined>(undefined);

export function useTheme(): ThemeChoice {
  const choice = useContext(ThemeContext);
  if (!choice) throw new Error('useTheme must be used inside ThemeProvider');
  return choice;
}

let system: Appearance | undefined;
const systemAppearance = () => {
  system ??= firstSystemAppearance();
  return system;
};
function watchSystem(changed: () => void) {
  const media = systemDark();
  const follow = () => {
    system = media.matches ? 'dark' : 'light';
    changed();
  };
  media.addEventListener('change', follow);
  return () => media.removeEventListener('change', follow);
}

export function ThemeProvider({ children }: { children: ReactNode }) {
  const [mode, adoptMode] = useState(storedMode);
  const [colorTheme, adoptColorTheme] = useState(storedColorTheme);
  const resolved = resolve(mode, useSyncExternalStore(watchSystem, systemAppearance));

  useEffect(() => applyTheme(resolved, colorTheme), [resolved, colorTheme]);

  useEffect(() => {
    const visit = new AbortController();
    function adopt(settings: Settings | undefined) {
      if (visit.signal.aborted || !settings) return;
      // Kept here as well, so that the next window opens in these colours before it has read anything.
      if (isColorTheme(settings.colorTheme)) {
        adoptColorTheme(settings.colorTheme);
        writeStorage(COLOR_KEY, settings.colorTheme);
      }
      if (isMode(settings.appearanceMode)) {
        adoptMode(settings.appearanceMode);
        writeStorage(MODE_KEY, settings.appearanceMode);
      }
    }
    const stop = bridge.settings?.onChanged?.(adopt);
    // Without an answer the stored choice stays.
    bridge.settings?.getSettings?.().then(adopt, () => undefined);
    return () => {
      visit.abort();
      stop?.();
    };
  }, []);

  const choice = useMemo<ThemeChoice>(() => {
    function choose(nextColorTheme: ColorTheme, nextMode: AppearanceMode) {
      adoptColorTheme(nextColorTheme);
      adoptMode(nextMode);
      writeStorage(COLOR_KEY, nextColorTheme);
      writeStorage(MODE_KEY, nextMode);
      // This page shows it already; the others hear of it only when it was saved.
      bridge.settings?.updateTheme?.(nextColorTheme, nextMode).catch(() => undefined);
    }
    return {
      mode,
      resolved,
      setMode: (next) => choose(colorTheme, next),
      colorTheme,
      setColorTheme: (next) => choose(next, mode),
    };
  }, [mode, resolved, colorTheme]);

  return <ThemeContext value={choice}>{children}</ThemeContext>;
}
