import type { Appearance, ColorTheme } from '../app/look/theme';
import './ThemeSwatch.css';

/** A small picture of a window in the colours of this theme. */
export const ThemeSwatch = ({ appearance, colorTheme }: Theme) => (
  <span
    className="theme-swatch"
    data-theme={appearance}
    data-color-theme={colorTheme}
    aria-hidden="true"
  >
    <i />
    <i />
    <i />
  </span>
);

interface Theme {
  appearance: Appearance;
  colorTheme: ColorTheme;
}
