import type { SavedProject } from '@brenvik/shared-types';
import { bridge } from '../../app/bridge';

interface Reconciled {
  readonly projects: readonly SavedProject[];
  /** The new folder by the old one. */
  readonly moved: ReadonlyMap<string, string>;
  readonly changed: boolean;
}

/** Follows folders that were moved, by the ids that the host keeps, and learns the ids of new ones. */
export async function reconcileProjectIds(projects: readonly SavedProject[]): Promise<Reconciled> {
  const host = bridge.projects;
  if (!host?.resolve || !host.pathFor) return { projects, moved: new Map(), changed: false };

  const moved = new Map<string, string>();
  const none = () => null;
  const found = await Promise.all(
    projects.map(async (project) => {
      const { path, projectId } = project;
      const knownPath = projectId ? await host.pathFor(projectId).catch(none) : null;
      if (knownPath === path) return project;
      if (knownPath) {
        moved.set(path, knownPath);
        return { ...project, path: knownPath };
      }
      const id = await host.resolve(path).catch(none);
      return id && id !== projectId ? { ...project, projectId: id } : project;
    }),
  );

  const paths = found.map(({ path }) => path);
  const unique = found.filter(({ path }, place) => paths.indexOf(path) === place);
  const changed =
    unique.length !== projects.length || found.some((entry, place) => entry !== projects[place]);
  return { projects: unique, moved, changed };
}
