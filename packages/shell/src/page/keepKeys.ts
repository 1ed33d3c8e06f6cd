import type { holdDefault as HoldDefault } from './holdDefault';

/**
 * The page gets all keys, the browser none of its own: a forgotten one would open a private window or close ours.
 * So everything with Ctrl, Alt or a function key is kept from it, except what edits text.
 */
export function keepKeys(
  page: Window,
  holdDefault: typeof HoldDefault,
  platform: string,
  report: (chord: string) => void,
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
      // Whoever writes the pages wants to look into them.
      if (isDeveloping && /^(F12|Ctrl\+Shift\+[IJC])$/.test(chord)) return;
      holdDefault(event);
      report(chord);
    },
    true,
  );
  // Ctrl and the wheel zoom every window of the browser. A listener that may refuse slows all scrolling,
  // so it is there only while the key is down.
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
