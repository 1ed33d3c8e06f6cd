import type { Stop } from '@brenvik/shared-types/stop';
import { useEffect, useSyncExternalStore } from 'react';
import { bridge } from '../../app/bridge';
import { createStore } from '../../app/store';
import { detectStack, type ProjectStack } from './detectStack';

/** What a row of the launcher shows about its folder. */
export interface ProjectMeta {
  /** The folder was moved or deleted, or its disk is not there. */
  readonly isMissing: boolean;
  readonly isRepo: boolean;
  readonly branch?: string;
  readonly dirtyCount?: number;
  readonly ahead?: number;
  readonly behind?: number;
  readonly stack: ProjectStack | null;
}

const noAnswer = () => undefined;

async function readManifest(path: string): Promise<unknown> {
  const file = await bridge.fs?.readFile?.(`${path}/package.json`).catch(noAnswer);
  try {
    return file?.success && file.content ? JSON.parse(file.content) : null;
  } catch {
    return null; // Half written, or no JSON. The folder still is a package.
  }
}

async function readProjectMeta(path: string): Promise<ProjectMeta> {
  const [entries, git] = await Promise.all([
    bridge.fs?.readDirectory?.(path, 0).catch(noAnswer),
    bridge.git?.status?.(path).catch(noAnswer),
  ]);
  const names = Array.isArray(entries) ? entries.map(({ name }) => name) : [];
  const manifest = names.includes('package.json') ? await readManifest(path) : null;
  const status = git?.success ? git.status : undefined;
  return {
    isMissing: entries === null,
    isRepo: Boolean(status),
    branch: status?.current ?? undefined,
    dirtyCount: status?.files.length,
    ahead: status?.ahead || undefined,
    behind: status?.behind || undefined,
    stack: detectStack(names, manifest),
  };
}

interface Known {
  readonly meta: ProjectMeta;
  readonly readAt: number;
}
/** Kept as long as the page, so that the launcher can show the last values while it reads again. */
const known = createStore<ReadonlyMap<string, Known>>(new Map());

const FRESH_MS = 20_000;
const MOST_AT_ONCE = 6;

/** The folders whose rows are on screen, with the number of components that use them. */
const wanted = new Map<string, number>();
const reading = new Set<string>();

function isStale(path: string): boolean {
  const entry = known.snapshot().get(path);
  return !entry || Date.now() - entry.readAt > FRESH_MS;
}

function readNext(): void {
  for (const path of wanted.keys()) {
    if (reading.size >= MOST_AT_ONCE) return;
    if (!reading.has(path) && isStale(path)) void refreshProjectMeta(path).then(readNext);
  }
}

export async function refreshProjectMeta(path: string): Promise<ProjectMeta> {
  reading.add(path);
  const meta = await readProjectMeta(path).finally(() => reading.delete(path));
  known.set(new Map(known.snapshot()).set(path, { meta, readAt: Date.now() }));
  return meta;
}

export const isKnownMissing = (path: string) => !!known.snapshot().get(path)?.meta.isMissing;

function want(path: string): Stop {
  wanted.set(path, (wanted.get(path) ?? 0) + 1);
  readNext();
  return () => {
    const others = (wanted.get(path) ?? 1) - 1;
    if (others > 0) wanted.set(path, others);
    else wanted.delete(path);
  };
}

/** Reads a folder only while a component shows it: hundreds of repositories at once would keep git busy for long. */
export function useProjectMeta(path: string): ProjectMeta | undefined {
  useEffect(() => want(path), [path]);
  return useSyncExternalStore(known.subscribe, () => known.snapshot().get(path)?.meta);
}
