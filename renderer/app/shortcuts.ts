import { COMMANDS, type CommandId } from '@brenvik/shared-types/commands';
import { DEFAULT_SHORTCUTS, type ShortcutMap } from '@brenvik/shared-types/shortcuts';

/** "Mod+Shift+P", taken apart. `mod` is Command on macOS and Control elsewhere, `ctrl` is Control on macOS only. */
interface Shortcut {
  readonly mod: boolean;
  readonly ctrl: boolean;
  readonly alt: boolean;
  readonly shift: boolean;
  readonly key: string;
}
type Modifier = Exclude<keyof Shortcut, 'key'>;

const MODIFIERS = new Map<string, Modifier>([
  ...['mod', 'cmdorctrl', 'cmd', 'command', 'meta'].map((word) => [word, 'mod'] as const),
  ['ctrl', 'ctrl'],
  ['control', 'ctrl'],
  ['alt', 'alt'],
  ['option', 'alt'],
  ['opt', 'alt'],
  ['shift', 'shift'],
]);

const KEY_GLYPHS: Readonly<Record<string, string>> = {
  arrowleft: '←',
  arrowright: '→',
  arrowup: '↑',
  arrowdown: '↓',
  enter: '↵',
  escape: '⎋',
  backspace: '⌫',
  delete: '⌦',
  tab: '⇥',
  space: '␣',
};

const ownNames = (...names: string[]) => names.map((name) => [name, name] as const);

/** What a key is called, by its place on the keyboard: with Alt or Shift its text would be another. */
const KEY_CODE_NAMES: ReadonlyMap<string, string> = new Map([
  ...ownNames('Space', 'Enter', 'Tab', 'Backspace', 'Delete', 'Home', 'End', 'PageUp', 'PageDown'),
  ...ownNames('ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'),
  ['Comma', ','],
  ['Period', '.'],
  ['Slash', '/'],
  ['Semicolon', ';'],
  ['Quote', "'"],
  ['BracketLeft', '['],
  ['BracketRight', ']'],
  ['Backslash', '\\'],
  ['Minus', '-'],
  ['Equal', '='],
  ['Backquote', '`'],
]);

export const isMac = () =>
  typeof navigator !== 'undefined' && /mac/i.test(navigator.platform ?? '');

const defaultShortcutFor = (command: string): string | undefined =>
  (DEFAULT_SHORTCUTS as ShortcutMap)[command as CommandId];

/** Control and a letter belong to the shell that has the focus: without a Command key these take one key more. */
const BESIDE_THE_SHELL: ShortcutMap = {
  'terminal.splitRight': 'Mod+Alt+D',
  'terminal.search': 'Mod+Alt+F',
};

/** The keys of a command as a hint names them. */
export function keysOf(command: CommandId, mac = isMac()): string | undefined {
  const shortcut = (!mac && BESIDE_THE_SHELL[command]) || defaultShortcutFor(command);
  return shortcut && formatShortcut(shortcut, mac);
}

const upperLetter = (key: string) => (key.length === 1 ? key.toUpperCase() : key);

function readParts(text: string) {
  const modifiers = { mod: false, ctrl: false, alt: false, shift: false };
  const keys: string[] = [];
  for (const part of text.split('+').map((token) => token.trim())) {
    const modifier = MODIFIERS.get(part.toLowerCase());
    if (modifier) modifiers[modifier] = true;
    else if (part) keys.push(upperLetter(part));
  }
  return { modifiers, keys };
}

/** Nothing without a key, or with two. */
export function parseShortcut(text: string): Shortcut | undefined {
  const { modifiers, keys } = readParts(text);
  const [key, second] = keys;
  return key && !second ? { ...modifiers, key } : undefined;
}

/** Two ways of writing one shortcut join to the same text. */
const joinShortcut = ({ mod, ctrl, alt, shift, key }: Shortcut) =>
  [mod && 'Mod', ctrl && 'Ctrl', alt && 'Alt', shift && 'Shift', key].filter(Boolean).join('+');

