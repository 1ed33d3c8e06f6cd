import { dispatchAppCommand } from '../app/commandBus';
import { useWindowKeys } from '../app/pageKeys';
import { dictationShortcutOf, useSettings } from '../app/settings';
import { matchesShortcut } from '../app/shortcuts';

/** The user's key for dictation works before all other keys, whatever has the focus. */
export function useDictationKey(): void {
  const shortcut = dictationShortcutOf(useSettings().settings);
  const press = (event: KeyboardEvent) => {
    if (!shortcut || event.repeat || !matchesShortcut(event, shortcut)) return;
    // A field that records a shortcut gets this key, too.
    if (event.target instanceof Element && event.target.closest('[data-shortcut-recorder]')) return;
    if (!dispatchAppCommand('terminal.dictate')) return;
    event.preventDefault();
    event.stopPropagation();
  };
  useWindowKeys(press, { first: true });
}
