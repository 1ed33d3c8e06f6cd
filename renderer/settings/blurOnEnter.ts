import type { KeyboardEvent } from 'react';

/** For a text field that saves when it loses the focus. */
export function blurOnEnter({ key, currentTarget }: KeyboardEvent<HTMLElement>): void {
  if (key === 'Enter') currentTarget.blur();
}
