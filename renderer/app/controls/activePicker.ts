import type { Stop } from '@brenvik/shared-types/stop';

/** The way to close the picker on screen. */
let activePickerClose: (() => void) | undefined;

/** Only one picker is open at a time: the next one closes the last. */
export function openPicker(close: () => void): Stop {
  const previous = activePickerClose;
  activePickerClose = close;
  previous?.();
  return () => {
    if (activePickerClose === close) activePickerClose = undefined;
  };
}
