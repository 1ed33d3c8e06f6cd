import { isMac } from '../../app/shortcuts';

type Chord = Pick<KeyboardEvent, 'key' | 'metaKey' | 'ctrlKey' | 'altKey' | 'shiftKey'>;

/** Shortcuts that other text fields of the system have, with the keys that do the same in a shell. */
const READLINE_KEYS: Readonly<Record<string, string>> = {
  'meta-Backspace': '\x15',
  'meta-Delete': '\x0b',
  'meta-ArrowLeft': '\x01',
  'meta-ArrowRight': '\x05',
  'alt-Backspace': '\x1b\x7f',
  'alt-ArrowLeft': '\x1bb',
  'alt-ArrowRight': '\x1bf',
};

export function readlineBytes({ key, metaKey, altKey, ctrlKey, shiftKey }: Chord) {
  if (ctrlKey || shiftKey || (!metaKey && !altKey)) return undefined;
  return READLINE_KEYS[`${metaKey ? 'meta' : 'alt'}-${key}`];
}

/**
 * In a terminal, Control with a key belongs to the shell on every platform. The app's shortcuts use Command, or Control
 * with Shift.
 */
export const isAppChord = ({ metaKey, ctrlKey, shiftKey }: Chord) =>
  metaKey || (ctrlKey && shiftKey);

/** Elsewhere than on macOS, Control with F pages through a text, and with Shift it searches the project. */
export const isFindKey = (
  { code, metaKey, ctrlKey, altKey, shiftKey }: KeyboardEvent,
  mac = isMac(),
) =>
  code === 'KeyF' &&
  !shiftKey &&
  (mac ? metaKey && !ctrlKey && !altKey : ctrlKey && altKey && !metaKey);

/** The pane's other keys: with Command on macOS, with Control and Shift elsewhere. */
export function paneKey({ key, metaKey, ctrlKey, altKey, shiftKey }: Chord, mac = isMac()) {
  const isOurs = mac ? metaKey && !ctrlKey && !shiftKey : ctrlKey && shiftKey && !metaKey;
  return isOurs && !altKey ? key.toLowerCase() : undefined;
}
