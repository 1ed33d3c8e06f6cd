/*
 * Keeps the list of open file tabs as plain values: each function takes a state and returns the
 * next one, without changing what it was given. Loading and saving go through the storage of one
 * project, and only paths and the active tab survive there. Closing and renaming accept a file or
 * a folder alike.
 */
import { isWithinFolder } from '@brenvik/shared-types/paths';
import { readStoredJson, writeStorage } from '../app/storage';
import { filesTabsKey } from './fullScreenViews';

export interface FileTab {
  readonly path: string;
  /** Its editor holds what was not saved. */
  readonly isDirty: boolean;
}
/** The files that are open in the full-screen view, in the order in which they were opened. */
export interface FileTabs {
  readonly tabs: readonly FileTab[];
  readonly active: string | null;
}

/**
 * Keeps the active tab if it is still open, otherwise takes the last one: closing b in "a *b c"
 * activates c, not its left neighbour a.
 */
const withActive = (tabs: readonly FileTab[], active: string | null): FileTabs => ({
  tabs,
  active: tabs.some(({ path }) => path === active) ? active : (tabs.at(-1)?.path ?? null),
});

export function loadFileTabs(cwd: string): FileTabs {
  // `Object()` turns null or undefined into an empty object, so reading a property of missing or
  // odd stored data does not throw. The same holds for each entry below.
  const stored: Record<string, unknown> = Object(readStoredJson(filesTabsKey(cwd)));
  const entries = Array.isArray(stored.tabs) ? stored.tabs : [];
  const paths = entries.map((tab) => Object(tab).path).filter((path) => typeof path === 'string');
  // The set drops repeated paths and keeps the order of their first appearance.
  const tabs = [...new Set<string>(paths)].map((path) => ({ path, isDirty: false }));
  // A stored active path counts only if it is among the tabs; otherwise the first tab is taken,
  // unlike after closing.
  const active = paths.find((path) => path === stored.active) ?? paths[0] ?? null;
  return { tabs, active };
}
export const saveFileTabs = (cwd: string, { tabs, active }: FileTabs) =>
  writeStorage(
    filesTabsKey(cwd),
    JSON.stringify({ tabs: tabs.map(({ path }) => ({ path })), active }),
  );

export const openFileTab = ({ tabs }: FileTabs, path: string): FileTabs => ({
  tabs: tabs.some((tab) => tab.path === path) ? tabs : [...tabs, { path, isDirty: false }],
  active: path,
});

/** Of a folder, the tabs of all files in it. */
export const closeFileTabs = ({ tabs, active }: FileTabs, path: string): FileTabs =>
  withActive(
    tabs.filter((tab) => !isWithinFolder(tab.path, path)),
    active,
  );

export function renameFileTabs({ tabs, active }: FileTabs, from: string, to: string): FileTabs {
  // With "/src" renamed to "/lib/src", "/src/a" keeps its rest "/a" and becomes "/lib/src/a".
  const renamed = (path: string) =>
    isWithinFolder(path, from) ? to + path.slice(from.length) : path;
  return {
    tabs: tabs.map((tab) => ({ ...tab, path: renamed(tab.path) })),
    active: active && renamed(active),
  };
}

export function markFileTab(state: FileTabs, path: string, isDirty: boolean): FileTabs {
  const tab = state.tabs.find((open) => open.path === path);
  // The same object comes back when nothing changes, so callers may compare by identity.
  if (!tab || tab.isDirty === isDirty) return state;
  return { ...state, tabs: state.tabs.map((open) => (open === tab ? { path, isDirty } : open)) };
}
