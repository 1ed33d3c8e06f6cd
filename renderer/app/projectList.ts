import type { FullState, ProjectListChanges, SavedProject } from '@brenvik/shared-types';
import { applyProjectChanges } from '@brenvik/shared-types/project-list';
import { bridge } from './bridge';
import { basename } from './format';
import { setRecentProjects } from './menuState';
import { createStore, useStore } from './store';

/** The folders that the user knows, and which of them are open in some window. */
interface KnownProjects {
  readonly phase: 'loading' | 'ready' | 'failed';
  readonly projects: readonly SavedProject[];
  readonly openPaths: ReadonlySet<string>;
  /** By path, in milliseconds. */
  readonly lastAccessed: Readonly<Record<string, number>>;
}

const known = createStore<KnownProjects>({
  phase: 'loading',
  projects: [],
  openPaths: new Set(),
  lastAccessed: {},
});
export const useKnownProjects = () => useStore(known);
export const knownProjects = () => known.snapshot().projects;

/** The list as the host has it. What the user has changed since is shown on top of it until the host has stored it. */
let stored: readonly SavedProject[] = [];
let unstored: readonly ProjectListChanges[] = [];

const RECENT_PROJECTS = 8;
/** Folders that were not there when they were last looked for. */
const gone = new Set<string>();

function show(facts: Partial<KnownProjects> = {}): void {
  const { projects } = unstored.reduce(applyProjectChanges, { projects: stored, activePath: null });
  known.set({ ...known.snapshot(), ...facts, projects });
  // The menu leads back to the folders that came last.
  const paths = projects.map(({ path }) => path).filter((path) => path && !gone.has(path));
  setRecentProjects(paths.slice(-RECENT_PROJECTS).reverse());
}

let reading: Promise<FullState> | undefined;
let readAt = Number.NEGATIVE_INFINITY;
let isFollowing = false;

/** Also answers which projects were open. Who asks while it is being read shares the answer. */
export function readProjects(): Promise<FullState> {
  if (!isFollowing) {
    isFollowing = true;
    bridge.state?.onProjectsChanged?.(({ projects }) => {
      stored = projects;
      show();
    });
  }
  reading ??= read().finally(() => {
    reading = undefined;
  });
  return reading;
}

async function read(): Promise<FullState> {
  const before = stored;
  try {
    const state = await bridge.state.load();
    readAt = performance.now();
    // What was stored meanwhile is newer than this answer.
    if (stored === before) stored = state.savedProjects ?? [];
    show({
      phase: 'ready',
      openPaths: new Set((state.openProjects ?? []).map(({ projectPath }) => projectPath)),
      lastAccessed: state.lastAccessed ?? {},
    });
    return state;
  } catch (error) {
    // What is known already is better than a failure.
    if (stored.length === 0) show({ phase: 'failed' });
    throw error;
  }
}

const FRESH_MS = 2000;

/** Nothing tells this window what others open and close, so whoever shows it asks again. */
export async function refreshProjects(): Promise<void> {
  if (performance.now() - readAt > FRESH_MS) await readProjects();
}

/** Shown at once. What cannot be stored goes back, and the caller hears why. */
export async function changeProjects(changes: ProjectListChanges): Promise<void> {
  unstored = [...unstored, changes];
  show();
  try {
    ({ projects: stored } = await bridge.state.changeProjects(changes));
  } finally {
    unstored = unstored.filter((change) => change !== changes);
    show();
  }
}

export const projectAt = (path: string): SavedProject => ({ path, name: basename(path) });

/** A folder that is on the list keeps its entry, with its own name, its pin and its id. */
export async function addProject(project: SavedProject): Promise<SavedProject> {
  const entry = () => known.snapshot().projects.find(({ path }) => path === project.path);
  if (!entry()) await changeProjects({ add: [project] });
  return entry() ?? project;
}

/** When nobody can tell, it is taken to be there. The menu no longer offers a folder that is gone. */
export async function isFolderGone(path: string): Promise<boolean> {
  const isGone = (await bridge.fs?.readDirectory?.(path, 0).catch(() => undefined)) === null;
  if (isGone === gone.has(path)) return isGone;
  if (isGone) gone.add(path);
  else gone.delete(path);
  show();
  return isGone;
}

/** Null: the user chose none. */
export async function openFolderAsProject(): Promise<SavedProject | null> {
  const path = await bridge.dialog?.openFolder?.();
  return path ? addProject(projectAt(path)) : null;
}
