import { isInLayer, useWindowKeys } from '../../app/pageKeys';
import type { ChatRuntime } from '../runtime/chatRuntime';
import { startsTyping } from './composerText';

/** What hears its own letters. The buttons of the composer do not: who has just chosen a model writes on. */
const LISTENERS = [
  ...['input', 'textarea', 'select', '[contenteditable]', ':not(.composer *):is(button, a[href])'],
  ...['[role="menuitem"]', '[role="tab"]', '[role="treeitem"]', '[role="option"]'],
  ...['.xterm', '.monaco-editor'],
].join();
const isListening = (target: EventTarget | null) =>
  isInLayer(target) || (target instanceof Element && target.closest(LISTENERS) !== null);

interface ComposerKeysOptions {
  chat: ChatRuntime;
  active: boolean;
  /** The message can be written now. */
  canType: boolean;
  focus: () => void;
}

/** Keys that reach the composer from anywhere in the window. */
export function useComposerKeys({ chat, active, canType, focus }: ComposerKeysOptions): void {
  function press(event: KeyboardEvent) {
    if (event.key === '.' && (event.metaKey || event.ctrlKey)) {
      // In the code editor, the same key offers a quick fix.
      if (event.defaultPrevented || !chat.state.snapshot().isBusy) return;
      event.preventDefault();
      chat.cancel();
    } else if (canType && startsTyping(event) && !isListening(event.target)) {
      // The letter follows the focus.
      focus();
    }
  }
  useWindowKeys(press, { enabled: active });
}
