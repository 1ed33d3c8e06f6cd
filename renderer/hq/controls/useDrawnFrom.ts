import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';

interface DrawnOptions<T> {
  /** The area that scrolls, and the element in it that holds the items. */
  area: RefObject<HTMLElement | null>;
  content: RefObject<HTMLElement | null>;
  /** The oldest first. */
  items: readonly T[];
  keyOf: (item: T) => string | number;
  /** The end of the log is in view. */
  isFollowing: boolean;
}

/** How many items are drawn, and how many more when the user comes near the first of them. */
const PAGE = 60;
const NEAR_PX = 800;

/**
 * The index of the first item of a long log that is drawn. Earlier ones come when the user scrolls up, and what is on
 * screen stays in its place.
 */
export function useDrawnFrom<T>({ area, content, items, keyOf, isFollowing }: DrawnOptions<T>) {
  const latest = Math.max(0, items.length - PAGE);
  const [start, setStart] = useState<{ readonly key: string | number; readonly index: number }>();
  const found = start ? items.findIndex((item) => keyOf(item) === start.key) : -1;
  // The log may have dropped the item. Then those beside it are still there.
  const index = found < 0 ? Math.min(start?.index ?? latest, latest) : found;
  const first = items[index];
  if (isFollowing) {
    if (start) setStart(undefined);
  } else if (first && (start?.index !== index || start.key !== keyOf(first))) {
    setStart({ key: keyOf(first), index });
  }

  const anchor = useRef<{ readonly element: Element; readonly top: number }>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only after earlier items were drawn
  useLayoutEffect(() => {
    const { element, top } = anchor.current ?? {};
    anchor.current = undefined;
    if (element && top !== undefined && area.current)
      area.current.scrollTop += element.getBoundingClientRect().top - top;
  }, [index]);

  useEffect(() => {
    const box = area.current;
    if (!box || index === 0) return;
    const look = () => {
      const earlier = Math.max(0, index - PAGE);
      const item = items[earlier];
      const element = content.current?.firstElementChild;
      if (isFollowing || !item || !element || box.scrollTop > NEAR_PX) return;
      anchor.current = { element, top: element.getBoundingClientRect().top };
      setStart({ key: keyOf(item), index: earlier });
    };
    box.addEventListener('scroll', look, { passive: true });
    // More than one page may fit between the first item and the user.
    const frame = requestAnimationFrame(look);
    return () => {
      box.removeEventListener('scroll', look);
      cancelAnimationFrame(frame);
    };
  });
  return index;
}
