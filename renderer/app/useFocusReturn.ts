import { useEffect, useRef } from 'react';

/** What had the focus in a screen has it again when nothing covers the screen any more. The answer is the screen's ref. */
export function useFocusReturn(isCovered: boolean) {
  const screen = useRef<HTMLDivElement>(null);
  const last = useRef<HTMLElement>(null);
  useEffect(() => {
    const holder = document.activeElement;
    // A field that has just been hidden holds the focus a moment longer.
    const isFree = holder === document.body || !holder?.checkVisibility();
    if (!isCovered && isFree) last.current?.focus({ preventScroll: true });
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
