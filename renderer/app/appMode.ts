import { readStorage, writeStorage } from './storage';
import { createStore, useStore } from './store';

/** The editor of one's own projects, or the company of agents. */
export type AppMode = 'editor' | 'agents';

const KEY = 'brenvik-mode';
const appMode = createStore<AppMode>(readStorage(KEY) === 'agents' ? 'agents' : 'editor');

export const useAppMode = () => useStore(appMode);
export const getAppMode = appMode.snapshot;

export function setAppMode(mode: AppMode): void {
  if (mode === appMode.snapshot()) return;
  writeStorage(KEY, mode);
  appMode.set(mode);
}
