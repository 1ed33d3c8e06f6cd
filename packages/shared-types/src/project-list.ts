import type { ProjectList, ProjectListChanges, SavedProject } from './requests';

const isNamed = (project: SavedProject | undefined) =>
  typeof project?.path === 'string' && project.path !== '';

/**
 * Used by the page to show a change at once, and by the host to store it. When nothing changes, the result is the same
 * object.
 */
export function applyProjectChanges(
  list: ProjectList,
  { add = [], update = {}, remove = [], activePath = list.activePath }: ProjectListChanges,
): ProjectList {
  const updated = <T extends { readonly path: string }>(project: T): T =>
    Object.hasOwn(update, project.path) ? { ...project, ...update[project.path] } : project;

  const projects = new Map<string, SavedProject>();
  for (const project of [...list.projects.map(updated), ...add]) {
    // The list may already contain the new path of a folder that was moved.
    if (isNamed(project) && !projects.has(project.path)) projects.set(project.path, project);
  }
  for (const path of remove) projects.delete(path);

  const active = activePath === null ? null : updated({ path: activePath }).path;
  const next = {
    projects: [...projects.values()],
    activePath: active !== null && remove.includes(active) ? null : active,
  };
  const isSame =
    next.activePath === list.activePath &&
    next.projects.length === list.projects.length &&
    next.projects.every((project, index) => project === list.projects[index]);
  return isSame ? list : next;
}
