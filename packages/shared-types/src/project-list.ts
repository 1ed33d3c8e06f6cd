import type { ProjectList, ProjectListChanges, SavedProject } from './requests';

const isNamed = (project: SavedProject | undefined) =>
  typeof project?.path === 'string' && project.path !== '';

/** The page shows the result at once, and the host stores it. Without any change the same list comes back. */
export function applyProjectChanges(
  list: ProjectList,
  { add = [], update = {}, remove = [], activePath = list.activePath }: ProjectListChanges,
): ProjectList {
  const updated = <T extends { readonly path: string }>(project: T): T =>
    Object.hasOwn(update, project.path) ? { ...project, ...update[project.path] } : project;

  const projects = new Map<string, SavedProject>();
  for (const project of [...list.projects.map(updated), ...add]) {
    // A folder that was moved may be on the list under its new path already.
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
