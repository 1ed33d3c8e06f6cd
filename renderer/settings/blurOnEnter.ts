import type { KeyboardEvent } from 'react';

/** For fields that save when they lose the focus. */
export function blurOnEnter(event: KeyboardEvent<HTMLElement>): void {
  // While a word is being composed, Enter belongs to the input method.
  if (event.key === 'Enter' && !event.nativeEvent.isComposing) event.currentTarget.blur();
}
