import type { ITheme } from '@xterm/xterm';
import { type Appearance, applyTheme, type ColorTheme } from '../../app/look/theme';

/** The emulator's names of the colours, with our tokens. */
const TOKENS = {
  background: '--well',
  foreground: '--term-ink',
  cursor: '--term-cursor',
  cursorAccent: '--well',
  selectionBackground: '--selection',
  black: '--term-black',
  red: '--term-red',
  green: '--term-green',
  yellow: '--term-yellow',
  blue: '--term-blue',
  magenta: '--term-magenta',
  cyan: '--term-cyan',
  white: '--term-white',
} as const satisfies Partial<Record<keyof ITheme, `--${string}`>>;

function readTheme(
  colorTheme: ColorTheme,
  appearance: Appearance,
  tokens: Readonly<Record<string, string>>,
): ITheme {
  // The emulator needs plain values, so they are read from an element that has this theme.
  const swatch = document.createElement('i');
  applyTheme(appearance, colorTheme, swatch);
  document.body.append(swatch);
  const style = getComputedStyle(swatch);
  const colors = Object.entries(tokens).map(([role, token]) => [
    role,
    style.getPropertyValue(token).trim(),
  ]);
  swatch.remove();
  return Object.fromEntries(colors);
}

/** Themes that were read before: reading one makes the browser compute the style of the whole page. */
const read = new Map<string, ITheme>();

/** The colours of a terminal in one of the app's themes. An unknown theme looks like the first. */
export function terminalThemeFor(colorTheme: ColorTheme, appearance: Appearance): ITheme {
  const name = `${colorTheme} ${appearance}`;
  const theme = read.get(name) ?? readTheme(colorTheme, appearance, TOKENS);
  read.set(name, theme);
  return theme;
}

/** For a search: the match is the selection, and must be visible although the focus is in the find bar. */
export function findingThemeFor(colorTheme: ColorTheme, appearance: Appearance): ITheme {
  const { match } = readTheme(colorTheme, appearance, { match: '--accent' }) as { match: string };
  const theme = terminalThemeFor(colorTheme, appearance);
  return { ...theme, selectionInactiveBackground: `${match}66` };
}

export const monoFontFamily = () =>
  getComputedStyle(document.documentElement).getPropertyValue('--font-mono').trim() ||
  'ui-monospace, SFMono-Regular, Menlo, monospace';
