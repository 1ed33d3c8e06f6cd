import { useEffect, useRef } from 'react';
import { isFocusLost } from './isFocusLost';

/** What had the focus in a screen has it again when nothing covers the screen any more. The answer is the screen's ref. */
export function useFocusReturn(isCovered: boolean) {
  const screen = useRef<HTMLDivElement>(null);
  const last = useRef<HTMLElement>(null);
  useEffect(() => {
    if (!isCovered && isFocusLost()) last.current?.focus({ preventScroll: true });
  }, [isCovered]);
  useEffect(() => {
    const note = ({ target }: FocusEvent) => {
      if (target instanceof HTMLElement && screen.current?.contains(target)) last.current = target;
    };
    document.addEventListener('focusin', note);
    return () => document.removeEventListener('focusin', note);
  }, []);
  return screen;
}
