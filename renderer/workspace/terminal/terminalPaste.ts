import type { Terminal } from '@xterm/xterm';

/** Control characters: an escape in pasted text could end the paste, and the rest would count as typed. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const CONTROL = /[\x00-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f]/g;

export function pasteText(term: Terminal, text: string): void {
  const clean = text.replace(CONTROL, '');
  if (clean) term.paste(clean);
}

/** Pastes text that the user has not read, such as the output of another terminal. Refused when the shell would run it. */
export function pasteContext(term: Terminal, text: string): void {
  if (!term.modes.bracketedPasteMode && /[\r\n]/.test(text.trimEnd())) {
    throw new Error('The program in this terminal would run each line as a command.');
  }
  pasteText(term, text);
}

/** Pastes dictated words. They do not stick to a word that stands before the cursor. */
export function pasteSpoken(term: Terminal, words: string): void {
  const { baseY, cursorX, cursorY } = term.buffer.active;
  const line = term.buffer.active.getLine(baseY + cursorY);
  const before = line?.getCell(cursorX - 1)?.getChars() ?? '';
  const isNextWord = /[\p{L}\p{N}]/u.test(before) && /^[\p{L}\p{N}"'-]/u.test(words);
  pasteText(term, isNextWord ? ` ${words}` : words);
}
