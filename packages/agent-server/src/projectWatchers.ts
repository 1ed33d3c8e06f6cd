/*
 * Keeps an entry for each watched project path and passes changed paths to one callback. Starting
 * a watch first ends the earlier one for that project, and the list shows only the records, not
 * the subscriptions.
 */
import type { WatcherRecord } from '@brenvik/remote-protocol';
import type { Stop } from '@brenvik/shared-types';
import { type AsyncSubscription, subscribe } from '@parcel/watcher';

/** Watches projects for an app that runs the host itself. The app asks again after each start of the service. */
export function createProjectWatchers(changed: (projectPath: string, path: string) => void) {
  const watches = new Map<
    string,
    { record: WatcherRecord; subscription: Promise<AsyncSubscription> }
  >();

  async function start(projectPath: string, ignore: readonly string[]): Promise<void> {
    await stop(projectPath);
    const subscription = subscribe(
      projectPath,
      (_error, events) => {
        for (const { path } of events) changed(projectPath, path);
      },
      { ignore: [...ignore] },
    );
    // Stored before the subscription is ready, so that a stop in the meantime can find it and end
    // it.
    watches.set(projectPath, { record: { projectPath, startedAt: Date.now() }, subscription });
    try {
      await subscription;
    } catch (error) {
      // A newer start may have replaced the entry by now, and that one has to stay.
      if (watches.get(projectPath)?.subscription === subscription) watches.delete(projectPath);
      throw error;
    }
  }

  async function stop(projectPath: string): Promise<void> {
    const watch = watches.get(projectPath);
    watches.delete(projectPath);
    // A subscription that failed leaves nothing to end, so its error is swallowed here.
    await (await watch?.subscription.catch(() => undefined))?.unsubscribe();
  }

  const stopEach: Stop = () => {
    for (const projectPath of [...watches.keys()]) void stop(projectPath);
  };
  return { start, stop, stopEach, list: () => [...watches.values()].map(({ record }) => record) };
}
