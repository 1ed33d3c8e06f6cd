/*
 * Puts all sections of the gallery on one page under a header that switches appearance and colour
 * theme. The address gives the starting theme, read once as the module loads; after that the two
 * states in Gallery decide, and choosing a theme does not write back to the address.
 */
import { useLayoutEffect, useState } from 'react';
import { Mark } from '../controls/Mark';
import { Segmented } from '../controls/Segmented';
import { Toasts } from '../controls/Toasts';
import { type Appearance, applyTheme, COLOR_THEMES, type ColorTheme } from '../look/theme';
import { Buttons } from './Buttons';
import { Choices } from './Choices';
import { Fields } from './Fields';
import { Floats } from './Floats';
import './Gallery.css';
import { Looks } from './Looks';
import { Rows } from './Rows';
import { Telling } from './Telling';
import { Work } from './Work';

/** `gallery.html?theme=light&color=plum` opens in that theme. */
const asked = new URLSearchParams(location.search);
/**
 * Undefined for a missing or unknown colour, which makes the state below start at 'midnight'.
 */
const askedColor = COLOR_THEMES.find(({ value }) => value === asked.get('color'));

export function Gallery() {
  // Only the exact word "light" gives light; anything else, or nothing, gives dark.
  const [appearance, setAppearance] = useState<Appearance>(
    asked.get('theme') === 'light' ? 'light' : 'dark',
  );
  const [color, setColor] = useState<ColorTheme>(askedColor?.value ?? 'midnight');
  // A layout effect runs before the browser paints, so the first frame already has the asked
  // theme.
  useLayoutEffect(() => applyTheme(appearance, color), [appearance, color]);

  return (
    <main className="gallery">
      <header className="gallery-top">
        <Mark />
        <h1 className="title">Brenvik controls</h1>
        <Segmented
          label="Appearance"
          options={[
            { value: 'dark', label: 'Dark' },
            { value: 'light', label: 'Light' },
          ]}
          value={appearance}
          onChange={setAppearance}
        />
        <Segmented label="Color theme" options={COLOR_THEMES} value={color} onChange={setColor} />
      </header>
      <Looks />
      <Buttons />
      <Fields />
      <Choices />
      <Rows />
      <Floats />
      <Telling />
      <Work />
      <Toasts />
    </main>
  );
}
