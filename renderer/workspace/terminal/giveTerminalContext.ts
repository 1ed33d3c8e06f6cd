import { showToast } from '../../app/controls/Toasts';
import { terminalContextPrompt } from '../../app/terminalContext';
import { pasteIntoTerminal, takeTerminalRef } from '../../app/terminalRefs';

/** Gives one terminal to read what another one shows. Nothing of it runs before the user says so. */
export function giveTerminalContext(fromId: string, toId: string): void {
  const context = fromId === toId ? undefined : takeTerminalRef(fromId);
  if (!context || pasteIntoTerminal(toId, terminalContextPrompt(context))) return;
  showToast({
    tone: 'warn',
    text: 'Nothing was pasted: the program in this terminal would run each line as a command.',
  });
}
