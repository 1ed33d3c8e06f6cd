import type { FullState, OpenProjectTab, WorkspacePlace } from '@brenvik/shared-types';
import { basename } from './format';

/** The projects of a window, in the order of their tabs. */
export interface ProjectTabs {
  readonly tabs: readonly OpenProjectTab[];
  readonly activePath: string | undefined;
}

export const NO_PROJECTS: ProjectTabs = { tabs: [], activePath: undefined };

export const tabOf = (path: string, name?: string): OpenProjectTab => ({
  path,
  name: name || basename(path),
});

const hasTab = (tabs: readonly OpenProjectTab[], path: string) =>
  tabs.some((tab) => tab.path === path);

/** What a window had open when it was last saved. */
export function restoreTabs(state: Partial<FullState> | null | undefined): ProjectTabs {
  const tabs: OpenProjectTab[] = [];
  for (const { projectPath, projectName } of state?.openProjects ?? []) {
    if (projectPath && !hasTab(tabs, projectPath)) tabs.push(tabOf(projectPath, projectName));
  }
  const active = state?.activeProjectPath;
  return { tabs, activePath: active && hasTab(tabs, active) ? active : tabs.at(-1)?.path };
}

/**
 * Goes on where the user left off on another device. A browser follows the shared place; a desktop window keeps its
 * own tabs and takes over only the project that a browser was last on.
 */
export function mergeWorkspaceTabs(
  local: ProjectTabs,
  place: Partial<WorkspacePlace> | null | undefined,
  client: WorkspacePlace['by'],
): ProjectTabs {
  const paths = place?.openProjectPaths ?? [];
  const active = place?.activeProjectPath ?? undefined;
  if (!place || (paths.length === 0 && !active)) return local;
  const known = (path: string) => local.tabs.find((tab) => tab.path === path) ?? tabOf(path);
  if (client === 'web') {
    return openTab({ tabs: paths.map(known), activePath: undefined }, active ?? paths.at(-1));
  }
  return place.by === 'desktop' ? local : openTab(local, active);
}

/** An open project keeps its tab; a new one comes last. */
export function openTab(state: ProjectTabs, tab: OpenProjectTab | string | undefined): ProjectTabs {
  if (!tab) return state;
  const added = typeof tab === 'string' ? tabOf(tab) : tab;
  return { tabs: addTab(state, added).tabs, activePath: added.path };
}

export const addTab = (state: ProjectTabs, { path, name }: OpenProjectTab): ProjectTabs =>
  hasTab(state.tabs, path) ? state : { ...state, tabs: [...state.tabs, { path, name }] };

export function closeTab({ tabs, activePath }: ProjectTabs, path: string): ProjectTabs {
  const left = tabs.filter((tab) => tab.path !== path);
  return { tabs: left, activePath: activePath === path ? left.at(-1)?.path : activePath };
}

export function selectTab(state: ProjectTabs, path: string): ProjectTabs {
  return hasTab(state.tabs, path) ? { ...state, activePath: path } : state;
}

export function cycleTabs(state: ProjectTabs, step: 1 | -1): ProjectTabs {
  const { tabs, activePath } = state;
  const place = tabs.findIndex((tab) => tab.path === activePath);
  const next = place < 0 ? tabs[0] : tabs[(place + step + tabs.length) % tabs.length];
  return next ? { tabs, activePath: next.path } : state;
}

/** Tabs that the new order does not name keep their order behind it. */
export function reorderTabs(state: ProjectTabs, paths: readonly string[]): ProjectTabs {
  const named = paths.flatMap((path) => state.tabs.find((tab) => tab.path === path) ?? []);
  return { ...state, tabs: [...named, ...state.tabs.filter((tab) => !paths.includes(tab.path))] };
}
