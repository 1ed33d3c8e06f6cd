import type { Stop } from '@brenvik/shared-types/stop';
import { useEffect, useEffectEvent } from 'react';
import { bridge } from './bridge';

/** How many parts of this page look at a folder: the host keeps one watch for all of them. */
const users = new Map<string, number>();

function watchFolder(folder: string): Stop {
  const count = (users.get(folder) ?? 0) + 1;
  users.set(folder, count);
  if (count === 1) bridge.watcher?.start?.(folder).catch(() => undefined);
  return () => {
    const left = (users.get(folder) ?? 1) - 1;
    if (left > 0) {
      users.set(folder, left);
      return;
    }
    users.delete(folder);
    bridge.watcher?.stop?.(folder).catch(() => undefined);
  };
}

/** Hears of changed files in that folder and below it, while the component is on screen. */
export function useFilesWatcher(folder: string | undefined, onChange: () => void): void {
  const change = useEffectEvent(onChange);
  useEffect(() => {
    if (!folder) return;
    const stopHearing = bridge.watcher?.onFilesChanged?.((changed) => {
      if (changed === folder) change();
    });
    const stopWatching = watchFolder(folder);
    return () => {
      stopHearing?.();
      stopWatching();
    };
  }, [folder]);
}
