/*
 * Draws the colour palettes as a radio group made of plain buttons, so the keyboard behaviour of
 * radios is rebuilt by hand: the chosen palette alone is a tab stop, and the arrows move on from
 * it. No state is held here. A click or a key goes out through `onChange`, and the check mark
 * moves once the new `value` comes back in.
 */
import type { KeyboardEvent } from 'react';
import { focusByArrow } from '../app/controls/arrows';
import { Icon } from '../app/controls/Icon';
import { type Appearance, COLOR_THEMES, type ColorTheme } from '../app/look/theme';
import { ThemeSwatch } from './ThemeSwatch';
import './ColorThemeChoice.css';

interface ColorThemeChoiceProps {
  /** Each palette is shown in this mode. */
  appearance: Appearance;
  value: ColorTheme;
  onChange: (theme: ColorTheme) => void;
}

export function ColorThemeChoice({ appearance, value, onChange }: ColorThemeChoiceProps) {
  function onKeyDown(event: KeyboardEvent<HTMLButtonElement>) {
    const chosen = COLOR_THEMES.findIndex((theme) => theme.value === value);
    // For a key that `focusByArrow` does not handle, the index becomes -1. The list has no such
    // entry, so `theme` is undefined and `onChange` is not called.
    const theme = COLOR_THEMES[focusByArrow(event, chosen, COLOR_THEMES.length) ?? -1];
    if (theme) onChange(theme.value);
  }
  return (
    <div {...{ role: 'radiogroup', 'aria-label': 'Color theme' }} className="color-themes">
      {COLOR_THEMES.map((theme) => {
        const isChosen = theme.value === value;
        return (
          <button
            key={theme.value}
            type="button"
            {...{ role: 'radio', 'aria-checked': isChosen }}
            tabIndex={isChosen ? 0 : -1}
            onKeyDown={onKeyDown}
            onClick={() => onChange(theme.value)}
          >
            <ThemeSwatch appearance={appearance} colorTheme={theme.value} />
            <span>
              {theme.label}
              {isChosen && <Icon name="check" />}
            </span>
          </button>
        );
      })}
    </div>
  );
}
