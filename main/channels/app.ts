import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { daemonManager } from '../daemon/daemonManager';
import { hostHandle } from '../host';
import { CLI_INSTALL_PATH, installCli } from '../installCli';
import { relaunch } from '../quit';
import { appVersion, isPackaged } from '../version';
import { takeEmptyFlag, takeInitialProject } from '../windows';

let pendingCliPath: string | null = null;

/** The path of this start waits for the first page that asks. */
export function holdCliPath(path: string | null): void {
  pendingCliPath = path;
}

export function registerAppChannels(): void {
  hostHandle('app:getCliPath', () => {
    const path = pendingCliPath;
    pendingCliPath = null;
    return path;
  });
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
