/*
 * Holds the translation of shortcuts for the menu to fixed examples, then checks that the table of
 * commands and the default shortcuts fit together, so that a binding the menu cannot show fails
 * here.
 */
import { expect, test } from 'vitest';
import { shortcutToAccelerator } from './accelerator';
import { COMMANDS } from './commands';
import { DEFAULT_SHORTCUTS, type ShortcutMap } from './shortcuts';

// "Mod++" splits into "Mod" and two empty parts, which are skipped, so no key is left. Modifiers
// match in any case, but "arrowleft" does not match "ArrowLeft".
test.each([
  [' mod + Shift+p ', 'CmdOrCtrl+Shift+P'],
  ['Ctrl+Option+f5', 'Control+Alt+F5'],
  ['Meta+9', 'Command+9'],
  ['P+Shift+Mod', 'Shift+CmdOrCtrl+P'],
  ['Mod+Shift+ArrowLeft', 'CmdOrCtrl+Shift+Left'],
  ['', undefined],
  ['  ', undefined],
  ['Mod+Shift', undefined],
  ['Mod+K+L', undefined],
  ['Mod++', undefined],
  ['Mod+F100', undefined],
  ['Mod+arrowleft', undefined],
])('the menu shows "%s" as %s', (shortcut, accelerator) => {
  expect(shortcutToAccelerator(shortcut, 'linux')).toBe(accelerator);
});

test('every command that shows its key in the menu has one that the menu can show', () => {
  const shortcuts: ShortcutMap = DEFAULT_SHORTCUTS;
  const silent = COMMANDS.filter((command) => command.acceleratorEligible).filter(
    ({ shortcutId }) => !shortcutId || !shortcutToAccelerator(shortcuts[shortcutId] ?? ''),
  );
  expect(silent).toEqual([]);
});

test('no id, key or position in the menu is taken twice, and every key belongs to its command', () => {
  const positions = COMMANDS.flatMap(({ menu = [] }) =>
    menu.map((at) => `${at.group} ${at.order}`),
  );
  // Commands without a shortcut drop out here, while an id that two commands share stays twice and
  // fails the last comparison.
  const bound = COMMANDS.flatMap(({ shortcutId }) => shortcutId ?? []);
  for (const list of [COMMANDS.map(({ id }) => id), Object.values(DEFAULT_SHORTCUTS), positions]) {
    expect(new Set(list).size).toBe(list.length);
  }
  expect(bound.sort()).toEqual(Object.keys(DEFAULT_SHORTCUTS).sort());
});
