import { showToast } from '../../app/controls/Toasts';
import { terminalContextPrompt } from '../../app/terminalContext';
import { pasteIntoTerminal, takeTerminalRef } from '../../app/terminalRefs';

/** Pastes what one terminal shows into another one. Nothing runs before the user presses Enter. */
export function giveTerminalContext(fromId: string, toId: string): void {
  const context = fromId === toId ? undefined : takeTerminalRef(fromId);
  if (!context || pasteIntoTerminal(toId, terminalContextPrompt(context))) return;
  showToast({
    tone: 'warn',
    text: 'Nothing was pasted: the program in this terminal would run each line as a command.',
  });
}
