import type { SavedProject } from '@brenvik/shared-types';
import { bridge } from './bridge';
import { basename } from './format';
import { setRecentProjects } from './menuState';

/** The user's known folders, and which of them was used last. */
export interface ProjectList {
  readonly projects: readonly SavedProject[];
  readonly activePath: string | null;
}

async function saveProjectList(
  savedProjects: readonly SavedProject[],
  activeProjectPath: string | null,
): Promise<void> {
  const isSaved = await bridge.state?.save?.({ savedProjects, activeProjectPath });
  if (isSaved === false) throw new Error('The project list could not be saved.');
}

const RECENT_PROJECTS = 8;

/** The menu leads back to the folders that came last. */
export const offerRecentProjects = (projects: readonly SavedProject[]) =>
  setRecentProjects(
    projects
      .map(({ path }) => path)
      .filter(Boolean)
      .slice(-RECENT_PROJECTS)
      .reverse(),
  );

let lastChange: Promise<unknown> = Promise.resolve();

/**
 * Changes the list as it is stored now, one change after the other: another window may have added a project since
 * this one read the list. Answers what is stored; the same list from `change` saves nothing.
 */
export function changeProjectList(
  change: (stored: ProjectList) => ProjectList | Promise<ProjectList>,
): Promise<ProjectList> {
  const changed = lastChange.then(async () => {
    const state = await bridge.state?.load?.();
    const stored = {
      projects: state?.savedProjects ?? [],
      activePath: state?.activeProjectPath ?? null,
    };
    const next = await change(stored);
    if (next !== stored) await saveProjectList(next.projects, next.activePath);
    offerRecentProjects(next.projects);
    return next;
  });
  // Whoever asked for the change hears of its failure; the next one starts afresh.
  lastChange = changed.catch(() => undefined);
  return changed;
}

export const projectAt = (path: string): SavedProject => ({ path, name: basename(path) });

/** An entry that is there already keeps its name, its pin and its id. */
export const withProject = (
  projects: readonly SavedProject[],
  project: SavedProject,
): readonly SavedProject[] =>
  projects.some(({ path }) => path === project.path) ? projects : [...projects, project];

/** Nothing changes for a folder that is known already. */
export async function addSavedProject(project: SavedProject): Promise<void> {
  await changeProjectList((stored) => {
    const projects = withProject(stored.projects, project);
    return projects === stored.projects ? stored : { projects, activePath: project.path };
  });
}

/** Null: the user chose none. */
export async function openFolderAsProject(): Promise<SavedProject | null> {
  const path = await bridge.dialog?.openFolder?.();
  if (!path) return null;
  const project = projectAt(path);
  await changeProjectList(({ projects }) => ({
    projects: withProject(projects, project),
    activePath: path,
  }));
  return project;
}
