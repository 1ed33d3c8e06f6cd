import type { AppearanceMode } from '@brenvik/shared-types';
import { done } from '@brenvik/shared-types/result';
import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { ask } from './ask';
import { bridge } from './bridge';
import { showToast } from './controls/Toasts';
import { type Appearance, applyTheme, COLOR_THEMES, type ColorTheme } from './look/theme';
import { useSettings } from './settings';
import { readStorage, writeStorage } from './storage';
import { isWebMode } from './webMode';

const MODE_KEY = 'brenvik-theme';
const COLOR_KEY = 'brenvik-color-theme';

const isMode = (value: unknown): value is AppearanceMode =>
  value === 'system' || value === 'light' || value === 'dark';
const isColorTheme = (value: unknown): value is ColorTheme =>
  COLOR_THEMES.some((theme) => theme.value === value);

interface Look {
  readonly mode: AppearanceMode;
  readonly colorTheme: ColorTheme;
}
function storedLook(): Look {
  const mode = readStorage(MODE_KEY);
  const colorTheme = readStorage(COLOR_KEY);
  return {
    mode: isMode(mode) ? mode : 'system',
    colorTheme: isColorTheme(colorTheme) ? colorTheme : 'midnight',
  };
}
/** So that the next window opens in these colours before it has read anything. */
function storeLook({ mode, colorTheme }: Look): void {
  writeStorage(MODE_KEY, mode);
  writeStorage(COLOR_KEY, colorTheme);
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
  const { mode, colorTheme } = storedLook();
  applyTheme(resolve(mode, firstSystemAppearance()), colorTheme);
}

interface ThemeChoice extends Look {
  readonly resolved: Appearance;
  readonly setMode: (mode: AppearanceMode) => void;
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
  const [look, setLook] = useState(storedLook);
  /** As far as this page knows. A choice that cannot be saved goes back to it. */
  const saved = useRef(look);
  /** Also when it has not been drawn yet: the assistant can choose a mode and colours at once. */
  const chosen = useRef(look);
  const { mode, colorTheme } = look;
  const resolved = resolve(mode, useSyncExternalStore(watchSystem, systemAppearance));

  useEffect(() => applyTheme(resolved, colorTheme), [resolved, colorTheme]);

  // Whoever has chosen it, here or in another window. Other settings that change meanwhile say nothing of it.
  const { appearanceMode: savedMode, colorTheme: savedColors } = useSettings().settings ?? {};
  useEffect(() => {
    const last = saved.current;
    saved.current = {
      mode: isMode(savedMode) ? savedMode : last.mode,
      colorTheme: isColorTheme(savedColors) ? savedColors : last.colorTheme,
    };
    chosen.current = saved.current;
    setLook(saved.current);
    storeLook(saved.current);
  }, [savedMode, savedColors]);

  const choice = useMemo<ThemeChoice>(() => {
    /** This page shows it at once; the others hear of it when it is saved. */
    async function choose(change: Partial<Look>) {
      const next = { ...chosen.current, ...change };
      chosen.current = next;
      setLook(next);
      storeLook(next);
      // A browser on another computer keeps its look to itself.
      const answer = isWebMode()
        ? done
        : await ask(
            bridge.settings?.updateTheme?.(next.colorTheme, next.mode),
            'Brenvik could not save this setting.',
          );
      if (answer.success) {
        saved.current = next;
        return;
      }
      showToast({ tone: 'danger', text: answer.error });
      // Another choice may have been made meanwhile.
      if (chosen.current === next) {
        chosen.current = saved.current;
        setLook(saved.current);
      }
      storeLook(saved.current);
    }
    return {
      ...look,
      resolved,
      setMode: (next) => void choose({ mode: next }),
      setColorTheme: (next) => void choose({ colorTheme: next }),
    };
  }, [look, resolved]);

  return <ThemeContext value={choice}>{children}</ThemeContext>;
}
