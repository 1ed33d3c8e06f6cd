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

/** Keys that the menu names itself; letters, digits and function keys need no entry. */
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
 * A binding in the words of the application menu ("Mod+Shift+P" is "CmdOrCtrl+Shift+P"), or nothing
 * when the menu has no word for it. The menu resolves "CmdOrCtrl" itself, so every platform gets the same.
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
