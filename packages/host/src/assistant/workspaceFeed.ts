import { IPC, messageOf, type Stop, stopAll, type WorkspaceFeedEvent } from '@brenvik/shared-types';
import { loadRecord, updateRecord } from '@brenvik/state';
import type { HostCore } from '../hostCore';

const RECORD = 'workspaceFeed';
/** As many as a page keeps. */
const MOST_EVENTS = 500;
/** How much a killed service may lose. */
const SAVE_MS = 2000;

/** The latest events of the workspace, also those of the service before this one. */
export function openWorkspaceFeed({ events, router, stateDir }: HostCore) {
  const feed = [...(loadRecord<readonly WorkspaceFeedEvent[]>(stateDir, RECORD) ?? [])];
  let timer: NodeJS.Timeout | undefined;

  function save(): void {
    timer = undefined;
    try {
      updateRecord(stateDir, RECORD, () => feed);
    } catch (error) {
      console.warn(`[assistant] ${messageOf(error)}`);
    }
  }
  const stop: Stop = stopAll([
    () => {
      if (!timer) return;
      clearTimeout(timer);
      save();
    },
    events.subscribe(({ channel, args: [event] }) => {
      if (channel !== IPC.assistant.feedEvent) return;
      feed.push(event as WorkspaceFeedEvent);
      if (feed.length > MOST_EVENTS) feed.shift();
      timer ??= setTimeout(save, SAVE_MS);
    }),
    router.register(IPC.assistant.feed, (_, limit = MOST_EVENTS) =>
      limit >= 1 ? feed.slice(-limit) : [],
    ),
  ]);
  return { latest: (): readonly WorkspaceFeedEvent[] => feed, stop };
}
export type WorkspaceFeed = ReturnType<typeof openWorkspaceFeed>;
