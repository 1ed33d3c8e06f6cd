const MODIFIERS: Readonly<Record<string, string>> = {
  MOD: 'CmdOrCtrl',
  CMDORCTRL: 'CmdOrCtrl',
  CMD: 'Command',
  COMMAND: 'Command',
  META: 'Command',
  CTRL: 'Control',
  CONTROL: 'Control',
  ALT: 'Alt',
  OPTION: 'Alt',
  OPT: 'Alt',
  SHIFT: 'Shift',
};

/** Keys that have other names in the menu. Letters, digits and function keys keep theirs. */
const KEY_MAP = new Map([
  ['ArrowUp', 'Up'],
  ['ArrowDown', 'Down'],
  ['ArrowLeft', 'Left'],
  ['ArrowRight', 'Right'],
  ...['Space', 'Enter', 'Tab', 'Backspace', 'Delete', 'Home', 'End', 'PageUp', 'PageDown'].map(
    (key) => [key, key] as const,
  ),
  ...Array.from(",./;'[]\\-=`", (key) => [key, key] as const),
]);

function menuKey(part: string): string | undefined {
  const named = KEY_MAP.get(part);
  if (named) return named;
  return /^([a-z]|\d|f\d{1,2})$/i.test(part) ? part.toUpperCase() : undefined;
}

/**
 * Translates a key binding for the application menu: "Mod+Shift+P" becomes "CmdOrCtrl+Shift+P". Undefined when the menu
 * does not support the key. The menu resolves "CmdOrCtrl" itself, so the result is the same on every platform.
 */
export function shortcutToAccelerator(shortcut: string, _platform?: string): string | undefined {
  const modifiers: string[] = [];
  let key: string | undefined;
  for (const part of shortcut.split('+').map((token) => token.trim())) {
    if (!part) continue;
    const modifier = MODIFIERS[part.toUpperCase()];
    if (modifier) {
      modifiers.push(modifier);
      continue;
    }
    if (key) return undefined;
    key = menuKey(part);
    if (!key) return undefined;
  }
  return key && [...modifiers, key].join('+');
}
