import type { ITheme } from '@xterm/xterm';
import { type Appearance, applyTheme, type ColorTheme } from '../../app/look/theme';

/** What the emulator calls a colour, and the token that holds it. */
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
  // The canvas of a terminal cannot read the page's style, so an element of that theme is asked.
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

/** Reading one makes the browser look at the style of the whole page again. */
const read = new Map<string, ITheme>();

/** The colours of a terminal in any of the app's themes; one that the app does not know looks like the first. */
export function terminalThemeFor(colorTheme: ColorTheme, appearance: Appearance): ITheme {
  const name = `${colorTheme} ${appearance}`;
  const theme = read.get(name) ?? readTheme(colorTheme, appearance, TOKENS);
  read.set(name, theme);
  return theme;
}

/** While somebody searches, the match is a selection without the focus, and must be seen. */
export function findingThemeFor(colorTheme: ColorTheme, appearance: Appearance): ITheme {
  const { match } = readTheme(colorTheme, appearance, { match: '--accent' }) as { match: string };
  const theme = terminalThemeFor(colorTheme, appearance);
  return { ...theme, selectionInactiveBackground: `${match}66` };
}

export const monoFontFamily = () =>
  getComputedStyle(document.documentElement).getPropertyValue('--font-mono').trim() ||
  'ui-monospace, SFMono-Regular, Menlo, monospace';
