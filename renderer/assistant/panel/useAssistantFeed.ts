import type { WorkspaceFeedEvent } from '@brenvik/shared-types';
import { startTransition, useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';

const KEPT_EVENTS = 500;

/** What happened in the workspace, the newest first. */
export function useAssistantFeed(): readonly WorkspaceFeedEvent[] {
  const [events, setEvents] = useState<readonly WorkspaceFeedEvent[]>([]);
  useEffect(() => {
    const visit = new AbortController();
    // Many events may come at once. They wait while the user types.
    const stop = bridge.assistant?.onFeedEvent?.((event) =>
      startTransition(() => setEvents((held) => [event, ...held].slice(0, KEPT_EVENTS))),
    );
    void bridge.assistant
      ?.feed?.()
      // Without it, the list begins with the next event.
      .catch(() => undefined)
      .then((recorded) => {
        if (recorded && !visit.signal.aborted) setEvents(recorded.toReversed());
      });
    return () => {
      visit.abort();
      stop?.();
    };
  }, []);
  return events;
}
