import { useMemo, useSyncExternalStore } from 'react';
import { readStoredJson, writeStorage } from '../../app/storage';
import { createStore } from '../../app/store';
import { isPaneLayout, type PaneLayout, paneIds } from '../splits/paneLayout';

type Layout = PaneLayout | undefined;

const keyOf = (projectPath: string) => `brenvik-terminal-layout:${projectPath}`;

/** Without a stored layout the surface starts empty, and the shells are only in the list. */
function readStoredTerminalLayout(projectPath: string): Layout {
  const stored = readStoredJson(keyOf(projectPath));
  return isPaneLayout(stored) ? stored : undefined;
}

/**
 * The layout of the terminal surface, by project. It is kept outside React, because a divider that moves changes it with
 * every frame, and only the surface needs to be drawn again.
 */
const layouts = createStore<ReadonlyMap<string, Layout>>(new Map());
const loaded = new Map<string, Layout>();

export function shellLayout(projectPath: string): Layout {
  const held = layouts.snapshot();
  if (held.has(projectPath)) return held.get(projectPath);
  if (!loaded.has(projectPath)) loaded.set(projectPath, readStoredTerminalLayout(projectPath));
  return loaded.get(projectPath);
}

export function changeShellLayout(projectPath: string, change: (layout: Layout) => Layout): void {
  const before = shellLayout(projectPath);
  const next = change(before);
  if (next === before) return;
  writeStorage(keyOf(projectPath), next && JSON.stringify(next));
  layouts.set(new Map(layouts.snapshot()).set(projectPath, next));
}

export const useShellLayout = (projectPath: string): Layout =>
  useSyncExternalStore(layouts.subscribe, () => shellLayout(projectPath));

/** The shells that have a pane. The answer changes when a pane is added or removed, not with the sizes. */
export function useLaidOutShells(projectPath: string): readonly string[] {
  const text = useSyncExternalStore(layouts.subscribe, () =>
    JSON.stringify(paneIds(shellLayout(projectPath))),
  );
  return useMemo(() => JSON.parse(text) as string[], [text]);
}
