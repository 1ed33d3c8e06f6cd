/*
 * Answers requests for a project's file tree from a map of listings, so that repeated requests
 * within `FRESH_MS` share one. An entry goes when a client invalidates it or the watcher reports
 * changes; one that is too old is replaced at the next request.
 */
import { IPC, type ProjectFile, type Stop, stopAll } from '@brenvik/shared-types';
import type { HostCore } from '../hostCore';
import { listFiles } from './listFiles';

/** Nobody tells of changes in a project that no client watches. */
const FRESH_MS = 30_000;

/** The files of each project, kept for quick open. */
export function startProjectCache({ router, events }: HostCore): Stop {
  const trees = new Map<string, { readonly files: Promise<ProjectFile[]>; readonly at: number }>();

  return stopAll([
    router.register(IPC.projectCache.getFileTree, (_, projectPath) => {
      const known = trees.get(projectPath);
      if (known && Date.now() - known.at < FRESH_MS) return known.files;
      const files = listFiles(projectPath);
      // The promise is stored before it settles, so requests that arrive during a listing join it.
      trees.set(projectPath, { files, at: Date.now() });
      return files;
    }),
    router.register(IPC.projectCache.invalidate, (_, projectPath) => {
      trees.delete(projectPath);
    }),
    events.subscribe(({ channel, args: [projectPath] }) => {
      if (channel === IPC.watcher.filesChanged) trees.delete(String(projectPath));
    }),
    () => trees.clear(),
  ]);
}
