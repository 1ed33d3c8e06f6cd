import type { Appearance, ColorTheme } from '../app/look/theme';
import './ThemeSwatch.css';

/** How a colour theme looks: a window in small, drawn in that theme's own colours. */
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
