/*
 * Checks how stored office settings are cleaned up and how the names and numbers of finishes are
 * resolved, without rendering anything.
 */
import { expect, test } from 'vitest';
import { materialFamily, roomColor } from './finishes';
import { OFFICE_SETTINGS_DEFAULTS, officeSettingsFrom } from './officeSettings';

// "toString" exists on every plain object by inheritance, so it passes only if own keys alone
// count.
test.each([
  [null, {}],
  ['not a record', {}],
  [
    { theme: 'loft', pace: 'brisk', tags: false },
    { theme: 'studio', pace: 'brisk', tags: false },
  ],
  [{ theme: 'marble', pace: 'toString', lighting: 'noon', motion: 3 }, {}],
])('the stored office settings %o are the usual ones with %o', (stored, changes) =>
  expect(officeSettingsFrom(stored)).toEqual({ ...OFFICE_SETTINGS_DEFAULTS, ...changes }),
);

test.each([
  ['woodDark', 'wood'],
  ['carpetDarker', 'carpet'],
  ['glass', 'glass'],
  ['fur', undefined],
])('the material %s has the surface of %s', (material, family) =>
  expect(materialFamily(material)).toBe(family),
);

// Eight colours repeat: 8 % 8 is 0.
test('the ninth project room has the colour of the first', () =>
  expect(roomColor(8)).toBe(roomColor(0)));
