import type { Shell } from '@brenvik/shell/contract';
import { IS_DEV_PROFILE } from '../environment';
import { hostRunsInBackground } from '../host';
import { restoreRemoteFromDaemon } from '../standIns';
import { daemonManager } from './daemonManager';
import { daemonUpgrade } from './daemonUpgrade';
import { hostClient } from './hostClient';
import { stopHostInDaemon } from './hostLink';

/** Never holds up the first window: the service may take seconds to come up. */
export function startBackgroundService(isWanted: boolean, shell: Promise<Shell>): void {
  if (isWanted) {
    void start(shell);
    return;
  }
  console.log('[daemon] disabled via settings; terminals will run in-process and die with Brenvik');
  if (!IS_DEV_PROFILE()) setImmediate(() => void turnOff());
}

async function start(shell: Promise<Shell>): Promise<void> {
  try {
    await daemonManager.start();
  } catch (error) {
    console.error('[daemon] startup failed:', error);
    return;
  }
  try {
    hostClient.on('connect', () => {
      if (!hostRunsInBackground()) stopHostInDaemon();
    });
    hostClient.start();
    const isConnected = hostClient.waitForConnect();
    daemonUpgrade.keepDaemonCurrent();
    if (await isConnected) {
      await shell;
      restoreRemoteFromDaemon();
    }
  } catch (error) {
    console.warn('[daemon] host client failed to start:', error);
  }
}

/** A service from an earlier session would go on with a host of its own beside the one here. */
async function turnOff(): Promise<void> {
  try {
    await daemonManager.launchAgent.bootout();
    await daemonManager.windowsTask.remove();
    await daemonManager.stopIfRunning();
  } catch (error) {
    console.warn('[daemon] the unwanted service could not be turned off:', error);
  }
}
