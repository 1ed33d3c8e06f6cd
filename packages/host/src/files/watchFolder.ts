import { stat } from 'node:fs/promises';
import { messageOf, type Stop } from '@brenvik/shared-types';
import { type AsyncSubscription, subscribe } from '@parcel/watcher';

const BURST_MS = 120;
const LONGEST_BURST_MS = 1000;
const RETURN_MS = 2000;

/** git writes there at every look at the status, and a package manager by the ten thousand. */
const IGNORED = ['.git', '**/.git/**', 'node_modules', '**/node_modules/**'];

/** The folder behind a name; undefined: there is none. */
async function folderAt(path: string): Promise<number | undefined> {
  const found = await stat(path).catch(() => undefined);
  return found?.isDirectory() ? found.ino : undefined;
}

interface WatchOptions {
  readonly ignore?: string[];
  readonly started?: () => void;
}

/**
 * Tells of changes below a folder, a burst at a time. A folder that goes, or is not there yet, is waited for: it
 * counts as changed when it goes and when it comes back. Its own path among the changed ones: any of them may have.
 * Changes before `started` are missed.
 */
export function watchFolder(
  path: string,
  changed: (paths: ReadonlySet<string>) => void,
  { ignore = IGNORED, started }: WatchOptions = {},
): Stop {
  let stopped = false;
  let touched = new Set<string>();
  let watched: { readonly folder: number; readonly subscription: AsyncSubscription } | undefined;
  let burst: { readonly timer: NodeJS.Timeout; readonly since: number } | undefined;
  let retry: NodeJS.Timeout | undefined;

  function gather(paths: readonly string[]) {
    if (stopped) return;
    for (const one of paths) touched.add(one);
    const since = burst?.since ?? Date.now();
    clearTimeout(burst?.timer);
    // A build that never pauses must not keep its first file hidden.
    const waitMs = Math.max(0, Math.min(BURST_MS, since + LONGEST_BURST_MS - Date.now()));
    burst = { since, timer: setTimeout(tell, waitMs) };
  }
  function tell() {
    burst = undefined;
    const paths = touched;
    touched = new Set();
    changed(paths);
    void follow();
  }
  /** A watcher falls silent for good when its folder goes, also when one of the same name takes its place. */
  async function follow() {
    const folder = await folderAt(path);
    if (stopped || (watched && watched.folder === folder)) return;
    const returned = retry !== undefined || watched !== undefined;
    void watched?.subscription.unsubscribe().catch(() => {});
    watched = undefined;
    retry = undefined;
    try {
      if (folder === undefined) throw new Error('There is no such folder.');
      const subscription = await subscribe(
        path,
        (fault, events) => gather(fault ? [path] : events.map((event) => event.path)),
        { ignore },
      );
      if (stopped) void subscription.unsubscribe();
      else watched = { folder, subscription };
      if (returned) gather([path]);
      else if (!stopped) started?.();
    } catch (error) {
      // Not there yet, or the system grants no more watches; either may change.
      if (folder !== undefined) console.warn(`[watcher] ${path}: ${messageOf(error)}`);
      if (!stopped) retry = setTimeout(() => void follow(), RETURN_MS);
    }
  }

  void follow();
  return () => {
    stopped = true;
    clearTimeout(burst?.timer);
    clearTimeout(retry);
    void watched?.subscription.unsubscribe().catch(() => {});
  };
}
