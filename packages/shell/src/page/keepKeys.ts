import type { holdDefault as HoldDefault } from './holdDefault';

/**
 * Keeps the browser from acting on keys: one would open a private window, another close ours. That holds for all keys
 * with Ctrl or Alt and all function keys, except those that edit text.
 */
export function keepKeys(
  page: Window,
  holdDefault: typeof HoldDefault,
  platform: string,
  report: (chord: string, event: KeyboardEvent) => void,
  isDeveloping = false,
): void {
  const isMac = platform === 'darwin';
  // Shift+F10 opens the context menu.
  const editing =
    /^(Shift\+F10|Ctrl\+[ACVXZYBI]|Ctrl\+Shift\+[VZ]|Ctrl\+(Shift\+)?(Insert|Enter|Backspace|Delete|Home|End|Arrow\w+)|(\w+\+)*(Control|Shift|Alt|Meta|Dead|Process))$/;
  page.addEventListener(
    'keydown',
    (event) => {
      if (event.isComposing || event.getModifierState('AltGraph')) return;
      const { key } = event;
      const chord =
        (event.ctrlKey || event.metaKey ? 'Ctrl+' : '') +
        (event.altKey ? 'Alt+' : '') +
        (event.shiftKey ? 'Shift+' : '') +
        (key.length === 1 ? key.toUpperCase() : key);
      const isCommand =
        event.ctrlKey || event.metaKey || (event.altKey && !isMac) || /^F\d+$/.test(key);
      if (!isCommand || editing.test(chord)) return;
      // Developers need the browser's tools.
      if (isDeveloping && /^(F12|Ctrl\+Shift\+[IJC])$/.test(chord)) return;
      holdDefault(event);
      report(chord, event);
    },
    true,
  );
  // Ctrl with the wheel would zoom all windows. A listener that can prevent this slows down scrolling, so it exists
  // only while the key is down.
  const refuse = (event: Event) => event.preventDefault();
  const watchWheel = (event: KeyboardEvent | FocusEvent) => {
    if (event.type !== 'blur' && (event as KeyboardEvent).key !== 'Control') return;
    if (event.type === 'keydown') page.addEventListener('wheel', refuse, { passive: false });
    else page.removeEventListener('wheel', refuse);
  };
  for (const kind of ['keydown', 'keyup', 'blur'] as const) {
    page.addEventListener(kind, watchWheel as EventListener, true);
  }
}
