/*
 * Keeps a short-lived preview of each project: its git status, latest commits and open work items.
 * useProjectPreview returns what the shared cache holds for a path and, if that is absent or too
 * old, loads it again after a short delay. Loaded snapshots go into the cache, and components read
 * them from there.
 */
import type { Commit, GitStatus, TrackedWork } from '@brenvik/shared-types';
import { useEffect, useState } from 'react';
import { bridge } from '../../app/bridge';
import { createStore, useStore } from '../../app/store';

export interface ProjectPreviewSnapshot {
  readonly status: GitStatus | null;
  readonly commits: readonly Commit[];
  /** The assistant's open work items, newest first. */
  readonly work: readonly TrackedWork[];
  readonly loadedAt: number;
}

const PREVIEW_FRESH_MS = 20_000;
/** The cursor may move over many rows. Only the project where it stops is read. */
const PREVIEW_LOAD_DELAY_MS = 90;
const PREVIEW_COMMIT_COUNT = 5;

const projectPreviewCache = createStore<ReadonlyMap<string, ProjectPreviewSnapshot>>(new Map());

/**
 * Works on a copy, since the map in the store is read-only and may be in use by a render.
 */
export function dropProjectPreview(path: string): void {
  const left = new Map(projectPreviewCache.snapshot());
  left.delete(path);
  projectPreviewCache.set(left);
}

const CLOSED: ReadonlySet<string> = new Set(['completed', 'cancelled', 'deferred']);

/**
 * The filter makes a new array, so the sort leaves the caller's list as it was.
 */
const openWorkItems = (items: readonly TrackedWork[]): TrackedWork[] =>
  items
    .filter(({ state }) => !CLOSED.has(state))
    .sort((one, other) => other.updatedAt - one.updatedAt);

async function loadProjectPreview(path: string): Promise<ProjectPreviewSnapshot> {
  // Each request fails for itself: without git, the work items still appear.
  const noAnswer = () => undefined;
  const [status, log, work] = await Promise.all([
    bridge.git?.status?.(path).catch(noAnswer),
    bridge.git?.log?.(path, PREVIEW_COMMIT_COUNT).catch(noAnswer),
    bridge.assistant?.work?.(path).catch(noAnswer),
  ]);
  return {
    status: status?.success ? status.status : null,
    commits: log?.success ? (log.log?.all ?? []) : [],
    work: openWorkItems(Array.isArray(work) ? work : []),
    loadedAt: Date.now(),
  };
}

/** The preview of a project: first the last known values, then the current ones. */
export function useProjectPreview(path: string | null): {
  preview: ProjectPreviewSnapshot | null;
  loading: boolean;
} {
  const previews = useStore(projectPreviewCache);
  const [loadingPath, setLoadingPath] = useState<string | null>(null);

  useEffect(() => {
    // Read from the store and not from previews, so the effect depends on the path alone and does
    // not run again on each cache change.
    const known = path ? projectPreviewCache.snapshot().get(path) : undefined;
    if (!path || (known && Date.now() - known.loadedAt < PREVIEW_FRESH_MS)) return;
    setLoadingPath(path);
    const timer = setTimeout(async () => {
      const loaded = await loadProjectPreview(path);
      // The snapshot is taken after the wait, so entries that other loads added meanwhile are
      // kept.
      projectPreviewCache.set(new Map(projectPreviewCache.snapshot()).set(path, loaded));
      setLoadingPath((current) => (current === path ? null : current));
    }, PREVIEW_LOAD_DELAY_MS);
    // Cancels only a load that has not begun. One under way still finishes and is stored under its
    // own path.
    return () => clearTimeout(timer);
  }, [path]);

  return {
    preview: (path && previews.get(path)) || null,
    loading: path !== null && loadingPath === path,
  };
}
