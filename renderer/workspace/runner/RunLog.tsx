import { useDeferredValue, useLayoutEffect, useRef } from 'react';

const NEAR_END_PX = 48;

/** Scrolls with the output, unless the user has scrolled up. */
export function RunLog({ logs }: { logs: string }) {
  const box = useRef<HTMLElement>(null);
  const isAtEnd = useRef(true);
  // Output may come faster than the page can lay it out.
  const text = useDeferredValue(logs);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text is what makes the box grow
  useLayoutEffect(() => {
    if (box.current && isAtEnd.current) box.current.scrollTop = box.current.scrollHeight;
  }, [text]);

  return (
    <section
      ref={box}
      className="code run-log"
      aria-label="Output"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
      tabIndex={0}
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        isAtEnd.current = scrollHeight - scrollTop - clientHeight <= NEAR_END_PX;
      }}
    >
      {text || <p className="faint">Logs appear here once the project runs.</p>}
    </section>
  );
}
