/*
 * Tests how shortcuts are read, shown, matched against key presses and refused. Most calls pass
 * the platform as a flag, so both ways of writing are checked on any machine.
 */
import { expect, test } from 'vitest';
import {
  formatShortcut,
  keysHere,
  keysOf,
  matchesShortcut,
  parseShortcut,
  shortcutFromEvent,
  validateShortcut,
} from './shortcuts';

/**
 * The key text stays empty, so a name can come only from the code: "KeyD" gives "D".
 */
const press = (code: string, ...held: ('ctrlKey' | 'shiftKey' | 'metaKey' | 'altKey')[]) => ({
  code,
  key: '',
  ctrlKey: held.includes('ctrlKey'),
  shiftKey: held.includes('shiftKey'),
  metaKey: held.includes('metaKey'),
  altKey: held.includes('altKey'),
});

test('a shortcut has exactly one key, and its modifiers go by several names', () => {
  expect(parseShortcut('cmd + shift+p')).toEqual({
    mod: true,
    ctrl: false,
    alt: false,
    shift: true,
    key: 'P',
  });
  // In turn: no key, nothing at all, and two keys.
  expect(['Mod+Shift', '', 'Ctrl+A+B'].map(parseShortcut)).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

test.each([
  ['Mod+Shift+ArrowLeft', '⇧⌘←', 'Ctrl+Shift+←'],
  ['Mod+,', '⌘,', 'Ctrl+,'],
  ['Ctrl+Alt+F5', '⌃⌥F5', 'Ctrl+Alt+F5'],
])('%s reads %s on macOS and %s elsewhere', (text, mac, other) => {
  expect([formatShortcut(text, true), formatShortcut(text, false)]).toEqual([mac, other]);
  // The macOS form is itself a hint, so turning it back must give the same text as formatting:
  // "⇧⌘←" becomes "Ctrl+Shift+←".
  expect([keysHere(mac, true), keysHere(mac, false)]).toEqual([mac, other]);
});

test('a hint names the keys that a shell leaves to the app', () => {
  const keys = (mac: boolean) => [keysOf('terminal.splitRight', mac), keysOf('view.agents', mac)];
  // Only the split has a chord of its own beside the shell; the other command keeps its default
  // letter.
  expect([keys(true), keys(false)]).toEqual([
    ['⌘D', '⌘E'],
    ['Ctrl+Alt+D', 'Ctrl+E'],
  ]);
});

test('Control is the main modifier everywhere but on macOS', () => {
  const keys = press('KeyD', 'ctrlKey', 'shiftKey');
  expect(shortcutFromEvent(keys, false)).toBe('Mod+Shift+D');
  expect(shortcutFromEvent(keys, true)).toBe('Ctrl+Shift+D');
  expect(matchesShortcut(keys, 'Mod+Shift+D', false)).toBe(true);
  // Modifiers must agree exactly; the Shift held in addition spoils the match.
  expect(matchesShortcut(keys, 'Mod+D', false)).toBe(false);
  // Only single letters are raised to upper case; longer key names are compared as written, and
  // "arrowup" is not "ArrowUp".
  expect(matchesShortcut(press('ArrowUp', 'ctrlKey'), 'Mod+arrowup', false)).toBe(false);
});

// No platform is passed here, so it comes from isMac(); the expected texts are those for systems
// other than macOS.
test.each([
  ['Mod+Shift', 'That is not a key combination.'],
  ['Shift+K', 'Add Ctrl or Alt — a plain key would be typed into the terminal.'],
  ['command+b', 'Already used by “Toggle Sidebar”.'],
  // Beside the shell, Control alone splits nothing.
  ['Mod+Alt+D', 'Already used by “Split Right”.'],
  ['F5', undefined],
  ['Mod+Shift+K', undefined],
])('whoever chooses %s hears: %s', (text, fault) => expect(validateShortcut(text)).toBe(fault));
