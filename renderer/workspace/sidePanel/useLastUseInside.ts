import { useEffect, useRef } from 'react';

/** Whether the last press or focus of the user was inside the area, since it came to the screen. */
export function useLastUseInside(
  area: { readonly current: HTMLElement | null },
  isShown: boolean,
): () => boolean {
  const isInside = useRef(false);
  useEffect(() => {
    if (!isShown) isInside.current = false;
  }, [isShown]);
  useEffect(() => {
    const listening = new AbortController();
    const follow = ({ target }: Event) => {
      // A choice in a menu acts on what was used before the menu opened.
      const menus = '.topbar [aria-haspopup="menu"], [role="menubar"], .layer-menu';
      if (!(target instanceof Element) || target.closest(menus)) return;
      isInside.current = Boolean(area.current?.contains(target));
    };
    for (const kind of ['pointerdown', 'focusin'])
      window.addEventListener(kind, follow, { capture: true, signal: listening.signal });
    return () => listening.abort();
  }, [area]);
  return () => isInside.current;
}