/** As people read it: "⇧⌘P" on macOS, "Ctrl+Shift+P" elsewhere. */
export function formatShortcut(text: string, mac = isMac()): string {
  const { modifiers, keys } = readParts(text);
  const { mod, ctrl, alt, shift } = modifiers;
  const last = keys.at(-1) ?? '';
  const key = KEY_GLYPHS[last.toLowerCase()] ?? last;
  if (mac) return [ctrl && '⌃', alt && '⌥', shift && '⇧', mod && '⌘', key].filter(Boolean).join('');
  return [(mod || ctrl) && 'Ctrl', alt && 'Alt', shift && 'Shift', key].filter(Boolean).join('+');
}

/** Hints are written with the signs of macOS. Elsewhere the keys have names: "⇧⌘P" is "Ctrl+Shift+P". */
export function keysHere(hint: string, mac = isMac()): string {
  const [, signs = '', key = ''] = /^([⌃⌥⇧⌘]*)(.*)$/.exec(hint) ?? [];
  if (mac || !signs) return hint;
  const [ctrl, alt, shift] = [/[⌃⌘]/, /⌥/, /⇧/].map((sign) => sign.test(signs));
  return [ctrl && 'Ctrl', alt && 'Alt', shift && 'Shift', key].filter(Boolean).join('+');
}

type KeyPress = Pick<KeyboardEvent, 'code' | 'key' | 'metaKey' | 'ctrlKey' | 'altKey' | 'shiftKey'>;

export function keyFromEvent({ code, key }: Pick<KeyPress, 'code' | 'key'>): string | undefined {
  const place = /^(?:Key([A-Z])|Digit(\d))$/.exec(code);
  if (place) return place[1] ?? place[2];
  if (/^F([1-9]|1\d|2[0-4])$/.test(code)) return code;
  const named = KEY_CODE_NAMES.get(code);
  if (named) return named;
  if (/^(Shift|Control|Alt|Meta|CapsLock|Fn)/.test(code)) return undefined;
  return key.length === 1 && key !== ' ' ? key.toUpperCase() : undefined;
}

const modifiersOf = ({ metaKey, ctrlKey, altKey, shiftKey }: KeyPress, mac: boolean) => ({
  mod: mac ? metaKey : ctrlKey,
  ctrl: mac && ctrlKey,
  alt: altKey,
  shift: shiftKey,
});

/** The shortcut that was pressed, for a field that records one. */
export function shortcutFromEvent(event: KeyPress, mac = isMac()): string | undefined {
  const key = keyFromEvent(event);
  return key && joinShortcut({ ...modifiersOf(event, mac), key });
}

export function matchesShortcut(event: KeyPress, text: string, mac = isMac()): boolean {
  const wanted = parseShortcut(text);
  if (!wanted || keyFromEvent(event) !== wanted.key) return false;
  const held = modifiersOf(event, mac);
  return (Object.keys(held) as Modifier[]).every((name) => held[name] === wanted[name]);
}

/** The label of the command that a chord already starts. */
function shortcutOwner(text: string): string | undefined {
  const wanted = parseShortcut(text);
  const chord = wanted && joinShortcut(wanted);
  const besides = isMac() ? {} : BESIDE_THE_SHELL;
  const bindings = [...Object.entries(DEFAULT_SHORTCUTS), ...Object.entries(besides)];
  const owner = bindings.find(([, bound]) => {
    const parsed = parseShortcut(bound);
    return parsed && joinShortcut(parsed) === chord;
  })?.[0];
  return owner && (COMMANDS.find(({ shortcutId }) => shortcutId === owner)?.label ?? owner);
}

/** Why the user cannot have this shortcut; nothing: they can. */
export function validateShortcut(text: string): string | undefined {
  const shortcut = parseShortcut(text);
  if (!shortcut) return 'That is not a key combination.';
  const { mod, ctrl, alt, key } = shortcut;
  if (!mod && !ctrl && !alt && !/^F\d+$/.test(key)) {
    const modifiers = isMac() ? '⌘, ⌃ or ⌥' : 'Ctrl or Alt';
    return `Add ${modifiers} — a plain key would be typed into the terminal.`;
  }
  const owner = shortcutOwner(text);
  return owner && `Already used by “${owner}”.`;
}
