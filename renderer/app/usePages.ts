import { useEffect, useRef, useState } from 'react';

/** How far below the visible part the next page is drawn already. */
const AHEAD = '1000px';

/** Draws a long list page by page, as the user scrolls. The element of `end` stands after the last page while there are more. */
export function usePages<End extends HTMLElement>(count: number) {
  const [pages, setPages] = useState(1);
  const end = useRef<End>(null);
  const hasMore = pages < count;

  useEffect(() => {
    if (!hasMore || !end.current) return;
    const options: IntersectionObserverInit & { scrollMargin: string } = { scrollMargin: AHEAD };
    // A new observer tells at once whether the end is still near. A busy page hears of several changes together.
    const observer = new IntersectionObserver((changes) => {
      if (changes.some(({ isIntersecting }) => isIntersecting)) setPages(pages + 1);
    }, options);
    observer.observe(end.current);
    return () => observer.disconnect();
  }, [hasMore, pages]);

  return { pages: Math.min(pages, count), hasMore, end };
}
