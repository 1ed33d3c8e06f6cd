import type { ProjectListChanges, SavedProject } from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';

/** Finds folders that were moved by the ids that the host keeps, and asks for the ids of new ones. */
export async function reconcileProjectIds(
  projects: readonly SavedProject[],
): Promise<ProjectListChanges['update']> {
  const host = bridge.projects;
  if (!host?.resolve || !host.pathFor) return undefined;
  const none = () => null;
  const found = await Promise.all(
    projects.map(async ({ path, projectId }): Promise<[string, Partial<SavedProject>][]> => {
      const knownPath = projectId ? await host.pathFor(projectId).catch(none) : null;
      if (knownPath) return knownPath === path ? [] : [[path, { path: knownPath }]];
      const id = await host.resolve(path).catch(none);
      return id && id !== projectId ? [[path, { projectId: id }]] : [];
    }),
  );
  const changes = found.flat();
  return changes.length > 0 ? Object.fromEntries(changes) : undefined;
}
