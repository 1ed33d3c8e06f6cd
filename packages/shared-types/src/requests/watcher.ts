import type { ArgumentKinds } from './argumentKinds';

export interface WatcherRequests {
  'watcher:start': (projectPath: string) => void;
  'watcher:stop': (projectPath: string) => void;
}
export interface WatcherEvents {
  /** The same path as in "watcher:start". */
  'watcher:files-changed': [projectPath: string];
}

export const watcherArguments: ArgumentKinds<WatcherRequests> = {
  'watcher:start': ['text'],
  'watcher:stop': ['text'],
};
