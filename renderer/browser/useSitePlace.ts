import type { Rectangle } from '@brenvik/shared-types';
import { useLayoutEffect, useRef } from 'react';
import { bridge } from '../app/bridge';

const NOWHERE: Rectangle = { x: 0, y: 0, width: 0, height: 0 };

/** The element's box in points of the window. */
function boxOf(element: HTMLElement): Rectangle {
  const zoom = bridge.zoom?.getFactor?.() ?? 1;
  const { x, y, width, height } = element.getBoundingClientRect();
  const [left = 0, top = 0, wide = 0, high = 0] = [x, y, width, height].map((side) =>
    Math.round(side * zoom),
  );
  return { x: left, y: top, width: wide, height: high };
}

/**
 * Tells the desktop where the site and its docked tools belong. Their elements carry the names by which the site and the
 * tools follow them without waiting for the desktop.
 */
export function useSitePlace(visible: boolean, hasTools: boolean) {
  const site = useRef<HTMLDivElement>(null);
  const tools = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const page = site.current;
    const inspector = hasTools ? tools.current : null;
    if (!page) return;
    const report = () => {
      const box = boxOf(page);
      const isShown = visible && box.width > 0 && box.height > 0;
      bridge.browser?.bounds?.(box, isShown, inspector && boxOf(inspector));
    };
    report();
    const sizes = new ResizeObserver(report);
    sizes.observe(page);
    if (inspector) sizes.observe(inspector);
    window.addEventListener('resize', report);
    return () => {
      sizes.disconnect();
      window.removeEventListener('resize', report);
    };
  }, [visible, hasTools]);

  useLayoutEffect(() => () => bridge.browser?.bounds?.(NOWHERE, false, null), []);
  return { site, tools };
}
