/*
 * Answers clients that ask for projects by path or by id, and clones repositories into new
 * folders. A clone passes through the credentials, gets a free folder named after its repository,
 * and is then recorded as a project.
 */
import { IPC, repoNameFromUrl, type Stop, stopAll } from '@brenvik/shared-types';
import { listProjects, projectPath, resolveProject } from '@brenvik/state';
import { cloneRepository } from '../git/cloneRepository';
import { withCredentials } from '../git/withCredentials';
import type { HostCore } from '../hostCore';
import { freeFolder } from './freeFolder';

/** Finds projects by id, for clients without access to paths, and for lists that stay right when a folder moves. */
export function startProjects({ router, stateDir }: HostCore): Stop {
  // Shared by all clones, so stopping ends those under way. An aborted signal stays aborted, which
  // also holds for a clone that begins later.
  const running = new AbortController();
  return stopAll([
    () => running.abort(),
    router.register(IPC.projects.list, () => listProjects(stateDir)),
    router.register(IPC.projects.resolve, (_, path) => resolveProject(stateDir, path)),
    router.register(IPC.projects.pathFor, (_, id) => projectPath(stateDir, id)),
    router.register(IPC.projects.clone, async (_, { url }) => {
      const answer = await withCredentials(stateDir, (access) =>
        cloneRepository(
          url,
          freeFolder(repoNameFromUrl(url)),
          {},
          { signal: running.signal, ...access },
        ),
      );
      // A failed clone goes back as it is, and no id is recorded for its folder.
      if (!answer.success) return answer;
      return { ...answer, projectId: resolveProject(stateDir, answer.path) };
    }),
  ]);
}
