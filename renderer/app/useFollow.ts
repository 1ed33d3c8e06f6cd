import { useEffect, useLayoutEffect, useRef, useState } from 'react';

/** Keeps the end of a growing text in view, until the user scrolls up. Within `nearPx` of it, the user reads along. */
export function useFollow(isEmpty: boolean, nearPx = 48) {
  const area = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const [isFollowing, setFollowing] = useState(true);
  const follows = useRef(true);

  function follow(next: boolean): void {
    follows.current = next;
    setFollowing(next);
  }
  function toEnd(): void {
    const box = area.current;
    if (box) box.scrollTop = box.scrollHeight;
  }
  useLayoutEffect(toEnd, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another element is watched after the first message
  useEffect(() => {
    const box = area.current;
    if (!box || !content.current) return;
    let lastTop = box.scrollTop;
    const onScroll = () => {
      const isNear = box.scrollHeight - box.scrollTop - box.clientHeight < nearPx;
      // A text that grows also moves the end away. Only the user moves up.
      if (isNear !== follows.current && (isNear || box.scrollTop < lastTop)) follow(isNear);
      lastTop = box.scrollTop;
    };
    const observer = new ResizeObserver(() => {
      if (follows.current) toEnd();
    });
    observer.observe(content.current);
    observer.observe(box);
    box.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      observer.disconnect();
      box.removeEventListener('scroll', onScroll);
    };
  }, [isEmpty, nearPx]);

  return {
    area,
    content,
    isFollowing,
    leave: () => follow(false),
    jumpToEnd() {
      follow(true);
      toEnd();
    },
  };
}
