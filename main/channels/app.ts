import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import type { ShellWindow } from '@brenvik/shell/contract';
import { daemonManager } from '../daemon/daemonManager';
import { hostHandle } from '../host';
import { CLI_INSTALL_PATH, installCli } from '../installCli';
import { openInWindow, projectOf } from '../launchPath';
import { relaunch } from '../quit';
import { appVersion, isPackaged } from '../version';
import { getFocusedOrFirstWindow } from '../windowManager';
import { takeEmptyFlag, takeInitialProject } from '../windows';

/** Paths to open, in the order of the launches. A page takes them when it has loaded. */
let heldPaths: string[] = [];
/** Windows whose page has restored its projects and handles events. */
const listening = new WeakSet<ShellWindow>();
/** Paths that were just sent to a page. If it is reloaded before it has stored them, it gets them again. */
const toldPaths = new Set<{ readonly window: ShellWindow; readonly path: string }>();
const STORED_MS = 5_000;

/** Opens a path in the window, or keeps it until a page has loaded. */
export function openPath(path: string, window?: ShellWindow): void {
  if (window && listening.has(window)) void tell(window, path);
  else heldPaths.push(path);
}

async function tell(window: ShellWindow, path: string): Promise<void> {
  const told = { window, path };
  toldPaths.add(told);
  openInWindow(window, path);
  if (await window.hasHandled()) {
    setTimeout(() => toldPaths.delete(told), STORED_MS).unref();
  } else if (!window.isOpen && toldPaths.delete(told)) {
    openPath(path, getFocusedOrFirstWindow());
  }
}

function takePaths(window: ShellWindow | undefined): string | null {
  const toldBefore = [...toldPaths].filter((told) => told.window === window);
  for (const told of toldBefore) toldPaths.delete(told);
  const [first = null, ...others] = [...toldBefore.map(({ path }) => path), ...heldPaths];
  heldPaths = [];
  if (window) {
    listening.add(window);
    for (const path of others) openPath(path, window);
  }
  if (!first) return null;
  const project = projectOf(first);
  // The page opens the project first, then the file.
  if (window && project !== first) openInWindow(window, first);
  return project;
}

export function registerAppChannels(): void {
  hostHandle('app:getCliPath', ({ window }) => takePaths(window));
  hostHandle('app:cliStatus', () => (existsSync(CLI_INSTALL_PATH) ? 'installed' : 'not-installed'));
  hostHandle('app:installCli', () => installCli());
  hostHandle('app:getInitialProject', ({ window }) => (window ? takeInitialProject(window) : null));
  hostHandle('app:isNewWindow', ({ window }) => !!window && takeEmptyFlag(window));
  hostHandle('app:relaunch', () => relaunch());
  hostHandle('app:getVersion', () => appVersion());
  hostHandle('app:isPackaged', () => isPackaged());
  hostHandle('app:getHomeDir', () => homedir());
  hostHandle('app:daemonInfo', async () => ({
    port: daemonManager.getPort(),
    running: await daemonManager.isRunning(),
  }));
}
