import { randomUUID } from 'node:crypto';
import type { WorkspaceFeedEvent } from '@brenvik/shared-types';
import type { HostCore } from './hostCore';

type Stamped = 'id' | 'at';
type WithoutStamp<Event> = Event extends unknown ? Omit<Event, Stamped> : never;
export type FeedNews = WithoutStamp<WorkspaceFeedEvent>;

/**
 * What happened in the user's workspace, for everyone who follows it: pages, the assistant, the company's triggers
 * (they listen on `events` for "assistant:feedEvent") and the desktop.
 */
export function recordFeedEvent(
  { events, desktop }: Pick<HostCore, 'events' | 'desktop'>,
  news: FeedNews,
): void {
  const event = { id: randomUUID(), at: Date.now(), ...news } as WorkspaceFeedEvent;
  events.emit('assistant:feedEvent', event);
  desktop.feedEvent(event);
}
