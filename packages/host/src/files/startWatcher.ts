import { IPC, type Stop, stopAll } from '@brenvik/shared-types';
import { watchRepository } from '../git/watchRepository';
import type { HostCore } from '../hostCore';
import { watchFolder } from './watchFolder';

/** A checkout changes git's files and the project's together, and is told once. */
const TOGETHER_MS = 100;

interface Watch {
  readonly stop: Stop;
  readonly users: Set<string>;
}

/** One watch for each folder, as long as any client wants it. */
export function startWatcher({ router, events, clients }: HostCore): Stop {
  const watches = new Map<string, Watch>();

  function leave(folder: string, clientId: string) {
    const watch = watches.get(folder);
    if (!watch?.users.delete(clientId) || watch.users.size > 0) return;
    watches.delete(folder);
    watch.stop();
  }

  return stopAll([
    () => {
      for (const { stop } of watches.values()) stop();
      watches.clear();
    },
    router.register(IPC.watcher.start, ({ clientId }, folder) => {
      const known = watches.get(folder);
      if (known) known.users.add(clientId);
      else {
        let report: NodeJS.Timeout | undefined;
        const changed = () => {
          report ??= setTimeout(() => {
            report = undefined;
            events.emit(IPC.watcher.filesChanged, folder);
          }, TOGETHER_MS);
        };
        const stop = stopAll([
          () => clearTimeout(report),
          watchFolder(folder, changed),
          watchRepository(folder, (kinds) => {
            events.emit(IPC.git.stateChanged, { projectPath: folder, kinds });
            changed(); // what is staged, committed or checked out shows in every list of changes
          }),
        ]);
        watches.set(folder, { stop, users: new Set([clientId]) });
      }
    }),
    router.register(IPC.watcher.stop, ({ clientId }, folder) => leave(folder, clientId)),
    clients.onLeave((clientId) => {
      for (const folder of [...watches.keys()]) leave(folder, clientId);
    }),
  ]);
}
