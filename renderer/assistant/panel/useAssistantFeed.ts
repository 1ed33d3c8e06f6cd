import type { WorkspaceFeedEvent } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';

const KEPT_EVENTS = 500;
/** A build can report hundreds of events in a second. Nobody reads them one by one. */
const TOGETHER_MS = 250;

/** What happened in the workspace, the newest first. */
export function useAssistantFeed(): readonly WorkspaceFeedEvent[] {
  const [events, setEvents] = useState<readonly WorkspaceFeedEvent[]>([]);
  useEffect(() => {
    const visit = new AbortController();
    let fresh: WorkspaceFeedEvent[] = [];
    let timer: ReturnType<typeof setTimeout> | undefined;
    function add() {
      const added = fresh;
      [fresh, timer] = [[], undefined];
      setEvents((held) => [...added, ...held].slice(0, KEPT_EVENTS));
    }
    const stop = bridge.assistant?.onFeedEvent?.((event) => {
      fresh.unshift(event);
      timer ??= setTimeout(add, TOGETHER_MS);
    });
    void bridge.assistant
      ?.feed?.()
      // Without it, the list begins with the next event.
      .catch(() => undefined)
      .then((recorded) => {
        if (!recorded || visit.signal.aborted) return;
        // It contains what came before it.
        fresh = [];
        setEvents(recorded.toReversed());
      });
    return () => {
      visit.abort();
      clearTimeout(timer);
      stop?.();
    };
  }, []);
  return events;
}
