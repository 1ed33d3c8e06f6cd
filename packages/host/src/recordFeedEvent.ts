import { randomUUID } from 'node:crypto';
import type { HostCore } from './hostCore';

/**
 * What happened in the user's workspace, for everyone who follows it: pages, the assistant, the company's triggers
 * (they listen on `events` for "assistant:feedEvent") and the desktop.
 */
export function recordFeedEvent(
  { events, desktop }: Pick<HostCore, 'events' | 'desktop'>,
  kind: string,
  details: Readonly<Record<string, unknown>>,
): void {
  const event = { id: randomUUID(), at: Date.now(), kind, ...details };
  events.emit('assistant:feedEvent', event);
  desktop.feedEvent(event);
}
