import { type RefObject, useEffect } from 'react';

/** The view has the focus while it is shown, and gives it back to where it was. */
export function useFocusInside(view: RefObject<HTMLElement | null>, isShown: boolean): void {
  useEffect(() => {
    if (!isShown) return;
    const before = document.activeElement;
    if (!view.current?.contains(before))
      (view.current?.querySelector('input') ?? view.current)?.focus();
    return () => {
      if (before instanceof HTMLElement) before.focus();
    };
  }, [view, isShown]);
}
