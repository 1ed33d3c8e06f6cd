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

/** A token as the page resolves it now, "#181818" or "#1818181a": for what CSS cannot reach, such as a canvas. */
export function themeColor(token: `--${string}`): string {
  const probe = document.createElement('i');
  probe.style.color = `var(${token})`;
  document.body.append(probe);
  const color = getComputedStyle(probe).color;
  probe.remove();
  // Plain colours come back as rgb(24, 24, 24), mixed ones as color(srgb 0.09 0.09 0.09 / 0.5).
  const scale = color.startsWith('color(') ? 255 : 1;
  const [red = 0, green = 0, blue = 0, alpha = 1] = (color.match(/[\d.]+(e-\d+)?/g) ?? []).map(
    Number,
  );
  const parts = [red * scale, green * scale, blue * scale, ...(alpha < 1 ? [alpha * 255] : [])];
  return `#${parts.map((part) => Math.round(part).toString(16).padStart(2, '0')).join('')}`;
}
