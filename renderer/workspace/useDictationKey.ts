import { dispatchAppCommand } from '../app/commandBus';
import { useWindowKeys } from '../app/pageKeys';
import { dictationShortcutOf, useSettings } from '../app/settings';
import { matchesShortcut } from '../app/shortcuts';

/** The person's own key for dictation works before every other key, in whatever has the focus. */
export function useDictationKey(): void {
  const shortcut = dictationShortcutOf(useSettings().settings);
  const press = (event: KeyboardEvent) => {
    if (!shortcut || event.repeat || !matchesShortcut(event, shortcut)) return;
    // A field that records a shortcut wants to see this one too.
    if (event.target instanceof Element && event.target.closest('[data-shortcut-recorder]')) return;
    if (!dispatchAppCommand('terminal.dictate')) return;
    event.preventDefault();
    event.stopPropagation();
  };
  useWindowKeys(press, { first: true });
}
