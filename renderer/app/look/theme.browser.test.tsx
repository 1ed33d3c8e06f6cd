/*
 * Applies a theme to the document root and reads tokens back as hex strings through computed
 * style, so the style sheet itself is under test.
 */
import { expect, test } from 'vitest';
import './index.css';
import { applyTheme, themeColor } from './theme';

test.each([
  ['dark', 'midnight', '#181818', '#cdcdcd'],
  ['light', 'midnight', '#f4f4f6', '#3b3b41'],
  ['dark', 'slate', '#16181d', '#d3d7df'],
  ['light', 'slate', '#f1f3f6', '#3c4250'],
  ['dark', 'moss', '#171a17', '#d6dbd4'],
  ['light', 'moss', '#f1f4f0', '#3b423a'],
  ['dark', 'ember', '#1a1815', '#dcd8d0'],
  ['light', 'ember', '#f5f2ec', '#443f35'],
  ['dark', 'plum', '#191720', '#d8d5e0'],
  ['light', 'plum', '#f3f1f6', '#3f3b4a'],
] as const)(
  'the page in %s %s has the colours of the window frame',
  (appearance, color, ground, ink) => {
    applyTheme(appearance, color);
    expect([themeColor('--ground'), themeColor('--ink')]).toEqual([ground, ink]);
  },
);

test('a mixed colour is resolved with its transparency', () => {
  applyTheme('dark', 'midnight');
  // The last two digits are the alpha: 0x1a is 26, about a tenth of 255. An opaque colour has six
  // digits.
  expect(themeColor('--tint-2')).toBe('#cdcdcd1a');
});
