/*
 * Types what can be asked of the application itself: start-up values, version and paths, metrics,
 * cache clearing and notices. Two events bring news without a request. app:noticesChanged carries
 * the same shape that app:getNotices returns, so one handler can serve the first read and later
 * changes.
 */
import type { Result } from '../result';
import type { ArgumentKinds } from './argumentKinds';

export interface SystemMetrics {
  /** The app's share of the processor time of the whole computer, from 0 to 100. */
  readonly cpuPercent: number;
  readonly systemCpuPercent: number;
  readonly memoryBytes: number;
  readonly diskFreeBytes: number;
  readonly diskTotalBytes: number;
  readonly appDiskBytes: number;
}
export type CacheCategory = 'pipelineClones' | 'logsCache' | 'orphanTmp' | 'systemCache';
export interface ClearedCache {
  readonly freedBytes: number;
  /**
   * The record needs a number for all four categories, also for those that the request left out.
   */
  readonly details: Readonly<Record<CacheCategory, number>>;
}
export interface Announcement {
  readonly id: number;
  readonly level?: string;
  readonly title?: string;
  readonly body?: string;
  /**
   * May be missing or null, so a test for undefined alone is not enough before using it as a text.
   */
  readonly url?: string | null;
  readonly dismissible?: boolean;
}
/** Notices from the account service. */
export interface ClientNotices {
  readonly maintenance: { readonly message?: string } | null;
  readonly minVersion: string | null;
  readonly updateRequired: boolean;
  readonly announcements: readonly Announcement[];
}

export interface AppRequests {
  /** This request and the next two return their value only once. */
  'app:getInitialProject': () => string | null;
  'app:isNewWindow': () => boolean;
  'app:getCliPath': () => string | null;
  'app:relaunch': () => void;
  'app:getVersion': () => string;
  'app:isPackaged': () => boolean;
  'app:getHomeDir': () => string;
  'app:cliStatus': () => 'installed' | 'not-installed';
  'app:installCli': () => Result;
  'app:daemonInfo': () => { readonly port: number; readonly running: boolean };
  'app:systemMetrics': () => SystemMetrics;
  /** Without an argument, all four categories are deleted. */
  'app:clearDiskCache': (categories?: readonly CacheCategory[]) => ClearedCache;
  'app:getNotices': () => ClientNotices;
}
export interface AppEvents {
  'app:openPath': [projectPath: string];
  'app:noticesChanged': [notices: ClientNotices];
}

/**
 * A new channel in AppRequests does not compile until it has an entry here. For
 * app:clearDiskCache, 'list?' accepts a missing argument, null or an array, and does not look at
 * the category names inside.
 */
export const appArguments: ArgumentKinds<AppRequests> = {
  'app:getInitialProject': [],
  'app:isNewWindow': [],
  'app:getCliPath': [],
  'app:relaunch': [],
  'app:getVersion': [],
  'app:isPackaged': [],
  'app:getHomeDir': [],
  'app:cliStatus': [],
  'app:installCli': [],
  'app:daemonInfo': [],
  'app:systemMetrics': [],
  'app:clearDiskCache': ['list?'],
  'app:getNotices': [],
};
