import type { PageRequest, PageRequestDetail, PageRequests } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';

type Answer<K extends PageRequest> = PageRequests[K]['answer'] | null;

/**
 * What the desktop process asks the user through this page. An answer takes it away, except where `isLast` says that
 * the next request follows.
 */
export function usePageRequest<K extends PageRequest>(
  kind: K,
  isLast: (answer: Answer<K>) => boolean = () => true,
): PageRequestDetail<K> | undefined {
  const [asked, setAsked] = useState<PageRequestDetail<K>>();

  useEffect(() => {
    const listening = new AbortController();
    let before: PageRequestDetail<K> | undefined;
    window.addEventListener(
      kind,
      (event) => {
        // Tells the bridge that somebody will answer.
        event.preventDefault();
        before?.answer(null);
        before = (event as CustomEvent<PageRequestDetail<K>>).detail;
        setAsked(before);
      },
      { signal: listening.signal },
    );
    return () => listening.abort();
  }, [kind]);

  return (
    asked && {
      request: asked.request,
      answer(answer) {
        if (isLast(answer)) setAsked(undefined);
        asked.answer(answer);
      },
    }
  );
}
