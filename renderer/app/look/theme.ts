/** The five palettes, each in dark and in light, with the names that people read. */
export const COLOR_THEMES = [
  { value: 'midnight', label: 'Graphite' },
  { value: 'slate', label: 'Slate' },
  { value: 'moss', label: 'Moss' },
  { value: 'ember', label: 'Ember' },
  { value: 'plum', label: 'Plum' },
] as const;

export type ColorTheme = (typeof COLOR_THEMES)[number]['value'];
export type Appearance = 'dark' | 'light';

/** On the document root it dresses the page; on any other element it makes a swatch. */
export function applyTheme(
  appearance: Appearance,
  colorTheme: ColorTheme,
  element: HTMLElement = document.documentElement,
) {
  element.dataset.theme = appearance;
  element.dataset.colorTheme = colorTheme;
}

type Token = `--${string}`;

/** "#181818" or "#1818181a": for what CSS cannot reach, such as a canvas. */
function hexColor(color: string): string {
  // Plain colours come back as rgb(24, 24, 24), mixed ones as color(srgb 0.09 0.09 0.09 / 0.5).
  const scale = color.startsWith('color(') ? 255 : 1;
  const [red = 0, green = 0, blue = 0, alpha = 1] = (color.match(/[\d.]+(e-\d+)?/g) ?? []).map(
    Number,
  );
  const parts = [red * scale, green * scale, blue * scale, ...(alpha < 1 ? [alpha * 255] : [])];
  return `#${parts.map((part) => Math.round(part).toString(16).padStart(2, '0')).join('')}`;
}

/** Tokens as one of the themes resolves them; without a theme, as the page does now. */
export function themeColors<Name extends Token>(
  tokens: Iterable<Name>,
  theme?: readonly [Appearance, ColorTheme],
): (token: Name) => string {
  const swatch = document.createElement('i');
  if (theme) applyTheme(...theme, swatch);
  const probes = new Map<Name, HTMLElement>();
  for (const token of tokens) {
    const probe = document.createElement('i');
    probe.style.color = `var(${token})`;
    probes.set(token, probe);
  }
  // All at once: after each change of the page, the browser works out its style again.
  swatch.append(...probes.values());
  document.body.append(swatch);
  const colors = new Map(
    [...probes].map(([token, probe]) => [token, hexColor(getComputedStyle(probe).color)]),
  );
  swatch.remove();
  return (token) => colors.get(token) ?? '';
}

export const themeColor = (token: Token): string => themeColors([token])(token);
