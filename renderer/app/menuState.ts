import type { MenuState } from '@brenvik/shared-types';
import { DEFAULT_SHORTCUTS } from '@brenvik/shared-types/shortcuts';
import { useEffect } from 'react';
import { bridge } from './bridge';
import { useIsCovered } from './coveredScreen';
import { createStore, useStore } from './store';

type MenuContext = MenuState['context'];

let context: MenuContext = {};
let recent: readonly string[] = [];
let isScheduled = false;

/** What the menu shows. The desktop process gets the same record, for the assistant and for a menu of the system. */
const published = createStore<MenuState>({ shortcuts: {}, context: {}, recent: [], revision: 0 });
export const useMenuState = () => useStore(published);
export const menuState = published.snapshot;

/** However much changes within a frame, it becomes one record. */
function scheduleMenuSync(): void {
  if (isScheduled) return;
  isScheduled = true;
  requestAnimationFrame(() => {
    isScheduled = false;
    const revision = published.snapshot().revision + 1;
    const state = { shortcuts: { ...DEFAULT_SHORTCUTS }, context, recent, revision };
    published.set(state);
    bridge.menu?.setState?.(state);
  });
}

function publish(flags: MenuContext): void {
  const next = { ...context, ...flags };
  const names = Object.keys(next) as (keyof MenuContext)[];
  if (names.every((name) => next[name] === context[name])) return;
  context = next;
  scheduleMenuSync();
}

/**
 * Says which commands make sense now; those of a covered screen do not. A flag keeps its last value until somebody says
 * it again, also when the component goes.
 */
export function useMenuContext(flags: MenuContext): void {
  const isCovered = useIsCovered();
  const content = JSON.stringify(flags, (_flag, value) => (value === true ? !isCovered : value));
  useEffect(() => publish(JSON.parse(content) as MenuContext), [content]);
}

export const getMenuContext = (): MenuContext => ({ ...context });

/** Most recent first. */
export function setRecentProjects(paths: readonly string[]): void {
  if (paths.length === recent.length && paths.every((path, place) => path === recent[place]))
    return;
  recent = [...paths];
  scheduleMenuSync();
}
